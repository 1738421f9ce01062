/** The sales history of a practice shop: which receipts it lists, and what it shows about each of them. */
import { expect, test } from 'vitest';
import { said } from '../../app/receipts/test-paper.ts';
import {
  localSale,
  MILK_BARCODE,
  openCard,
  openHistory,
  visibleTexts,
  waitForHistoryList,
} from './history-till.ts';
import type { ShiftTill } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

const receiptNumbers = async (till: ShiftTill) =>
  (await visibleTexts(till, '.history-number')).map((text) => text.replace(/^(Чек )?№/, ''));
const detailTexts = (till: ShiftTill) =>
  visibleTexts(till, '.history-fact, .history-fee, .history-chips > *');
/**
 * In this mode a plain cash sale stays unsent until someone presses the button, while a mixed sale
 * is registered at once, as the tests below show.
 */
const fiscalOnRequest = { ofd_provider: 'webkassa', webkassa_enabled: true, ofd_fiscal_mode: 'card' };

/**
 * Holds back the shop's answers to these requests until the returned function is called. They then come even
 * if the page has cancelled the request.
 */
async function holdBackAnswers(till: ShiftTill, address: RegExp): Promise<() => Promise<void>> {
  // The real request goes out at once, without the page's cancel signal, and its text is read
  // before the gate is awaited. The page then gets a bare object with status 200, whatever the
  // shop answered. A second call wraps the first wrapper, and `release` and `heldBack` then belong
  // to the newer one.
  await till.run(`{
    const real = fetch;
    const gate = new Promise((resolve) => (window.release = resolve));
    window.heldBack = [];
    window.fetch = (path, options) => {
      if (!${address}.test(path)) return real(path, options);
      const answer = real(path, { ...options, signal: null }).then(async (whole) => [await whole.text(), await gate]);
      heldBack.push(answer);
      return answer.then(([text]) => ({ ok: true, status: 200, text: async () => text }));
    };
  }`);
  return async () => {
    // If no request had matched yet, the release would come first and the answer would not be
    // late.
    await till.until('heldBack.length > 0');
    await till.run('release(); Promise.all(heldBack)');
    await till.pass(10);
  };
}

test("the list shows unsent sales first, then the server's sales, and each sale only once", async () => {
  // The ids 100 to 124 give receipt numbers up to 100124. With 18 sales of the shop there are 43,
  // spread over three pages, so both the change of source and the page borders are crossed.
  const local = Array.from({ length: 25 }, (_, at) => localSale(at + 100));
  const till = await openHistory(tills, { desktop: true, local, sold: Array(18).fill({}) });
  const seen = await receiptNumbers(till);
  for (const page of ['2', '3']) {
    await till.page.locator('#historyPaginationPages').getByText(page).click();
    await waitForHistoryList(till);
    seen.push(...(await receiptNumbers(till)));
  }
  expect(seen).toEqual([
    ...Array.from({ length: 25 }, (_, at) => `OFF-261226-${100_124 - at}`),
    ...Array.from({ length: 18 }, (_, at) => String(10_018 - at)),
  ]);
});

test('a sale that both the till and the server have is listed once, with the refund that the till has stored', async () => {
  // The same operation id is what marks both entries as one sale; the receipt numbers differ.
  const sold = [{ more: { operation_id: 'OP-local-1' } }];
  const till = await openHistory(tills, { desktop: true, local: [localSale(1)], sold });
  // Names the till's receipt number. The listed row carries the server's number 10001, so the
  // refund can be matched to it through the operation id.
  await till.run(`localRefunds.push({ original_receipt: 'OFF-261226-100001', original_operation_id: 'OP-local-1' });
    loadSalesHistory()`);
  expect(await visibleTexts(till, '.history-row .history-number')).toEqual(['Чек №10001']);
  expect(await visibleTexts(till, '.refunded')).toHaveLength(1);
  await openCard(till, '10001');
  expect(await till.run('[btnOpenRefund.disabled, btnOpenRefund.title]')).toEqual([
    true,
    'По этому чеку уже оформлен возврат (оффлайн)',
  ]);
});

test('a scan in the history finds receipts, wherever the cursor is, and adds no goods to the open receipt', async () => {
  // Receipt 10001 contains milk and 10002 contains product 2, so each scan has exactly one right
  // answer.
  const till = await openHistory(tills, { sold: [{}, { lines: [[2, 1]] }] });
  const other = String(till.shop.db.prepare('SELECT barcode FROM products WHERE id = 2').get()!.barcode);
  // The barcode of the milk, and the marking code of a pack of milk.
  for (const code of [MILK_BARCODE, `010${MILK_BARCODE}21aB3dE6gH1jK4m93Ab1=`]) {
    // The longer code holds the same barcode: after `01` come 14 digits, the barcode with a
    // leading 0, and after `21` the serial number.
    await till.scan(code);
    await waitForHistoryList(till);
    expect(await receiptNumbers(till)).toEqual(['10001']);
  }
  await till.page.click('#historySearchInput');
  await till.scanInKazakh(other);
  await waitForHistoryList(till);
  expect([await till.value('historySearchInput'), await receiptNumbers(till)]).toEqual([other, ['10002']]);
  await till.type('77777');
  await till.pass(350);
  await waitForHistoryList(till);
  expect(await till.text('historyList')).toContain('Чеки не найдены (товар или № чека) за сегодня.');
  await till.page.click('#historySearchClear');
  await waitForHistoryList(till);
  expect([await receiptNumbers(till), await till.run('cart')]).toEqual([['10002', '10001'], []]);
});

test('yesterday has its own total, and the step to the next day returns to the current shift', async () => {
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  const till = await openHistory(tills, {
    sold: [{}, {}, {}],
    // Runs after the sales and moves receipts 10001 and 10002 to yesterday; 10003 stays today.
    before: ({ db }) => db.prepare('UPDATE sales SET created_at = ? WHERE id < 3').run(yesterday),
  });
  const headerTexts = () => visibleTexts(till, '.history-modal-title, #historySummary');
  await till.page.getByLabel('Предыдущий день').click();
  await waitForHistoryList(till);
  expect(await headerTexts()).toEqual(['История продаж за Вчера', '2 чека за Вчера · 1 920 ₸']);
  await till.page.getByLabel('Следующий день').click();
  await waitForHistoryList(till);
  // All three are back, though two are dated yesterday, because this view goes by the shift and
  // not by the day.
  expect([await headerTexts(), await receiptNumbers(till)]).toEqual([
    ['История продаж за смену'],
    ['10003', '10002', '10001'],
  ]);
});

test('the calendar opens without a chosen day, so that today can be chosen', async () => {
  const till = await openHistory(tills);
  // A real `showPicker` needs a user's gesture and opens a calendar that the test cannot operate,
  // so it is replaced.
  await till.run('historyDateInput.showPicker = () => {}; historyDatePickerOpen()');
  // If today were already filled in, choosing it would change nothing and the input would send no
  // event.
  expect(await till.value('historyDateInput')).toBe('');
  await till.page.locator('#historyDateInput').fill(await till.run<string>('historyDateInput.max'));
  expect(await till.text('historyDateText')).toBe('Сегодня');
});

test('a long list is drawn in parts while it is scrolled, down to its last receipt', async () => {
  const local = Array.from({ length: 45 }, (_, at) => localSale(at + 1));
  const till = await openHistory(tills, { desktop: true, local });
  // Offline the list comes from the till alone, and its first part has 20 rows.
  await till.run('isOnline = false; loadSalesHistory()');
  expect(await receiptNumbers(till)).toHaveLength(20);
  // Each poll scrolls to the end again, because each new part makes the list longer.
  await till.until('historyList.scrollTo(0, 1e6), historyList.childElementCount >= 45');
  expect(await receiptNumbers(till)).toEqual(local.map((_, at) => `OFF-261226-${100_045 - at}`));
  await till.run('loadSalesHistory()');
  expect(await till.run('[historyList.childElementCount, historyList.scrollTop]')).toEqual([20, 0]);
});

test('after a changed text the browser restyles only a few elements, not the whole page', async () => {
  const till = await openHistory(tills);
  const devtools = await till.page.context().newCDPSession(till.page);
  const elementCounts: number[] = [];
  devtools.on('Tracing.dataCollected', ({ value }) => {
    const events = value as unknown as { name: string; args: { elementCount: number } }[];
    for (const { name, args } of events)
      if (name === 'UpdateLayoutTree') elementCounts.push(args.elementCount);
  });
  // Reading `offsetWidth` makes the browser finish outstanding style work, so that the trace does
  // not count it together with the effect of the changed text.
  await till.run('document.body.offsetWidth');
  await devtools.send('Tracing.start', { traceConfig: { includedCategories: ['devtools.timeline'] } });
  await till.run(`currentTime.textContent = '13:00'; document.body.offsetWidth`);
  // The listener is set before the end is requested, so the event cannot be missed. The collected
  // data arrive before it.
  await Promise.all([
    new Promise((done) => devtools.once('Tracing.tracingComplete', done)),
    devtools.send('Tracing.end'),
  ]);
  // Without events `Math.max()` would give -Infinity and pass the limit below.
  expect(elementCounts).not.toEqual([]);
  expect(Math.max(...elementCounts)).toBeLessThan(60);
});

test('if the server fails, the same search finds sales on the till, by product or receipt number', async () => {
  // Sale 77 matches by its receipt number 100077 and sale 3 by its product `Чай 77`. Sale 1
  // matches in neither way and must be missing.
  const local = [localSale(1, { synced: 1 }), localSale(77), localSale(3, { items: [{ name: 'Чай 77' }] })];
  const till = await openHistory(tills, { desktop: true, local });
  // Set after the page has opened, so that the first list still loads normally.
  till.shop.misbehave({ path: '/api/pos/history', fault: 'html-502' });
  await till.type('77');
  await till.press('Enter');
  await waitForHistoryList(till);
  expect([await receiptNumbers(till), await till.run('isOnline')]).toEqual([
    ['OFF-261226-100077', 'OFF-261226-100003'],
    false,
  ]);
});

test('a late answer replaces neither a newer list nor the details of another receipt', async () => {
  const till = await openHistory(tills, { sold: [{}, { lines: [[2, 1]] }] });
  // The pattern fits the first search and not the second, whose text is `1000`.
  let release = await holdBackAnswers(till, /q=10001/);
  // Both searches start in one step: the older one is held back, the newer one finds both receipts
  // and is answered first.
  await till.run(`posDeliverScannedCode('10001'); posDeliverScannedCode('1000')`);
  await waitForHistoryList(till);
  await release();
  expect(await receiptNumbers(till)).toEqual(['10002', '10001']);

  release = await holdBackAnswers(till, /sale\/1$/);
  // `openCard` would wait in vain for these details, which are held back, so this row is just
  // clicked.
  await till.page.getByText('Чек №10001').click();
  await openCard(till, '10002');
  await release();
  expect([await till.text('historyDetailId'), await till.run('currentHistorySaleId')]).toEqual(['10002', 2]);
});

test('while the next receipt is loading, the refund button does not refund the earlier one', async () => {
  const till = await openHistory(tills, { sold: [{}, {}] });
  await openCard(till, '10001');
  const release = await holdBackAnswers(till, /pos\/sale\//);
  await till.page.getByText('Чек №10002').click();
  // `force` skips Playwright's wait for a usable button, so the click is made while the details
  // are still held back.
  await till.page.locator('#btnOpenRefund').click({ force: true });
  expect(await till.openWindows()).toEqual(['historyModal']);
  await release();
  await till.until(`historyDetailId.textContent.includes('10002')`);
  await till.pass(400);
  await till.page.locator('#btnOpenRefund').click();
  await till.until(`refundModal.classList.contains('show')`);
});

test('the details of each receipt are complete, and contain nothing of the receipt before', async () => {
  const terminal = { terminal_transaction_id: '381', terminal_payment_method: 'qr' };
  const repayment = { local_id: 'D', customer_id: 2, amount: 300, payment_method: 'cash', cashier_id: 1 };
  const till = await openHistory(tills, {
    desktop: true,
    settings: { ...fiscalOnRequest, service_fee_enabled: true, service_fee_percent: 2.5 },
    local: [
      localSale(1, { payment_method: 'mixed', total: 12_000, cash_received: 10_000, change_amount: 1500 }),
    ],
    sold: [
      { method: 'debt' },
      { method: 'mixed', cash: 400, lines: [[1, 2, 96]], more: { received: 500, ...terminal } },
      { method: 'mixed', cash: 400, more: { bank_account_id: 1, bank_account_id_left: 2 } },
    ],
    async before({ db }, cashier) {
      // The tags in the name must appear as text and not as markup. The debt of 984 is the first
      // sale: 960 plus a fee of 24.
      db.exec(`UPDATE customers SET name = '<b>Жанар</b>', current_debt = 984 WHERE id = 2`);
      await cashier.post('/api/cashier-app/sync-debt-payment', {
        ...repayment,
        created_at: new Date().toISOString(),
      });
    },
  });
  const date = expect.stringMatching(/^Дата: ?\d\d\.\d\d\.\d{4},? \d\d:\d\d/);
  await openCard(till, '10002');
  // Two pieces cost 960, less 96 gives 864. The fee of 2.5 % is rounded down to 21, which makes
  // 885: 400 in cash and 485 by card. The buyer gave 500, so 100 is the change.
  expect(await detailTexts(till)).toEqual([
    ...['Смешанная', 'ОФД: ✓ Фискализирован · ФП: 700000000002', date, 'Способ оплаты:Смешанная'],
    ...['Наличными:400 ₸', 'Картой:485 ₸', 'Наличными:500 ₸', 'Сдача:100 ₸'],
    ...['ОФД:✓ ФискализированФП: 700000000002', 'Терминал:Kaspi QR · №381', 'Скидка:10% · −96 ₸'],
    'Обслуживание 2,5%: +21 ₸',
  ]);
  // This sale was paid without cash, through two banks.
  await openCard(till, '10003');
  // The total is 984, so 584 remain for the second bank.
  expect(await detailTexts(till)).toEqual(expect.arrayContaining(['Картой:400 ₸', 'Картой:584 ₸']));
  await openCard(till, 'Погашение долга');
  expect(await detailTexts(till)).toEqual([
    'Наличные',
    date,
    'Способ оплаты:Наличные',
    'Клиент:<b>Жанар</b>',
  ]);
  // The 300 are booked against receipt 10001, the sale made on debt.
  expect(await visibleTexts(till, '.history-line, .history-keys > *')).toEqual([
    'Клиент: <b>Жанар</b>',
    'Чек №10001300 ₸',
    'Печать',
    'Отменить',
    'Исправить оплату',
  ]);
  await till.page.locator('.history-print').click();
  await openCard(till, 'OFF-');
  // The stored `cash_received` is what the buyer gave: 10 000 less 1500 change is 8500 in cash,
  // and 12 000 less 8500 is 3500 by card.
  expect((await detailTexts(till)).slice(3)).toEqual([
    'Наличными:8 500 ₸',
    'Картой:3 500 ₸',
    'Наличными:10 000 ₸',
    'Сдача:1 500 ₸',
  ]);
  expect(await visibleTexts(till, '.history-keys > *')).toEqual(['Печать', 'Возврат']);
  await till.page.locator('.history-print').click();
  // Neither call asks to open the cash drawer. The sale from this till has no `sale_id`, which is always the
  // server's id.
  expect(await till.spied()).toEqual([
    ['printDebtPaymentReceipt', expect.objectContaining({ amount: 300 })],
    ['printReceipt', expect.not.objectContaining({ sale_id: expect.anything() })],
  ]);
  expect(said(await till.run('escposDebtDoc(spied[0][1])'))).toEqual([
    'Магазин «Достық»',
    'ЖСН/ИИН 820714300518',
    '-',
    expect.stringMatching(/^Касса 1 \d\d\.\d\d\.\d{4} \d\d:\d\d/),
    'Кассир Айгерим Сулейменова',
    'БОРЫШ ӨТЕУ / ПОГАШЕНИЕ ДОЛГА',
    'Клиент: <b>Жанар</b>',
    '-',
    'Чек №10001: 300,00',
    '-',
    'Қолма-қол/Наличные: 300,00',
    'БАРЛЫҒЫ/ИТОГО: 300,00',
    'Спасибо за покупку!',
    'TORVEL.EXAMPLE',
  ]);
  // The slice leaves out the heading and the last two lines. The tax is contained in the total: 12
  // 000 × 16 / 116 = 1655.17.
  expect(said(await till.run('escposSaleDoc(spied[1][1])')).slice(8, -2)).toEqual([
    '1. Кефир',
    '  2 дана/шт x 480,00 960,00',
    '-',
    'Нақт./Наличные: 8 500,00',
    'Б.карта/Банк.карта: 3 500,00',
    'Қайтарым/Сдача: 1 500,00',
    'БАРЛЫҒЫ/ИТОГО: 12 000,00',
    'ҚҚС/НДС 16%: 1 655,17',
  ]);
});

test('a sale can be sent to the fiscal operator later, and the answer changes only this sale', async () => {
  const till = await openHistory(tills, {
    settings: { ...fiscalOnRequest, ofd_reachable: false },
    sold: [{}, {}],
  });
  await openCard(till, '10001');
  await till.page.click('#btnSendToOfd');
  await till.until(`said.includes('ОФД не отвечает')`);
  expect(await visibleTexts(till, '#hdOfdChip.bad, #btnSendToOfd:enabled')).toEqual([
    'ОФД: Не отправлен',
    'Отправить в ОФД',
  ]);

  till.shop.change({ ofd_reachable: true });
  const release = await holdBackAnswers(till, /1\/fiscalize/);
  await till.page.click('#btnSendToOfd');
  await openCard(till, '10002');
  await release();
  expect(await till.said()).toContain('Чек успешно отправлен в ОФД');
  // The late answer belongs to sale 1, so the open card of sale 2 still shows its own state.
  expect(await till.text('hdOfdChip')).toBe('ОФД: Не отправлен');

  await till.page.click('#btnSendToOfd');
  await till.until('currentHistorySaleData.fiscal');
  // A single text means that the button is no longer visible.
  expect(await visibleTexts(till, '#hdOfdChip.ok, #btnSendToOfd')).toEqual(['ОФД: Отправлен']);
  await till.page.locator('.history-print').click();
  expect(await till.spied()).toMatchObject([
    ['printReceipt', { sale_id: 2, fiscal: { check_number: '700000000002' } }],
  ]);
});

test('a browser can sell after many receipts were touched whose details do not come', async () => {
  // Ten receipts are more than the six connections, and the next sale gets number 10011.
  const till = await openHistory(tills, { sold: Array(10).fill({}) });
  till.shop.misbehave({ path: '/api/pos/sale/*', fault: 'silence' });
  // A browser has only six connections to the shop. An answer that nobody needs any more must not keep one.
  await till.run(`for (const row of document.querySelectorAll('.history-row')) row.click()`);
  // Leaves the history, so that the scan below goes to the open receipt.
  await till.press('Escape');
  // Requests that the page cancels itself must not count as a network failure.
  expect(await till.run('window.posNetFailAt')).toBeUndefined();
  await till.scan(MILK_BARCODE);
  await till.until('cart.length === 1');
  await till.run('openPaymentModal(); void completeSale()');
  await till.until('cart.length === 0');
  expect(await till.said()).toEqual(['Чек №10011 оформлен']);
});
