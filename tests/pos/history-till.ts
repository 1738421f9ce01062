/** Opens the POS page of a practice shop that has already sold something. */
import type { Client } from '../../practice-shop/client.ts';
import type { Shop } from '../../practice-shop/server.ts';
import type { ShiftTill, ShiftTillOptions, ShiftTills } from './shift-till.ts';

/**
 * Belongs to product 1, which the default sale contains. A test also puts it behind `010` to build
 * a marking code.
 */
export const MILK_BARCODE = '4870004110250';

/**
 * An empty object is a valid sale: two pieces of product 1, paid in cash.
 */
export interface SaleOptions {
  /** Product id, quantity, and the line's discount. */
  lines?: [id: number, quantity: number, discount?: number][];
  method?: 'cash' | 'card' | 'mixed' | 'debt';
  /** The cash part of a mixed payment. */
  cash?: number;
  /**
   * Spread last into the request, so it overrides the computed fields.
   */
  more?: object;
}

/**
 * Posts a sale with amounts computed from the shop's own prices and settings. `openHistory` opens
 * the shift before it calls this.
 */
export async function sell(
  shop: Shop,
  cashier: Client,
  { lines = [[1, 2]], method = 'cash', cash = 0, more }: SaleOptions,
) {
  const rules = shop.settings();
  const items = lines.map(([product_id, quantity, discount = 0]) => {
    const price = Number(shop.db.prepare('SELECT price FROM products WHERE id = ?').get(product_id)!.price);
    // The discount is for the whole line, not for one piece: 2 × 480 − 96 = 864.
    return { product_id, quantity, price, discount, total: Math.round(price * quantity) - discount };
  });
  const goodsTotal = items.reduce((sum, item) => sum + item.total, 0);
  const service_fee_percent = rules.service_fee_enabled ? rules.service_fee_percent : 0;
  // The fee is counted on all lines and rounded down: 2.5 % of 864 is 21.6, so 21 is added and the
  // total is 885.
  const service_fee_amount = Math.floor((goodsTotal * service_fee_percent) / 100);
  const total = goodsTotal + service_fee_amount;
  // For `card` and `debt` this stays at the default 0. A mixed sale of 885 with 400 in cash leaves
  // 485 for the card.
  const cash_amount = method === 'cash' ? total : cash;
  const { body } = await cashier.post('/api/pos/sale', {
    operation_id: `OP-${crypto.randomUUID()}`,
    items,
    discount_amount: items.reduce((sum, item) => sum + item.discount, 0),
    service_fee_amount,
    service_fee_percent,
    payment_method: method,
    received: cash_amount,
    cash_amount,
    card_amount: method === 'debt' ? 0 : total - cash_amount,
    ...(method === 'debt' && { customer_id: 2 }),
    ...more,
  });
  // A refused sale stops the test here, before it can look for a receipt that does not exist.
  if (!body.success) throw new Error(body.error);
}

/** Bridge methods for the history. They answer from the page's lists `localSales` and `localRefunds`. */
const fakeLocalDataScript = (sales: object[]) => `{
  window.localSales = ${JSON.stringify(sales)};
  window.localRefunds = [];
  const list = (sales) => ({ success: true, sales });
  const methods = {
    getAppVersion: () => '3.1.4',
    getOfflineSalesHistory: () => list(localSales),
    getUnsyncedSales: () => list(localSales.filter((sale) => !sale.synced)),
    getOfflineSalesHistoryByProduct: (text) => list(localSales.filter((sale) => sale.items[0].name.includes(text))),
    getOfflineRefunds: () => ({ success: true, refunds: localRefunds }),
    saveOfflineRefund(refund) {
      if (window.isDiskFull) return { success: false };
      localRefunds.unshift({ ...refund, synced: refund.refund_id ? 1 : 0 });
      return { success: true };
    },
    updateProductStock: () => ({ success: true }),
    saveCancelledItem: () => ({ success: true }),
  };
  for (const [name, method] of Object.entries(window.DesktopBridge ? methods : {})) {
    DesktopBridge[name] = async (...args) => (calls.push([name, args]), method(...args));
  }
}`;

/**
 * The id sets the number and the order: id 77 becomes `OFF-261226-100077`, and a higher id means a
 * later time, by about a second per step.
 */
export function localSale(id: number, more: object = {}): object {
  return {
    id,
    operation_id: `OP-local-${id}`,
    receipt_number: `OFF-261226-${100_000 + id}`,
    created_at: new Date(Date.now() + id * 1000).toISOString(),
    payment_method: 'cash',
    total: 960,
    cash_received: 960,
    change_amount: 0,
    synced: 0,
    items: [{ product_id: 1, name: 'Кефир', quantity: 2, price: 480, total: 960 }],
    ...more,
  };
}

export interface HistoryOptions extends ShiftTillOptions {
  sold?: SaleOptions[];
  /**
   * Sales stored on the till. The page gets them through `DesktopBridge`, so the tests that pass
   * them also set `desktop: true`.
   */
  local?: object[];
}

/** Opens the page and its history. If the shop takes a service fee, the products up to id 19 have the fee. */
export async function openHistory(
  tills: ShiftTills,
  { sold = [{}], local = [], before, settings, ...options }: HistoryOptions = {},
): Promise<ShiftTill> {
  const till = await tills.open({
    ...options,
    settings,
    script: fakeLocalDataScript(local),
    async before(shop, cashier) {
      if (settings?.service_fee_enabled) shop.db.exec('UPDATE products SET service_fee = 1 WHERE id < 20');
      await cashier.post('/api/shift/open', { opening_cash: 0 });
      // One after another, so that the receipt numbers follow the order of the list, beginning
      // with 10001.
      for (const sale of sold) await sell(shop, cashier, sale);
      // The test's own step comes last, so that it can change the sales just made.
      await before?.(shop, cashier);
    },
  });
  await till.until('currentShift?.id && printerSettings.auto_print');
  await till.spy('printReceipt', 'printRefundReceipt', 'printDebtPaymentReceipt');
  await till.page.click('#historyTab');
  await waitForHistoryList(till);
  return till;
}

/**
 * Tells that loading has ended, not that it has begun. Start the loading first.
 */
export const waitForHistoryList = (till: ShiftTill) => till.until(`!historyList.querySelector('.spinner')`);

export const visibleTexts = (till: ShiftTill, selector: string) =>
  till.run<string[]>(`[...document.querySelectorAll('${selector}')]
    .filter((one) => one.checkVisibility()).map((one) => one.textContent.replace(/\\s+/g, ' ').trim())`);

export async function openCard(till: ShiftTill, text: string): Promise<void> {
  await till.page.locator('.history-row', { hasText: text }).click();
  // The number in the details must match too, or a test could read the receipt that was open
  // before.
  await till.until(`!historyDetails.hidden && historyDetailId.textContent.includes('${text}')`);
}
