/**
 * Opens the windows with much realistic data, on a small and a large screen. No text may be cut or covered,
 * and no sum may be broken over two lines.
 */
import { expect, test } from 'vitest';
import { findDrawingFaults } from '../drawing-faults.ts';
import { localSale, MILK_BARCODE, openHistory, type SaleOptions } from './history-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

/**
 * These helpers return source text, not results: the till's page runs it later, inside an async
 * function, which is why `await` may stand in it.
 */
const paymentScript = (method: string) => `openPaymentModal(); selectPaymentMethod('${method}')`;
const saleDetailsScript = (id: number) => `await showHistoryModal(); await showSaleDetails(${id})`;
/**
 * Sale ids follow the order of `salesToMake`: 1 is cash, 2 is card, 3 is mixed, 4 is debt.
 * Changing that order would make the entries with fixed ids open the wrong kind of sale.
 */
const refundScript = (id: number) => `${saleDetailsScript(id)}; await openRefundModal(); refundSelectAll()`;

const VEGETABLES_CATEGORY = 4;

/** The script that opens each window, in one or more steps. */
const windowScripts: Record<string, string | string[]> = {
  'the receipt': '',
  cash: `${paymentScript('cash')}; receivedInput.value = '20000000'; updatePaymentDisplay()`,
  'two ways of paying': paymentScript('mixed'),
  'the debtors': paymentScript('debt'),
  'the extra functions': 'openExtraFunctionsModal()',
  'the quick products': 'await openQuickProductsModal()',
  'a price': 'openChangePriceModal(0)',
  'a discount': 'openItemDiscountModal(0)',
  'cash in and out': 'await openCashOpsModal()',
  'the parked receipts': 'await openPendingModal()',
  'a repayment': 'await openDebtPaymentModal()',
  'the history': 'await showHistoryModal()',
  'a receipt': saleDetailsScript(1),
  'a receipt paid in two ways': saleDetailsScript(3),
  'a refund': refundScript(2),
  'the refunds': 'await showRefundsModal()',
  'the X-report': 'await openXReportModal()',
  'the end of the shift': 'await showCloseShiftModal()',
  'a new order': `await showDeliveryModal(); switchDeliveryView('new'); await setDeliveryProductSource('all');
    await selectDeliveryCategory(${VEGETABLES_CATEGORY})`,
  'a supply request': [
    'await openSupplyRequestModal()',
    `csrSelectDate('tomorrow'); csrGoToStep(2); csrPickSupplier(1)`,
    `for (const tile of [...csrProductsGrid.querySelectorAll('.goods-tile')].slice(0, 3)) tile.click()`,
  ],
  'the printer': 'await openPrinterSettingsModal()',
  'the scanner': 'await openScannerHwModal()',
};

/**
 * This goes between single quotes in an SQL statement below, so it must not contain an apostrophe.
 */
const LONG_NAME = 'Нұрсұлтан-Әбдіғаппар Құдайбергенұлы Мұхамедғалиев';

/** One sale for each payment method. All but the sale on debt have three lines and a large sum. */
const salesToMake: SaleOptions[] = (['cash', 'card', 'mixed', 'debt'] as const).map((method) => ({
  method,
  lines: [[1, 3], [4, 1.345], ...(method === 'debt' ? [] : [[3, 1234] as [number, number]])],
  ...(method === 'mixed' && { cash: 300 }),
}));

test.each(['program', 'browser'])(
  'all texts and sums can be read in every window of the %s',
  async (edition) => {
    const till = await openHistory(tills, {
      desktop: edition === 'program',
      settings: { service_fee_enabled: true, pos_allow_price_edit: true, pos_allow_discount: true },
      sold: salesToMake,
      // Sales that the till has stored without the server. One of them gets a partial refund below.
      local: [1, 2, 3].map((id) => localSale(id, { total: 123_456 * id, discount_amount: 10 })),
      async before({ db }, cashier) {
        // These rows come back later: products 3, 7 and 14 are put in the cart, with the high
        // price or the lengthened name. Customer 3 gets both the large debt and the long name,
        // because 3 is divisible by 3.
        db.exec(`UPDATE products SET price = 123456 WHERE id = 3;
        UPDATE products SET name = name || ' — длинное название товара' WHERE id % 7 = 0;
        UPDATE products SET stock_quantity = stock_quantity + 0.845 WHERE unit LIKE 'кг%';
        UPDATE customers SET debt_limit = 99999999, current_debt = 1234567 WHERE id % 3 = 0;
        UPDATE supplier_goods SET purchase_price = 415230.75;
        UPDATE customers SET name = '${LONG_NAME}' WHERE id = 3`);
        for (const sale_id of [1, 2])
          await cashier.post('/api/pos/refund', { sale_id, items: [{ product_id: 1, quantity: 1 }] });
      },
    });
    // Transitions are switched off so that a window is not measured while it is still moving or
    // fading.
    await till.run(`if (window.localRefunds) localRefunds.push({ original_receipt: 'OFF-261226-100001', total: 480 });
    document.head.append(Object.assign(document.createElement('style'), { textContent: '* { transition: none !important }' }))`);
    // Read after `openHistory` has finished, so that the cart gets the changed prices and names.
    const goods = till.shop.db.prepare('SELECT * FROM products WHERE id IN (1, 3, 7, 14)').all();
    const faults: string[] = [];
    for (const [name, open] of Object.entries(windowScripts)) {
      // Escape lets the program close what it can. The script after it hides what is left and
      // builds a new cart, because a window may have changed it. The quantities are powers of
      // nine: 1, 9, 81 and 729 for four goods.
      await till.press('Escape');
      await till.run(`{
      for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
      cart = ${JSON.stringify(goods)}.map((product, at) => ({ ...product, product_id: product.id, quantity: 9 ** at }));
      renderCart();
    }`);
      // A single script becomes a list with one step. Later steps of a list can use what the
      // earlier ones have drawn, such as the goods tiles.
      for (const step of [open].flat()) {
        await till.run(`(async () => { ${step} })()`);
        await till.pass(1000);
      }
      // Without this check, a script that opened nothing would pass, as only the bare till would
      // be examined.
      expect((await till.openWindows()).length > 0, name).toBe(open !== '');
      if (name === 'the scanner') await till.scan(MILK_BARCODE);
      // Faults are collected with the window's name and compared after the loop, so one run
      // reports the faults of all windows.
      faults.push(...(await findDrawingFaults(till.page)).map((fault) => `${name}, ${fault}`));
    }
    expect(faults).toEqual([]);
  },
);
