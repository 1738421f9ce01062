/** How a paper reaches the printer, and which settings are used for it. */
import { expect, test } from 'vitest';
import type { PrintRequest } from '../../app/printing/records.ts';
import { said } from '../../app/receipts/test-paper.ts';
import type { Edition, Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

/**
 * The name, width and automatic printing all differ from the shop's values below, so each check
 * can tell which source was used.
 */
const printConfig = {
  printer_name: 'POS-80',
  paper_width: 80,
  auto_print: true,
  left_padding: 3,
  right_padding: 4,
};
const shopPrinterSettings = {
  printer_name: 'Общий',
  paper_width: 58,
  auto_print: false,
  shop_name: 'Из принтера',
  vat_rate: 16,
};
/**
 * The two answers disagree on purpose in shop name and tax rate (16 or 12), so a printed paper
 * shows which of them it was made from. Register 3 has its own rate of 0, which must not be
 * mistaken for "not set".
 */
const shopAnswers = {
  '/api/pos/printer-settings': { body: shopPrinterSettings },
  '/api/settings/receipt': {
    body: {
      success: true,
      settings: {
        receipt_shop_name: 'Из чека',
        receipt_left_padding: 1,
        webkassa_tax_percent: 12,
        vat_rate_by_register: { 3: 0 },
      },
    },
  },
};
/**
 * The total is chosen with tax included: 560 × 16 / 116 = 77.24 and 560 × 12 / 112 = 60.
 */
const sale = { sale_id: 9, receipt_number: '10009', payment_method: 'cash', total: 560, items: [] };
/**
 * The arguments are turned into one JSON array whose outer brackets are cut off, so ('f', {a: 1},
 * false) becomes f({"a":1},false). An undefined argument would arrive as null.
 */
const callScript = (name: string, ...args: unknown[]) => `${name}(${JSON.stringify(args).slice(1, -1)})`;
/**
 * Each host call is recorded as a list of its arguments. Flattening one level leaves the print
 * requests themselves, in the order they were sent.
 */
const printRequests = async (till: Till) => (await till.hostCalls('printReceipt')).flat() as PrintRequest[];

/** Opens a till whose computer has its own printer settings, unless `host` replaces them. */
async function openTill(edition: Edition, { host, server, ...more }: TillOptions = {}): Promise<Till> {
  // The test's own answers are spread after the defaults, so they win. That is how a test can make
  // print.getConfig answer null.
  const till = await tills.open(edition, {
    host: {
      'print.getConfig': { ...printConfig, adopted_at: '2026-01-01' },
      'print.saveConfig': null,
      ...host,
    },
    server: { ...shopAnswers, ...server },
    ...more,
  });
  // Both loads must be finished before a test prints, or the paper could be built from incomplete
  // settings.
  await till.run('Promise.all([loadReceiptSettings(), initPrinterSettings()])');
  return till;
}

test("papers use this computer's printer and tape width, but the shop's name and taxes", async () => {
  const till = await openTill('online');
  await till.run(callScript('autoPrintReceipt', sale));
  expect(await till.toasts()).not.toContain('Чек отправлен на печать');
  // Register 4 has no rate of its own and gets the shop's 12%. Register 3 has the rate 0, so its
  // receipt must have no tax line at all.
  await till.run(`currentShift = { register_id: 4 }; ${callScript('printReceipt', sale)}`);
  await till.run(`currentShift = { register_id: 3 }; ${callScript('printReceipt', sale)}; printXReport({})`);
  const [automatic, again, withoutVat, report] = await printRequests(till);
  expect(automatic).toMatchObject({ printerName: 'POS-80', paperWidth: 80, silent: true });
  // The s flag lets the dots cross line breaks, so the parts must appear in this order. The
  // margins are this computer's 4 mm right and 3 mm left, not the 1 mm of the shop.
  expect(automatic!.html).toMatch(
    /font\/woff2.*width: 80mm; margin: 0; padding: 0 4mm 0 3mm.*Из принтера.*Кассир Айгерим.*НДС 16%: 77,24/s,
  );
  expect(again!.html).toMatch(/Из чека.*НДС 12%: 60,00.*Спасибо за покупку!/s);
  expect(withoutVat!.html).not.toContain('НДС');
  // A report doesn't name a printer or ask for silent printing. It carries only its content and
  // the tape width.
  expect(Object.keys(report!)).toEqual(['html', 'paperWidth']);
  // A copy shows register, shift and cashier of the sale, not the current ones.
  const earlierSale = { created_at: '2026-06-11, 05:27', register_name: 'Касса 9', shift_number: 214 };
  const copyLines = said(
    await till.run(callScript('escposSaleDoc', { ...sale, ...earlierSale, cashier_name: 'Болат' })),
  );
  expect(copyLines.slice(0, 6)).toEqual([
    'Из чека',
    '-',
    'Касса 9 2026-06-11 05:27',
    'Ауысым/Смена 214',
    'Чек №10009',
    'Кассир Болат',
  ]);

  // The selector includes the active state, so the click waits until the toggle shows automatic
  // printing as on.
  await till.page.click('#autoPrintToggle.active');
  await till.page.getByText('Автопечать выключена (для этой кассы)').waitFor();
  await till.run(callScript('autoPrintReceipt', sale));
  // The four earlier papers are still the only ones: the receipt after switching off wasn't sent.
  expect(await printRequests(till)).toHaveLength(4);
  // The complete settings are saved with one value changed, because a partial record would lose
  // the printer and margins. The server must not hear of it, since the choice belongs to this
  // computer.
  expect(await till.hostCalls('print.saveConfig')).toMatchObject([[{ ...printConfig, auto_print: false }]]);
  expect(till.asked.filter(({ path }) => path.includes('toggle'))).toEqual([]);
});

test("a new computer takes over the shop's printer settings once, and a browser keeps its own", async () => {
  // These values are put together from both shop answers: the left margin comes from the receipt
  // settings, the rest from the printer settings. Neither answer has a right margin, so 2 is the
  // till's own default.
  const shopValues = {
    printer_name: 'Общий',
    paper_width: 58,
    auto_print: false,
    left_padding: 1,
    right_padding: 2,
  };
  // A null answer means that this computer has no settings yet. The check after it also requires
  // exactly one save, marked as adopted.
  const till = await openTill('online', { host: { 'print.getConfig': null } });
  expect(await till.hostCalls('print.saveConfig')).toMatchObject([[{ ...shopValues, adopted: true }]]);

  const browser = await openTill('browser');
  await browser.run('toggleAutoPrint()');
  // The reload drops everything held in the page's memory, and the server still answers with
  // automatic printing off. The value true can therefore only come from what the browser has kept.
  await browser.page.reload();
  await browser.run('Promise.all([loadReceiptSettings(), initPrinterSettings()])');
  expect(await browser.run('printerSettings')).toMatchObject({ printer_name: 'Общий', auto_print: true });
});

// The refusal must be recognised with either status, because with 200 only the success field shows
// it.
test.each([401, 200])('an error answer with status %i is not taken for printer settings', async (status) => {
  const refusal = { status, body: { success: false, error: 'Сессия истекла' } };
  const till = await openTill('online', {
    host: { 'print.getConfig': null },
    server: { '/api/pos/printer-settings': refusal },
  });
  await till.run('openPrinterSettingsModal()');
  expect(await till.run('printerSettings')).toMatchObject({ paper_width: 58, auto_print: false });
  // Saving here would turn the defaults into this computer's own settings, and the shop's real
  // ones would then never be taken over.
  expect(await till.hostCalls('print.saveConfig')).toEqual([]);
});

test("if the host can't store printer settings, the server stores them", async () => {
  const server = { '/api/pos/toggle-auto-print': { body: { success: true, auto_print: true } } };
  const till = await openTill('online', { without: ['print.getConfig'], server });
  await till.run('toggleAutoPrint()');
  // The toggle was on after the server's answer. Without a connection it is switched off only in
  // this page, and the message says so.
  await till.run('isOnline = false; toggleAutoPrint()');
  // The fake server answers the PUT request without `success`, so the settings count as not saved.
  await till.run('openPrinterSettingsModal().then(savePrinterSettings)');
  expect((await till.toasts()).slice(-3)).toEqual([
    'Автопечать включена',
    'Автопечать выключена (локально)',
    'Ошибка сохранения',
  ]);
  // The form doesn't send automatic printing, which has its own request. A failed save leaves the
  // window open, so the entered values aren't lost.
  expect(till.asked.find(({ method }) => method === 'PUT')?.body).toEqual({
    printer_name: 'Общий',
    paper_width: 58,
    left_padding: 1,
    right_padding: 2,
  });
  expect(await till.openWindows()).toEqual(['printerSettingsModal']);
});

test('a failed print is reported, and a missing printer is named only once', async () => {
  const till = await openTill('offline', {
    host: { printReceipt: { success: true, fallback_from: 'POS-80', printed_on: '' } },
  });
  // Old messages are removed first, so each list holds only what this one print has caused.
  const noticesAfter = async (script: string) => {
    await till.run(`toastContainer.replaceChildren(); ${script}`);
    return till.toasts();
  };
  expect(await noticesAfter(callScript('autoPrintReceipt', sale))).toEqual([
    'Принтер «POS-80» на этой кассе не найден — чек ушёл на принтер по умолчанию. Проверьте Доп. функции → Печать',
  ]);
  // The host still reports the same replaced printer, but the cashier has already been told, so
  // only the usual message appears.
  expect(await noticesAfter('printDebtPaymentReceipt({})')).toEqual(['Чек погашения отправлен на печать']);
  await till.run('hostAnswers.printReceipt = { success: false }');
  // The first message doesn't wait for the host's answer, so the failure arrives as a second one
  // after it.
  expect(await noticesAfter('printRefundReceipt({})')).toEqual([
    'Чек возврата отправлен на печать',
    'Ошибка печати',
  ]);
  await till.run(`hostAnswers.printReceipt = 'fails'`);
  expect(await noticesAfter(callScript('autoPrintReceipt', sale))).toEqual(['Ошибка печати']);
});

test('for each kind of paper a failed print shows the reason', async () => {
  // The answer holds both a reason and a replaced printer. Only the reason may be shown, since no
  // paper came out of any printer.
  const failure = { success: false, error: 'Принтера нет', fallback_from: 'POS-80' };
  const till = await openTill('online', { host: { printReceipt: failure } });
  const papers = [
    'autoPrintReceipt({})',
    'printXReport({})',
    'printDeliveryReceipt({})',
    'printShiftClose({}, {})',
  ];
  for (const paper of papers) {
    await till.run(`toastContainer.replaceChildren(); ${paper}`);
    expect(await till.toasts(), paper).toEqual(['Ошибка печати: Принтера нет']);
  }
  // If the reason is the same as the general text, it is shown once and not as "Ошибка печати:
  // Ошибка печати".
  await till.run(
    `toastContainer.replaceChildren(); hostAnswers.printReceipt.error = 'Ошибка печати'; printXReport({})`,
  );
  expect(await till.toasts()).toEqual(['Ошибка печати']);

  const browser = await openTill('browser');
  // A browser returns null from window.open when it blocks the new window, and that has to be
  // reported as a failed print.
  await browser.run('window.open = () => null; printXReport({})');
  expect(await browser.toasts()).toContain('Ошибка печати: браузер не открыл окно печати');
});

test('each paper is offered to direct printing once, and only papers about new cash open the drawer, not copies', async () => {
  const till = await openTill('offline');
  // The replacement records each paper and returns the new length of the list. That number is
  // truthy, so the till takes the paper as handled and sends nothing to the host.
  await till.run(
    'window.offers = []; void (escposHandled = (build, fallback, extra) => offers.push({ doc: build(), fallback, extra }))',
  );
  // The drawer opens only if cash really comes in: for plain cash and for a mixed payment with a
  // cash part. It stays closed for a cash part of 0, for a left part paid to a bank account, and
  // for a card.
  const sales = [
    {},
    { cash_amount: 0 },
    { payment_method: 'mixed', cash_amount: 5 },
    { payment_method: 'mixed', cash_amount: 5, bank_account_id_left: 2 },
    { payment_method: 'card' },
  ];
  for (const more of sales) await till.run(callScript('autoPrintReceipt', { ...sale, ...more }));
  // This is offer 5, counted from zero, and a plain copy: it has no drawer setting. The next three
  // prints ask for the drawer themselves.
  await till.run(callScript('printReceipt', sale));
  const withDrawer = { cashDrawer: true };
  await till.run(callScript('printReceipt', sale, withDrawer));
  for (const print of ['printRefundReceipt', 'printDebtPaymentReceipt'])
    await till.run(callScript(print, {}, false, withDrawer));
  expect(await till.run('offers.map(({ extra }) => extra?.cashDrawer)')).toEqual([
    ...[true, false, true, false, false],
    ...[undefined, true, true, true],
  ]);
  expect(await printRequests(till)).toEqual([]);
  // The `as` field is left out of every block before comparing, so the offered paper must equal
  // the sale document in all its other content.
  expect(await till.run(`offers[5].doc.map(({ as, ...block }) => block)`)).toEqual(
    await till.run(callScript('escposSaleDoc', sale)),
  );
  // The fallback sends one ordinary print request. The count of offers stays at 5 + 1 + 1 + 2 = 9,
  // so a paper that direct printing gave back isn't offered to it a second time.
  await till.run('offers[5].fallback()');
  expect([(await printRequests(till)).length, await till.run('offers.length')]).toEqual([1, 9]);
});

test("the fiscal operator's receipt is requested only for a sale that the server knows under this id", async () => {
  const lines = [{ Value: 'строка оператора' }];
  // Sale 9 has lines from the operator, while sale 8 gets a successful answer without lines. An
  // empty answer must lead to the till's own receipt and not to a blank paper.
  const till = await openTill('online', {
    data: { storeSettings: { ofd_provider: 'webkassa', pos_print_webkassa_receipt: true } },
    server: {
      '/api/pos/sale/9/webkassa-receipt': { body: { success: true, lines, loyalty: { name: 'С сервера' } } },
      '/api/pos/sale/8/webkassa-receipt': { body: { success: true, lines: [] } },
    },
  });
  const printAutomatically = async (more: object) => {
    await till.run(callScript('autoPrintReceipt', { ...sale, ...more }));
    return (await printRequests(till)).at(-1)!.html;
  };
  // Waiting starts before the print, because the request could otherwise be over before anyone
  // listens for it.
  const wideLayout = till.page.waitForRequest('**/webkassa-receipt?paper_kind=0');
  expect(await printAutomatically({})).toMatch(/строка оператора.*С сервера/s);
  await wideLayout;
  expect(await printAutomatically({ sale_id: 8 })).toContain('САТУ/ПРОДАЖА');
  expect(await printAutomatically({ receipt_number: 'OFF-1' })).toContain('САТУ/ПРОДАЖА');
  // With this flag off, a sale marked as local must still not be looked up: its id could belong to
  // another sale on the server.
  await till.run('posApplyFlags({ wk_local_receipt_guard: false })');
  expect(await printAutomatically({ _local: true })).toContain('САТУ/ПРОДАЖА');
  // Only sales 9 and 8 were looked up. All four sales were still printed, each of them once.
  expect(till.asked.filter(({ path }) => path.includes('webkassa'))).toHaveLength(2);
  expect(await printRequests(till)).toHaveLength(4);
  const printOnDemand = async (sale_id: number) => {
    const before = (await printRequests(till)).length;
    await till.run(callScript('printReceipt', { ...sale, sale_id }));
    // Printing on demand may still be waiting for the server when the script returns, so the count
    // is polled before the newest paper is read.
    await expect.poll(async () => (await printRequests(till)).length).toBe(before + 1);
    return (await printRequests(till)).at(-1)!.html;
  };
  expect(await printOnDemand(9)).toContain('строка оператора');
  expect(await printOnDemand(8)).toContain('САТУ/ПРОДАЖА');
  await till.run('window.escposHandled = (build, _, extra) => spied.push(build(), extra)');
  await till.run(callScript('autoPrintReceipt', sale));
  // Direct printing gets the operator's lines as well, and a cash sale still opens the drawer.
  expect(await till.spied()).toEqual([
    expect.arrayContaining([{ t: 'lines', v: ['строка оператора'] }]),
    { cashDrawer: true, font: 0 },
  ]);
});

test('a browser opens its print dialog for a receipt, in a font whose letters all have the same width', async () => {
  // The counter is kept on the top window, so calls from the receipt's frame and from the page
  // itself add up in one number.
  const till = await openTill('browser', { before: 'top.dialogs = 0; window.print = () => top.dialogs++' });
  const countDialogs = async () => {
    await till.pass(50);
    return till.run('dialogs');
  };
  await till.run(callScript('printReceipt', sale));
  // By default Playwright waits for a visible element. The print frame only has to exist, so both
  // waits ask for the attached state.
  const frame = (await (
    await till.page.waitForSelector('.print-frame', { state: 'attached' })
  ).contentFrame())!;
  await frame.getByText('Чек №10009').waitFor({ state: 'attached' });
  // The serif fallback has letters of different widths, so a letter that the receipt font lacks
  // would normally add a second width to the set. The font is loaded before measuring, since a
  // canvas doesn't wait for it.
  const widths = await frame.evaluate(`(async () => {
    const pen = document.createElement('canvas').getContext('2d');
    const widths = new Set();
    for (const weight of [400, 700]) {
      await document.fonts.load(weight + ' 20px WKReceiptMono');
      pen.font = weight + ' 20px WKReceiptMono, serif';
      for (const letter of 'ӘәҒғҚқҢңӨөҰұҮүҺһІіЁё₸№«»−×•·—✓\u00a0Wi') widths.add(pen.measureText(letter).width.toFixed(3));
    }
    return [...widths];
  })()`);
  // One single value means that both weights and all letters take 0.6 of the 20 px size. Columns
  // made with spaces would not line up otherwise.
  expect(widths).toEqual(['12.000']);
  await expect.poll(countDialogs).toBe(1);

  // The report is printed through window.open and not through the frame. The fake window passes on
  // the page's counting print function, so the counter goes from 1 to 2.
  const fakeWindow = '{ document: { write() {}, close() {} }, focus() {}, close() {}, print }';
  await till.run(`window.open = () => (${fakeWindow}); printXReport({})`);
  await expect.poll(countDialogs).toBe(2);
});
