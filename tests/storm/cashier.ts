import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import type { IpcResult } from '../../app/records/result.ts';
import type { DebtPayment, OfflineSale, RefundRecord } from '../../app/records/sale.ts';
import type { Child } from './child.ts';
import { DEBTORS } from './debts.ts';

export interface StormProduct {
  id: number;
  name: string;
  barcode: string;
  price: number;
  stock: number;
  /** The stock that one sold piece takes: the product itself, or the parts of a bundle. */
  parts: { id: number; quantity: number }[];
}

export interface SentRecord<Sent> {
  sent: Sent;
  /** The till answered that it has saved the record. Without this answer, the record may be saved or not. */
  saved: boolean;
}

export interface CashierLedger {
  goods: StormProduct[];
  sales: Map<string, SentRecord<OfflineSale>>;
  refunds: Map<string, SentRecord<RefundRecord>>;
  /** By their amounts. No two repayments have the same amount. */
  repayments: Map<string, SentRecord<DebtPayment>>;
  /**
   * How often the till gave no answer or a bad one, so that the cashier did not know whether the
   * record was saved.
   */
  doubts: number;
}

/**
 * A cashier who sells, refunds and takes repayments all the time. `ledger` has all these records, and whether
 * the till has answered that they are saved.
 */
export function createCashier(till: Child, shopData: string) {
  const ledger: CashierLedger = {
    goods: readProducts(shopData),
    sales: new Map(),
    refunds: new Map(),
    repayments: new Map(),
    doubts: 0,
  };
  const refundable: OfflineSale[] = [];

  async function serveCustomer(): Promise<void> {
    const sale = createSale();
    const entry = { sent: sale, saved: false };
    ledger.sales.set(sale.operation_id, entry);
    entry.saved = await saveRecord('save-offline-sale', sale);
    if (entry.saved && !sale.customer_id) refundable.push(sale);
    if (Math.random() < 0.1 && refundable.length > 0) await refundSale();
    if (Math.random() < 0.05) await takeRepayment();
    // Now and then the cashier presses "send", or opens the window that closes the shift. Both
    // start an upload.
    if (Math.random() < 0.05) triggerUpload(Math.random() < 0.2 ? 'force-sync-all' : 'sync-offline-sales');
    await wait(Math.random() * 4);
  }

  /** Does not wait for the upload, so that it runs while the next customers are served. */
  function triggerUpload(request: string): void {
    till.ask(request).catch(() => {});
  }

  function createSale(): OfflineSale {
    const number = ledger.sales.size + 1;
    const items = Array.from({ length: 1 + randomBelow(3) }, () => {
      const { id, name, price, parts } = ledger.goods[randomBelow(ledger.goods.length)]!;
      const isBundle = parts[0]!.id !== id;
      const quantity = 1 + randomBelow(3);
      return { product_id: id, name, price, quantity, total: price * quantity, is_bundle: isBundle };
    });
    const total = items.reduce((sum, item) => sum + item.total, 0);
    return {
      operation_id: `OP-storm-${number}`,
      receipt_number: `S-${number}`,
      items,
      total,
      payment_method: 'cash',
      cash_received: total,
      change_amount: 0,
      cashier_id: 1,
      cashier_name: 'Айгерим Сулейменова',
      register_id: 1,
      ...(Math.random() < 0.15 && {
        payment_method: 'debt',
        cash_received: 0,
        customer_id: randomDebtor(),
        debt_amount: total,
      }),
    };
  }

  /** Refunds a random sale as a whole. */
  async function refundSale(): Promise<void> {
    const [sale] = refundable.splice(randomBelow(refundable.length), 1);
    const refund: RefundRecord = {
      local_id: `REF-${ledger.refunds.size + 1}`,
      original_receipt: sale!.receipt_number,
      items: sale!.items,
      total: sale!.total,
      cash_amount: sale!.total,
      cashier_id: 1,
      created_at: new Date().toISOString(),
    };
    const entry = { sent: refund, saved: false };
    ledger.refunds.set(refund.local_id, entry);
    entry.saved = await saveRecord('save-offline-refund', refund);
    // Do the same as the refund page: for goods that are not bundles, it puts the stock back itself.
    for (const { product_id, quantity, is_bundle } of entry.saved ? refund.items : []) {
      if (!is_bundle) await till.ask('update-product-stock', product_id, quantity).catch(() => {});
    }
  }

  async function takeRepayment(): Promise<void> {
    const payment: DebtPayment = {
      customer_id: randomDebtor(),
      amount: ledger.repayments.size + 1,
      payment_method: 'cash',
      cashier_id: 1,
      created_at: new Date().toISOString(),
    };
    const entry = { sent: payment, saved: false };
    ledger.repayments.set(String(payment.amount), entry);
    entry.saved = await saveRecord('save-offline-debt-payment', payment);
  }

  /** Without a good answer, the cashier usually tries again with the same record, and sometimes gives up. */
  async function saveRecord(request: string, record: object): Promise<boolean> {
    do {
      const answer = await till.ask<IpcResult>(request, record).catch(() => null);
      if (answer?.success) return true;
      ledger.doubts++;
      await wait(20);
    } while (Math.random() > 0.02);
    return false;
  }

  return { ledger, serveCustomer };
}

function readProducts(shopData: string): StormProduct[] {
  const db = new DatabaseSync(shopData, { readOnly: true });
  try {
    const parts = db.prepare(
      'SELECT product_id AS id, quantity FROM bundle_items WHERE bundle_id = ? AND NOT is_bonus',
    );
    const selectProducts = (where: string) =>
      db
        .prepare(`SELECT id, name, barcode, price, stock_quantity AS stock FROM products WHERE ${where}`)
        .all() as unknown as StormProduct[];
    const plain = selectProducts(
      "NOT is_bundle AND unit = 'шт.' AND stock_quantity > 0 ORDER BY id LIMIT 30",
    );
    const bundles = selectProducts('id IN (SELECT bundle_id FROM bundle_items WHERE NOT is_bonus) LIMIT 5');
    return [
      ...plain.map((one) => ({ ...one, parts: [{ id: one.id, quantity: 1 }] })),
      ...bundles.map((one) => ({ ...one, parts: parts.all(one.id) as unknown as StormProduct['parts'] })),
    ];
  } finally {
    db.close();
  }
}

const randomDebtor = () => DEBTORS[randomBelow(DEBTORS.length)]!;

function randomBelow(below: number): number {
  return Math.floor(Math.random() * below);
}
