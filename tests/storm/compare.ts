import { DatabaseSync } from 'node:sqlite';
import type { Ledger } from './cashier.ts';
import type { Child } from './child.ts';

export interface Verdict {
  /** Answered as saved, but not in the shop. */
  lost: string[];
  /** In the shop, but never sold. */
  strange: string[];
  /**
   * Products of which the shop or the till counts another stock than the receipts leave: a receipt that was
   * booked twice shows here.
   */
  wrongStock: string[];
}

/** Holds what the shop has against what the cashier wrote down. */
export async function compare(sides: { till: Child; shopData: string; ledger: Ledger }): Promise<Verdict> {
  const { till, ledger } = sides;
  const db = new DatabaseSync(sides.shopData, { readOnly: true });
  try {
    const sales = db.prepare('SELECT operation_id AS id FROM sales').all() as { id: string }[];
    const refunds = db.prepare('SELECT local_id AS id FROM refunds').all() as { id: string }[];
    const booked = [...sales, ...refunds].map(({ id }) => id);
    const known = new Set(booked);
    const saved = [...ledger.sales, ...ledger.refunds].filter(([, { saved }]) => saved).map(([id]) => id);

    const left = new Map(ledger.goods.map(({ id, stock }) => [id, stock]));
    const move = (items: { product_id: number; quantity: number }[], times: 1 | -1) => {
      for (const { product_id, quantity } of items) {
        for (const part of ledger.goods.find(({ id }) => id === product_id)!.parts) {
          left.set(part.id, (left.get(part.id) ?? 0) + part.quantity * quantity * times);
        }
      }
    };
    for (const { id } of sales) move(ledger.sales.get(id)?.sent.items ?? [], -1);
    for (const { id } of refunds) move(ledger.refunds.get(id)?.sent.items ?? [], 1);

    const shopStock = db.prepare('SELECT stock_quantity AS stock FROM products WHERE id = ?');
    const wrongStock: string[] = [];
    for (const { id, name, barcode, parts } of ledger.goods) {
      if (parts[0]!.id !== id) continue;
      const counted = {
        receipts: left.get(id),
        shop: shopStock.get(id)?.stock,
        till: await till.ask('stock', barcode),
      };
      if (counted.shop !== counted.receipts || counted.till !== counted.receipts) {
        wrongStock.push(`${name}: ${JSON.stringify(counted)}`);
      }
    }
    return {
      lost: saved.filter((id) => !known.has(id)),
      strange: booked.filter((id) => !ledger.sales.has(id) && !ledger.refunds.has(id)),
      wrongStock,
    };
  } finally {
    db.close();
  }
}
