import { DatabaseSync } from 'node:sqlite';
import type { CashierLedger } from './cashier.ts';
import type { Child } from './child.ts';

export interface StormVerdict {
  /** Records that the till reported as saved, but that the shop does not have. */
  lost: string[];
  /** Records that the shop has twice, or that nobody has made. */
  doubled: string[];
  /** Products whose stock in the shop or on the till is not what the booked sales and refunds leave. */
  wrongStock: string[];
}

/** Compares the shop's records with what the cashier has noted. */
export async function compareWithLedger(sides: {
  till: Child;
  shopData: string;
  ledger: CashierLedger;
}): Promise<StormVerdict> {
  const { till, ledger } = sides;
  const shop = new DatabaseSync(sides.shopData, { readOnly: true });
  try {
    const readIds = (sql: string) => Array.from(shop.prepare(sql).iterate(), ({ id }) => String(id));
    const booked = {
      sales: readIds('SELECT operation_id AS id FROM sales'),
      refunds: readIds('SELECT local_id AS id FROM refunds'),
      repayments: readIds(
        "SELECT CAST(amount AS INTEGER) AS id FROM debt_payments WHERE local_id LIKE 'DEBT-%'",
      ),
    };
    const expectedStock = calculateExpectedStock(ledger, booked);
    const wrongStock: string[] = [];
    for (const { id, name, barcode, parts } of ledger.goods) {
      // Skip bundles: they have no stock of their own.
      if (parts[0]!.id !== id) continue;
      const counted = {
        receipts: expectedStock.get(id),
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

function compareRecords(ledger: CashierLedger, booked: string[]): Pick<StormVerdict, 'lost' | 'doubled'> {
  const sentRecords = new Map<string, { saved: boolean }>([
    ...ledger.sales,
    ...ledger.refunds,
    ...ledger.repayments,
  ]);
  const doubled = booked.filter((id) => !sentRecords.delete(id));
  const lost = [...sentRecords].filter(([, { saved }]) => saved).map(([id]) => id);
  return { lost, doubled };
}

/** The stock that must be left after the sales and refunds that the shop has. */
function calculateExpectedStock(
  ledger: CashierLedger,
  booked: { sales: string[]; refunds: string[] },
): Map<number, number> {
  const expectedStock = new Map(ledger.goods.map(({ id, stock }) => [id, stock]));
  const changeStock = (items: { product_id: number; quantity: number }[] = [], times: 1 | -1) => {
    for (const { product_id, quantity } of items) {
      for (const part of ledger.goods.find(({ id }) => id === product_id)!.parts) {
        expectedStock.set(part.id, (expectedStock.get(part.id) ?? 0) + part.quantity * quantity * times);
      }
    }
  };
  for (const id of booked.sales) changeStock(ledger.sales.get(id)?.sent.items, -1);
  for (const id of booked.refunds) changeStock(ledger.refunds.get(id)?.sent.items, 1);
  return expectedStock;
}
