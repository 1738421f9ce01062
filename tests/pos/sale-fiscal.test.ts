/**
 * A customer who pays cash can ask for a fiscal receipt. The till never loses this request, and never reports
 * a fiscal receipt that was not made.
 */
import { expect, test } from 'vitest';
import { withoutUploadNotes } from '../../app/sync/uploads/upload-queue.ts';
import type { Settings } from '../../practice-shop/settings.ts';
import type { ShiftTill } from './shift-till.ts';
import { addMilk, useStoreTills } from './store-till.ts';

const openStoreTill = useStoreTills();

const SALE_PATH = '/api/pos/sale';
/**
 * With mode 'card' a cash sale gets no fiscal number by itself, as the ordinary sale at the end of
 * the first test shows. A number on a cash sale therefore comes from the customer's request.
 */
const cardsOnlySettings = { ofd_provider: 'webkassa', webkassa_enabled: true, ofd_fiscal_mode: 'card' };

async function openPayment(desktop = true, settings: Partial<Settings> = {}) {
  const till = await openStoreTill({ desktop, settings: { ...cardsOnlySettings, ...settings } });
  await till.run('window.autoPrintReceipt = async (sale) => void spied.push(sale)');
  await addMilk(till);
  await till.run('openPaymentModal()');
  return till;
}

/**
 * Reads the whole table, so a comparison with `FISCAL_SALES` also fails if a sale was booked
 * twice.
 */
const bookedSales = ({ shop }: ShiftTill) =>
  shop.db.prepare('SELECT payment_method, fiscal_number FROM sales').all();
const FISCAL_SALES = [{ payment_method: 'cash', fiscal_number: '700000000001' }];

test('a double press on "ОПЛАТА С ОФД" makes one fiscal sale, and too little money makes none', async () => {
  const till = await openPayment();
  // The milk costs 480, so 200 is refused and nothing is booked. The quick amounts add up: the
  // next 500 makes 700, and the change of 700 - 480 = 220 is checked below.
  await till.run('setPaymentQuickAmount(200); completeSaleWithOfd()');
  await till.run('setPaymentQuickAmount(500)');
  await till.page.dblclick('#btnPayWithOfd');
  await till.until('cart.length === 0 && !isProcessingSale', 0);
  expect(await till.said()).toEqual(['Недостаточно средств', 'Чек №10001 фискализирован (700000000001)']);
  expect([bookedSales(till), await till.text('btnPayWithOfd')]).toEqual([FISCAL_SALES, 'ОПЛАТА С ОФД']);
  expect(await till.spied()).toMatchObject([{ fiscal_number: '700000000001', change_amount: 220 }]);

  await addMilk(till);
  await till.run('openPaymentModal(); completeSale()');
  expect(bookedSales(till)[1]).toMatchObject({ fiscal_number: null });
});

test('the till warns if a sale got no fiscal number', async () => {
  const till = await openPayment(true, { ofd_reachable: false });
  await till.run('completeSaleWithOfd()');
  expect(await till.said()).toEqual([
    'Чек №10001 оформлен, но ОФД не ответил — чек попал в «Нефискализированные»',
  ]);
});

test('"ОПЛАТА С ОФД" with a card warns that the button is only for cash, and makes an ordinary sale', async () => {
  const till = await openPayment();
  await till.run(`selectPaymentMethod('card'); completeSaleWithOfd()`);
  expect((await till.said())[0]).toBe('Кнопка "ОПЛАТА С ОФД" работает только для наличных');
  expect(bookedSales(till)).toMatchObject([{ payment_method: 'card' }]);
});

// The last column is how many sale requests the page may send: one that the silent shop leaves
// unanswered, or none on a local shift.
test.each([
  ['the shop is silent', '', 1],
  ['the till sells on a local shift', '_isLocalShiftMode = () => true', 0],
])('when %s, the sale is uploaded later and still becomes fiscal', async (_, script, posts) => {
  const till = await openPayment();
  till.shop.misbehave({ path: SALE_PATH, fault: 'silence' });
  await till.run(`${script}; void completeSaleWithOfd()`);
  await expect.poll(() => till.sent(SALE_PATH, 'POST')).toBe(posts);
  await till.pass(2500);
  await till.until('cart.length === 0 && !isProcessingSale', 0);
  expect(await till.said()).toEqual([
    expect.stringMatching(/^Нет связи\. Чек №OFF-\S+ сохранён — уйдёт в ОФД, когда связь появится$/),
  ]);
  // The test uploads the saved sales itself, after removing the upload notes. The last line shows
  // that the fiscal sale was booked through this upload: the page sent no further sale request.
  const sales = (await till.database.getUnsyncedSales()).map(withoutUploadNotes);
  await till.cashier.post('/api/cashier-app/sync-sales', { sales });
  expect([bookedSales(till), till.sent(SALE_PATH, 'POST')]).toEqual([FISCAL_SALES, posts]);
});

test('in a browser, a fiscal sale without an answer is finished after a reload, and booked once', async () => {
  const till = await openPayment(false);
  till.shop.misbehave({ path: SALE_PATH, fault: 'html-502', times: 1 });
  await till.run('completeSaleWithOfd()');
  expect(await till.said()).toEqual(['Нет связи с сервером — чек не пробит. Повторите оплату']);
  // The first attempt got an error page, and the repeated press gets no answer. The reload happens
  // while this second request is open, so the page has to remember the sale across the reload and
  // finish it. The one booked row shows that this did not make a second sale.
  till.shop.misbehave({ path: SALE_PATH, fault: 'silence', times: 1 });
  await till.page.click('#btnPayWithOfd');
  await expect.poll(() => till.sent(SALE_PATH, 'POST')).toBe(2);
  await till.page.reload();
  await till.until(`said.some((text) => text.includes('фискализирован'))`, 0);
  expect(bookedSales(till)).toEqual(FISCAL_SALES);
});
