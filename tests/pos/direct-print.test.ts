/**
 * Direct printing, as the page does it: which papers go to the printer without its driver, what is printed on
 * them, and the settings in the printer window.
 */
import { expect, test } from 'vitest';
import type { EscposSettings } from '../../app/printing/escpos/records.ts';
import { inkColumns } from '../../app/printing/picture.ts';
import type { PaperLine } from '../../app/receipts/blocks.ts';
import { readEscpos } from '../../practice-shop/counter/printer/escpos.ts';
import { drawLetters, isBlack, missingWords, qrCodeOn } from '../paper.ts';
import type { Edition, Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

const textSettings = { modeChosen: true, enabled: true };
/**
 * The table test below tells raster cases from text cases by identity with this object, so a copy
 * with equal fields would be handled as text settings.
 */
const rasterSettings = { modeChosen: true, enabled: true, raster: true };
/**
 * Kept as JSON text, because the tests splice it into the source of the calls that run in the
 * page.
 */
const saleJson = JSON.stringify({ receipt_number: '10009', payment_method: 'cash', total: 560, items: [] });
const printConfig = { printer_name: 'XP-58', paper_width: 58, auto_print: true, adopted_at: '2026-01-01' };
const printers = ['XP-58', 'POS58', 'HP LaserJet'].map((name) => ({ name, displayName: name }));

/**
 * The settings are stringified twice: the inner call gives the JSON text that localStorage holds,
 * the outer one turns that text into a string literal for the script. `host` is spread last, so a
 * test can replace any default answer.
 */
async function openTill(
  settings: EscposSettings,
  host: TillOptions['host'] = {},
  edition: Edition = 'online',
) {
  const till = await tills.open(edition, {
    host: {
      'print.getConfig': printConfig,
      'print.saveConfig': null,
      getPrinters: { success: true, printers },
      ...host,
    },
    before: `localStorage.torvel_escpos_settings = ${JSON.stringify(JSON.stringify(settings))}`,
  });
  await till.run('initPrinterSettings()');
  return till;
}

/**
 * Flattens the argument lists of the recorded calls into one list of requests. Tests that index
 * the result rely on each call having passed a single request object.
 */
const sentRequests = async (till: Till, method: string) =>
  (await till.hostCalls(method)).flat() as Record<string, unknown>[];
/**
 * Reads through the page's own loader, so the tests see the settings as the page itself
 * understands them.
 */
const storedSettings = (till: Till) => till.run<EscposSettings>('escposLoadSettings()');
const decodeBytes = ({ base64 }: Record<string, unknown>) => Buffer.from(String(base64), 'base64');

test('text is sent with the code table of this printer, and only a cash payment opens the drawer', async () => {
  // Only POS58 has a stored table, and its number is 0. XP-58 must therefore get 17 without a
  // stored entry, while the 0 must count as a real choice and not as a missing value.
  const till = await openTill({ ...textSettings, drawer: true, codepages: { POS58: 0 } });
  await till.run(`autoPrintReceipt(${saleJson})`);
  await till.run(`autoPrintReceipt({ ...${saleJson}, payment_method: 'card' })`);
  // A direct `printReceipt` leaves the drawer closed although the sale is in cash and the setting
  // is on; in this test only the cash sale sent through `autoPrintReceipt` opens it.
  await till.run(`printerSettings.printer_name = 'POS58'; printReceipt(${saleJson})`);
  const requests = await sentRequests(till, 'escpos.printDoc');
  expect(requests).toMatchObject([
    { printerName: 'XP-58', codepage: 17, cut: true, drawer: true },
    { drawer: false },
    { printerName: 'POS58', codepage: 0, drawer: false },
  ]);
  expect(requests[0]!.doc).toEqual(await till.run(`escposSaleDoc(${saleJson})`));

  const cable = { transport: 'serial', path: 'COM3', baudRate: 19_200 } as const;
  const fontSettings = { encoding: 'cp1251', codepages: { POS58: 46 }, font: 1 };
  const chosen = { ...textSettings, ...cable, ...fontSettings, cut: false };
  // The printer is still POS58 from the step above, so table 46 is expected. `chosen` has no
  // `drawer` setting, and so even `cashDrawer: true` must not open the drawer.
  await till.run(
    `escposSaveSettings(${JSON.stringify(chosen)}); printReceipt(${saleJson}, { cashDrawer: true })`,
  );
  expect((await sentRequests(till, 'escpos.printDoc'))[3]).toMatchObject({
    ...cable,
    ...{ encoding: 'cp1251', codepage: 46, font: 1, cut: false, drawer: false, paperWidth: 58 },
  });
  // None of the four receipts may also have gone through the driver, or the customer would get two
  // copies.
  expect(await sentRequests(till, 'printReceipt')).toEqual([]);
});

// The third column is the number of driver prints, the fourth the expected toast. A repeat is
// allowed only when nothing can be on the paper yet: after a short write or an answer with
// `written: true` a second print could duplicate the receipt, so the cashier just sees the error.
// An answer without `success`, such as `{}`, counts as a failed raster print.
test.each([
  [textSettings, { error: 'ERR:HELPER_TIMEOUT' }, 1, 'Прямая печать не прошла — печатаю обычным способом'],
  [textSettings, 'fails', 1, ''],
  [textSettings, { error: 'ERR:SHORT_WRITE' }, 0, 'Ошибка печати: ERR:SHORT_WRITE'],
  [textSettings, { error: 'Сеть: сброс', written: true }, 0, 'Ошибка печати: Сеть: сброс'],
  [rasterSettings, {}, 1, 'Чёткая печать не прошла — печатаю обычным способом'],
  [rasterSettings, 'fails', 1, 'Чёткая печать не прошла — печатаю обычным способом'],
  [rasterSettings, { error: 'COM-порт', written: true }, 0, 'Ошибка печати: COM-порт'],
])(
  'with the settings %j the answer %j leads to %i prints through the driver',
  async (settings, answer, again, toast) => {
    const isRaster = settings === rasterSettings;
    const till = await openTill(settings, { [isRaster ? 'escpos.raw' : 'escpos.printDoc']: answer });
    await till.spy('posDebugTrack');
    await till.run(`autoPrintReceipt(${saleJson})`);
    await expect.poll(async () => (await till.toasts()).join()).toBe(toast);
    await expect.poll(() => sentRequests(till, 'printReceipt')).toHaveLength(again);
    const told = (await till.spied()).filter(([, event]) => event === 'pos.print.raster_fail');
    // `toMatchObject` also compares array lengths. A raster failure must thus be tracked exactly
    // once, with `fallback` 1 or 0 matching the driver prints, and a text failure must not produce
    // this event at all.
    expect(told.map(([, , details]) => details)).toMatchObject(isRaster ? [{ fallback: again }] : []);
  },
);

test('the program closes only after the last paper is sent, but waits no longer than five seconds', async () => {
  const till = await openTill(rasterSettings);
  // Printing and leaving start in one script, so the exit is requested while the paper is still on
  // its way. `void` drops the promise of the exit, which keeps the script from waiting for it.
  const leave = `autoPrintReceipt(${saleJson}); void exitPosAfterShift()`;
  const hasExited = async () => (await till.hostCalls('exitApp')).length > 0;
  // The host's answer is a promise whose resolver is stored in `window.endPrint`, so the test
  // decides when the print ends.
  await till.run(`hostAnswers['escpos.raw'] = new Promise((answer) => (window.endPrint = answer)); ${leave}`);
  await expect.poll(() => sentRequests(till, 'escpos.raw')).toHaveLength(1);
  // One second is well below the limit of five, so an exit at this point would mean that the
  // program had not waited for the paper.
  await till.pass(1000);
  expect(await hasExited()).toBe(false);
  await till.run('endPrint({ success: true })');
  await expect.poll(hasExited).toBe(true);

  const other = await openTill(rasterSettings);
  // This promise never settles, which leaves the time limit as the one thing that can let the
  // program exit.
  await other.run(`hostAnswers['escpos.raw'] = new Promise(() => {}); ${leave}`);
  await other.pass(5000);
  await expect.poll(async () => (await other.hostCalls('exitApp')).length).toBe(1);
});

test("if the page can't draw a paper, the driver prints it, and the next paper is sent directly again", async () => {
  // Direct printing is switched on only now, so that the page has not drawn anything yet.
  const till = await openTill({});
  await till.run(`escposSaveSettings(${JSON.stringify(rasterSettings)})`);
  // The callback throws, because it reads a property of null. `escposHandled` must turn that into
  // false, which tells the caller to use the driver, and not let the error escape.
  expect(await till.run('escposHandled(() => null.items)')).toBe(false);
  // Without the font styles the drawing fails. The original styles are kept in `window.faces` so
  // that the next step can restore them.
  await till.run(
    `window.faces = WK_RECEIPT_FONT_CSS; WK_RECEIPT_FONT_CSS = ''; autoPrintReceipt(${saleJson})`,
  );
  await expect.poll(() => sentRequests(till, 'printReceipt')).toHaveLength(1);
  await till.run(`WK_RECEIPT_FONT_CSS = faces; autoPrintReceipt(${saleJson})`);
  // One raw request in total: the failed drawing sent nothing directly, and its failure did not
  // switch direct printing off for the next receipt.
  await expect.poll(() => sentRequests(till, 'escpos.raw')).toHaveLength(1);
});

test('each block of a paper is drawn as its fields say, in strips that a cheap printer accepts', async () => {
  const till = await openTill({});
  // Builds the bytes in the page and brings them over as base64 text, then returns the row count,
  // the height of each strip and the paper as the practice printer shows it.
  async function drawDoc(doc: unknown[], options: object = {}) {
    const made = `escposBuildRasterBytes(${JSON.stringify(doc)}, ${JSON.stringify(options)})`;
    const [rows, base64] = await till.run<[number, string]>(
      `${made}.then((made) => [made.rows, escposBytesToBase64(made.bytes)])`,
    );
    const bytes = decodeBytes({ base64 });
    // Matches the header of the ESC/POS raster command `GS v 0`. The width byte is `0` (48 bytes,
    // 384 dots) or `H` (72 bytes, 576 dots), and the captured byte is the height. The zero after
    // it limits a strip to 255 rows. The `s` flag is needed because a height of 10 is a newline
    // character.
    const bands = [...bytes.toString('latin1').matchAll(/v0\0[0H]\0(.)\0/gs)].map(([, high]) =>
      high!.charCodeAt(0),
    );
    return { rows, bytes, bands, paper: readEscpos(bytes, 58).papers[0]! };
  }
  // A null block and a QR block without a value draw nothing, so what remains are the printer
  // commands around the picture, with no strip between them.
  const empty = await drawDoc([null, { t: 'qr' }], { feed: 0, drawer: true, cut: true });
  expect(empty.bytes.toString('hex')).toBe('1b401b64001b700019fa1d564200');
  // A line is 26 rows high, so 101 blank lines make 2626 rows: 13 strips of 200 and a last one of
  // 26.
  expect((await drawDoc([{ t: 'blank', n: 101 }])).bands).toEqual([...Array(13).fill(200), 26]);
  // Seventeen widened letters need two lines, and at double height each line takes 2 x 26 = 52
  // rows, 104 together.
  expect((await drawDoc([{ t: 'text', v: 'Қ'.repeat(17), w: 3, h: 2 }])).rows).toBe(104);
  // Each emoji is two UTF-16 units, so the string has length 64. Counted as characters, the 32 fit
  // on one line of 26 rows; counted by `length` they would wrap to two.
  expect((await drawDoc([{ t: 'text', v: '🍞'.repeat(32) }])).rows).toBe(26);
  // In the normal font 42 digits exceed the 32 cells and wrap to two lines, 52 rows. Font 1 fits
  // all 42 on one line of 20 rows.
  const wide = [{ t: 'lines', v: ['1'.repeat(42)] }];
  expect([(await drawDoc(wide)).rows, (await drawDoc(wide, { font: 1 })).rows]).toEqual([52, 20]);

  const { paper } = await drawDoc([{ t: 'row', l: 'Ә', r: '₸' }]);
  // Looks through the 12 x 26 dots of one character cell: `at % 12` is the column and `at / 12`
  // rounded down is the row. Cell 0 starts at x = 40 in the picture, so cell 31 covers columns 412
  // to 423.
  const hasInk = (cell: number) =>
    Array.from({ length: 12 * 26 }).some((_, at) =>
      isBlack(paper, 40 + cell * 12 + (at % 12), Math.floor(at / 12)),
    );
  expect(Array.from({ length: 32 }, (_, cell) => cell).filter(hasInk)).toEqual([0, 31]);

  // The smallest QR code has 21 modules a side, plus a quiet zone of 4 on both sides. At 8 dots
  // per module that gives 29 x 8 = 232 rows.
  const code = await drawDoc([{ t: 'qr', v: 'Қазақ' }]);
  expect([code.rows, qrCodeOn(code.paper)]).toEqual([(21 + 8) * 8, 'Қазақ']);
  // A value this long is not drawn: the 26 rows belong to the separator alone. The value itself is
  // found in the bytes as plain text, so it is still sent to the printer.
  const tooLarge = await drawDoc([{ t: 'qr', v: 'a'.repeat(1200) }, { t: 'sep' }]);
  expect([tooLarge.rows, tooLarge.bytes.includes('a'.repeat(1200))]).toEqual([26, true]);
});

/**
 * Sold by weight: 0.352 x 6900 = 2428.8, which gives the papers a fractional quantity and a
 * fractional sum to print.
 */
const sugar = {
  name: 'Қант «Ақ»',
  barcode: '2700001',
  quantity: 0.352,
  price: 6900,
  total: 2428.8,
  unit: 'кг.',
};
const fiscal = { check_number: '148', ticket_url: 'https://ofd.example/c?i=1', unique_number: 'SWK1' };
const bonuses = { name: 'Ерлан', card_code: '29004821', bonus_spent: 58.8, bonus_accrued: 94, balance: 700 };
/** For each paper the function that prints it, the function that returns its lines, and their arguments. */
const paperCases: [print: string, doc: string, ...given: unknown[]][] = [
  [
    'autoPrintReceipt',
    'escposSaleDoc',
    {
      receipt_number: '10482',
      items: [sugar, { name: 'Нан', quantity: 3, price: 180, total: 540, unit: 'шт.' }],
      payment_method: 'mixed',
      total_amount: 5600,
      cash_amount: 4100,
      card_amount: 1500,
      change_amount: 400,
      discount_amount: 200,
      service_fee_amount: 150,
      service_fee_percent: 10,
      delivery_cost: 1000,
      loyalty: bonuses,
      fiscal,
    },
  ],
  [
    'printRefundReceipt',
    'escposRefundDoc',
    { refund_id: 318, total: 540, items: [sugar], reason: 'Брак', fiscal },
  ],
  ['printDebtPaymentReceipt', 'escposDebtDoc', { amount: 5000, change: 200, customer_name: 'Болат' }],
  [
    'printDeliveryReceipt',
    'escposDeliveryDoc',
    {
      items: [sugar],
      total_amount: 3428.8,
      delivery_cost: 1000,
      delivery_address: 'Абая, 1',
      receipt_number: 9,
    },
  ],
  [
    'printXReport',
    'escposXReportDoc',
    { sales: { count: 3, total: 500, cash: 400, debt: 100 }, cash: { expected_cash: 387 } },
  ],
  [
    'printShiftClose',
    'escposShiftCloseDoc',
    {
      sales_count: 12,
      total_sales: 101_500,
      sales_cash: 60_000,
      expected_cash: 53_500,
      closing_cash: 52_000,
      cash_difference: -1500,
    },
    { cashierName: 'Айгерим', registerName: 'Касса 1' },
  ],
  // The text of this receipt was laid out by the fiscal operator.
  [
    '((...given) => escposHandled(() => escposWebkassaDoc(...given)))',
    'escposWebkassaDoc',
    ['ТОО «Достық»', 'Қант 2 x 280,00', 'Итого к оплате:           560,00', 'ФП: 148', '-'.repeat(32)].map(
      (Value) => ({ Value }),
    ),
    { receiptNumber: 10482 },
  ],
];

test.each([
  [58, 384],
  [80, 576],
] as const)('on a tape of %i mm every word and sum of every paper is printed', async (paper_width, dots) => {
  const till = await openTill(rasterSettings, { 'print.getConfig': { ...printConfig, paper_width } });
  for (const [at, [print, doc, ...given]] of paperCases.entries()) {
    // Cutting the brackets off the JSON array leaves a comma-separated argument list. The same
    // list goes to the printing function and to the one that returns the expected lines.
    const args = JSON.stringify(given).slice(1, -1);
    await till.run(`${print}(${args})`);
    // All papers share one till, so the list of requests grows by one for each paper, and the
    // newest is at index `at`.
    await expect.poll(() => sentRequests(till, 'escpos.raw'), { message: print }).toHaveLength(at + 1);
    const bytes = decodeBytes((await sentRequests(till, 'escpos.raw'))[at]!);
    const paper = readEscpos(bytes, paper_width).papers[0]!;

    const lines = await till.run<PaperLine[]>(`${doc}(${args})`);
    const texts = lines.flatMap((line) =>
      line.t === 'row' ? [line.l, line.r] : line.t === 'text' || line.t === 'lines' ? line.v : [],
    );
    const words = texts.join(' ').trim().split(/\s+/);
    // Guards the next check, which would pass for an empty list of words without proving anything.
    expect(words.length, print).toBeGreaterThan(10);
    expect(missingWords(paper, words, await drawLetters(till.page, words)), print).toEqual([]);
    const { from, to } = inkColumns(paper);
    // The ink must span the full printing width, 384 or 576 dots, so a paper laid out for the
    // other tape fails even if all its words are there.
    expect(to - from, print).toBe(dots);
  }
});

const census = {
  success: true,
  data: { printers: [{ name: 'XP-58', port: 'usb001', driver: 'XP-58' }], usb: [] },
};

test('a receipt printer on USB changes once to printing pictures directly, and the server can undo this', async () => {
  const till = await openTill({}, { 'printer.census': census });
  await till.pass(6000);
  await expect
    .poll(() => storedSettings(till))
    .toMatchObject({ raster: true, autoRaster: { from: 0 }, printerName: 'XP-58' });
  const isRasterAfter = (change: string) => till.run(`${change}; escposRasterEnabled()`);
  // The automatic switch belongs to the printer it was made for. Another printer turns raster
  // printing off without erasing the setting, and choosing XP-58 again brings it back.
  expect(await isRasterAfter("printerSettings.printer_name = 'HP LaserJet'")).toBe(false);
  expect(await isRasterAfter("printerSettings.printer_name = 'XP-58'")).toBe(true);
  expect(await isRasterAfter('posApplyFlags({ auto_raster: 0 })')).toBe(false);

  await till.run('openPrinterSettingsModal()');
  expect([await till.value('escposMode'), await till.isShown('printerPaddingBlock')]).toEqual(['0', true]);
  // Changes another setting while the server flag holds raster printing off. Saving it must not
  // lose the automatic switch, which takes effect again as soon as the flag is gone.
  await till.page.selectOption('#escposCut', '0');
  expect(await isRasterAfter('posApplyFlags({})')).toBe(true);
  await till.page.getByText('Для настройщика', { exact: true }).click();
  await till.page.getByRole('button', { name: 'Печать через драйвер Windows' }).click();
  // The census still reports the same printer, but after the cashier has chosen the driver by
  // hand, a new check must not switch back.
  await till.run('escposAutoRaster()');
  expect(await storedSettings(till)).toMatchObject({ raster: false, cut: false });
  expect(await storedSettings(till)).not.toHaveProperty('autoRaster');

  const isDriverHintShown = () => till.isShown('escposDriverHint');
  expect(await isDriverHintShown()).toBe(true);
  await till.page.selectOption('#escposMode', '1');
  expect(await isDriverHintShown()).toBe(false);
});

test("the till does not switch to direct printing offline, for another tape width, or against the cashier's choice", async () => {
  let till = await openTill({}, { 'printer.census': census }, 'offline');
  await till.run("printerSettings.printer_name = 'XP-58'; escposAutoRaster()");
  expect(await storedSettings(till)).toEqual({});
  till = await openTill({});
  // The census answer is added only now, so that the till could not switch on its own before the
  // tape width was changed to 80.
  await till.run(`hostAnswers['printer.census'] = ${JSON.stringify(census)};
    receiptSettings.paper_width = 80;
    escposAutoRaster()`);
  expect(await storedSettings(till)).toEqual({});
  // The census stub saves a setting before it answers, as if the cashier had chosen something
  // during the check. The page must notice this after the wait and not overwrite it with a switch
  // to raster.
  await till.run(`receiptSettings.paper_width = 58;
    DesktopBridge.printer.census = async () => (escposSaveSettings({ autoRasterDone: 1 }), hostAnswers['printer.census']);
    escposAutoRaster()`);
  expect(await storedSettings(till)).toEqual({ autoRasterDone: 1 });
});

test('the printer window saves each change immediately, and remembers a code table for each printer', async () => {
  const till = await openTill({ ...textSettings, transport: 'file' });
  const { page } = till;
  await till.run('openPrinterSettingsModal()');
  expect(await till.text('escposStatusText')).toContain('таблица 17 подобрана по модели Xprinter');
  await page.fill('#escposCodepage', '0');
  // Leaving the field fires its change event, which filling it alone does not do.
  await page.keyboard.press('Tab');
  await page.selectOption('#printerSelect', 'POS58');
  expect(await till.text('escposStatusText')).toBe('Кодовая таблица 7 — проверьте пробным листом');
  expect(await storedSettings(till)).toMatchObject({ transport: 'spooler', printerName: 'POS58' });
  // The table 7 shown for POS58 is only a suggestion and is not stored; just the number typed for
  // XP-58 is remembered, even though it is 0.
  expect((await storedSettings(till)).codepages).toEqual({ 'XP-58': 0 });
  await page.selectOption('#printerSelect', 'XP-58');
  expect(await till.value('escposCodepage')).toBe('0');

  await page.selectOption('#escposTransport', 'tcp');
  await page.fill('#escposPort', '');
  await page.fill('#escposHost', ' 10.0.0.7 ');
  // Escape is pressed while the host field still has the focus, and the typed value must be saved
  // all the same. The spaces around the host are trimmed, and the empty port becomes 9100.
  await page.keyboard.press('Escape');
  expect(await till.openWindows()).toEqual([]);
  expect(await storedSettings(till)).toMatchObject({
    enabled: true,
    transport: 'tcp',
    host: '10.0.0.7',
    port: 9100,
  });
});

test('a scan into a field of the printer window does not change the settings, but looks up goods', async () => {
  const till = await openTill({ ...textSettings, transport: 'tcp' });
  await till.run('openPrinterSettingsModal()');
  await till.spy('handleSearchKeydown');
  for (const [id, typed, code, pause] of [
    ['escposHost', '10.0.0.77', 'ART-000123', 5],
    ['escposCodepage', '46', '4870002001079', 150],
  ] as const) {
    await till.page.fill(`#${id}`, '');
    await till.type(typed);
    // The pause separates the typed value from the scan, so the page can keep the first and take
    // the second out of the field. The scans differ in `pause`, 5 and 150, and both must be
    // recognised.
    await till.pass(1000);
    await till.scan(code, pause);
  }
  expect(await storedSettings(till)).toMatchObject({ host: '10.0.0.77', codepage: 46 });
  expect((await till.spied()).map(([, code]) => code)).toEqual(['ART-000123', '4870002001079']);

  await till.page.fill('#escposHost', '');
  await till.type('192.168.0.9');
  // Enter after typing by hand must still save the value and not be taken for the end of a scan.
  await till.press('Enter');
  expect(await storedSettings(till)).toMatchObject({ host: '192.168.0.9' });
});

test('each diagnostic print reports what was sent, also on an older host', async () => {
  const till = await openTill(
    { ...textSettings, font: 1 },
    { 'escpos.probe': { success: true, missing: ['«', '»'] } },
  );
  const statusAfter = async (action: string) => till.run(action).then(() => till.text('escposStatusText'));
  await till.run('openPrinterSettingsModal()');
  const before = await storedSettings(till);
  // The test sheet has 32 characters per line although font 1 is set, and printing it must leave
  // the stored settings as they were.
  expect(await statusAfter('escposPrintRasterTest()')).toMatch(
    /^Чёткая печать: 384 точек в ряд, 32 знаков, \d+ КБ/,
  );
  expect(await storedSettings(till)).toEqual(before);
  expect(await statusAfter('escposPrintChineseProbe()')).toMatch(/ленту · отправлено \d+ байт \(spooler\)$/);
  expect(await statusAfter('escposPrintProbe()')).toMatch(/^Пробный лист отправлен · отправлено \d+ байт/);
  // The third raw request: the raster test and the Chinese probe came before it.
  const [, , probe] = await sentRequests(till, 'escpos.raw');
  expect(readEscpos(decodeBytes(probe!), 58).papers[0]!.text).toContain('RAW OK');
  expect(await statusAfter('escposPrintDump()')).toMatch(/^Дамп таблиц отправлен/);
  // Both ends of the range are printed, so 0 to 47 makes the 48 tables named in the toast further
  // down.
  expect(await sentRequests(till, 'escpos.codepageDump')).toMatchObject([
    { printerName: 'XP-58', from: 0, to: 47 },
  ]);
  await till.run('testPrintReceipt()');
  expect(await till.toasts()).toContain('Тестовый чек отправлен напрямую: табл. 17, шрифт B');
  const [testPrint] = await sentRequests(till, 'escpos.printDoc');
  expect(testPrint).toMatchObject({ printerName: 'XP-58', font: 1, codepage: 17 });
  expect(testPrint!.doc).toContainEqual({ t: 'row', l: 'БАРЛЫҒЫ/ИТОГО:', r: '3\u00a0258,80', bold: true });

  // A refusal without an error text must still give a readable message.
  await till.run("hostAnswers['escpos.codepageDump'] = { success: false }");
  expect(await statusAfter('escposPrintDump()')).toBe('Ошибка: неизвестная ошибка');
  expect(await till.toasts()).toContain('Дамп 48 таблиц — около 106 см ленты');
  await till.run('escposPrintLegacySample()');
  // Exactly one driver print in the whole test, the old-style sample, so the test receipt above
  // did not fall back to the driver.
  expect(await sentRequests(till, 'printReceipt')).toMatchObject([
    { html: expect.stringContaining('СТАРЫЙ РЕЖИМ (HTML)') },
  ]);
  // Without `raw` on the bridge the page behaves as on an older host: the probe goes through
  // `escpos.probe`, and the characters listed in its `missing` answer appear in the status.
  await till.run('delete DesktopBridge.escpos.raw');
  expect(await statusAfter('escposPrintProbe()')).toBe('Пробный лист отправлен · нет в таблице: « »');
});
