import { DatabaseSync } from 'node:sqlite';
import type { Ledger } from './cashier.ts';
import type { Child } from './child.ts';

export interface Verdict {
  /** Answered as saved, but not in the shop. */
  lost: string[];
  /** In the shop twice, or without anybody having made it. */
  doubled: string[];
  /** Products of which the shop or the till counts another stock than the receipts leave. */
  wrongStock: string[];
}

/** Holds what the shop has against what the cashier wrote down. */
export async function compare(sides: { till: Child; shopData: string; ledger: Ledger }): Promise<Verdict> {
  const { till, ledger } = sides;
  const shop = new DatabaseSync(sides.shopData, { readOnly: true });
  try {
    const read = (sql: string) => Array.from(shop.prepare(sql).iterate(), ({ id }) => String(id));
    const booked = {
      sales: read('SELECT operation_id AS id FROM sales'),
      refunds: read('SELECT local_id AS id FROM refunds'),
      repayments: read(
        "SELECT CAST(amount AS INTEGER) AS id FROM debt_payments WHERE local_id LIKE 'DEBT-%'",
      ),
    };
    const left = stockLeft(ledger, booked);
    const wrongStock: string[] = [];
    for (const { id, name, barcode, parts } of ledger.goods) {
      // A bundle has no stock of its own.
      if (parts[0]!.id !== id) continue;
      const counted = {
        receipts: left.get(id),
        shop: shop.prepare('SELECT stock_quantity AS stock FROM products WHERE id = ?').get(id)?.stock,
        till: await till.ask('stock', barcode),
      };
      if (new Set(Object.values(counted)).size > 1) wrongStock.push(`${name}: ${JSON.stringify(counted)}`);
    }
    return { ...compareRecords(ledger, Object.values(booked).flat()), wrongStock };
  } finally {
    shop.close();
  }
}

function compareRecords(ledger: Ledger, booked: string[]): Pick<Verdict, 'lost' | 'doubled'> {
  const made = new Map<string, { saved: boolean }>([
    ...ledger.sales,
    ...ledger.refunds,
    ...ledger.repayments,
  ]);
  const doubled = booked.filter((id) => !made.delete(id));
  const lost = [...made].filter(([, { saved }]) => saved).map(([id]) => id);
  return { lost, doubled };
}

/** What the shelves must hold after the receipts that the shop has. */
function stockLeft(ledger: Ledger, booked: { sales: string[]; refunds: string[] }): Map<number, number> {
  const left = new Map(ledger.goods.map(({ id, stock }) => [id, stock]));
  const move = (items: { product_id: number; quantity: number }[] = [], times: 1 | -1) => {
    for (const { product_id, quantity } of items) {
      for (const part of ledger.goods.find(({ id }) => id === product_id)!.parts) {
        left.set(part.id, (left.get(part.id) ?? 0) + part.quantity * quantity * times);
      }
    }
  };
  for (const id of booked.sales) move(ledger.sales.get(id)?.sent.items, -1);
  for (const id of booked.refunds) move(ledger.refunds.get(id)?.sent.items, 1);
  return left;
}
