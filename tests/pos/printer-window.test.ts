/*
 * Drives the till page through its printer settings window and checks what the page shows and what
 * it asks of a scripted host. Each test opens its own till, whose host answers calls by name from
 * shared data: one printer with seven waiting jobs and one without paper. Tests add or replace
 * single answers to get other outcomes. The waits made with till.pass are part of the behaviour
 * under test, because the page ignores quick second touches and lets a purge confirmation expire.
 */
import { expect, test } from 'vitest';
import type { Edition, Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

const printConfig = {
  printer_name: 'POS-80',
  paper_width: 80,
  auto_print: true,
  left_padding: 0,
  right_padding: 2,
  adopted_at: '2026-01-01',
};
/**
 * The second name differs from its display name and both contain a tag, so the tests see whether
 * the page shows such names as plain text and sends the host the name, not the label.
 */
const printers = [
  { name: 'POS-80', displayName: 'POS-80', isDefault: true },
  { name: '<b>58', displayName: '<b>Этикетки' },
];
const queue = { port: 'USB001', details: true, usb_present: true, status: [], jobs: 0 };
const censusData = {
  printers: [
    { ...queue, name: 'POS-80', jobs: 7, oldest_job_sec: 11_000 },
    { ...queue, name: '<b>58', status: ['paper_out'] },
  ],
};

/**
 * The test's own answers are spread last, so one key can be replaced while the other defaults
 * stay. The merged host then takes the place of options.host in the call.
 */
function openTill(edition: Edition = 'offline', options: TillOptions = {}): Promise<Till> {
  const host = {
    'print.getConfig': printConfig,
    'print.saveConfig': null,
    getPrinters: { success: true, printers },
    'printer.census': { success: true, data: censusData },
    ...options.host,
  };
  return tills.open(edition, { ...options, host });
}

const pressButton = (till: Till, name: string) => till.page.getByRole('button', { name }).click();

test('a test print uses the settings in the window, but a receipt uses them only after they are saved', async () => {
  const till = await openTill();
  await pressButton(till, 'ДОП. ФУНКЦИИ');
  await pressButton(till, 'Принтер, лента');
  // A quicker touch would be ignored as the second half of a double touch.
  await till.pass(1000);
  await till.page.selectOption('#printerSelect', { label: '<b>Этикетки' });
  expect(await till.text('printerHealthText')).toBe('Не напечатает: «<b>58»: нет бумаги');
  await till.page.getByRole('option', { name: '58 мм' }).click();
  // The list of paper widths has the focus. A browser would jump to "80 мм" when 8 is typed, but the scan
  // must not change the width.
  await till.scan('8087');
  await till.page.fill('#printerLeftPadding', '5');
  expect(await till.text('printerLeftPaddingValue')).toBe('5 мм');
  await pressButton(till, 'Тест печати');
  // Nothing is saved yet, so this receipt must still go to POS-80 at 80 mm, although the window
  // already shows the other printer.
  await till.run('autoPrintReceipt({})');
  await pressButton(till, 'Сохранить');
  await till.run('autoPrintReceipt({})');
  // CSS padding runs top, right, bottom, left: 2mm is right_padding from the saved configuration
  // and 5mm is the value typed above.
  const chosen = {
    printerName: '<b>58',
    paperWidth: 58,
    html: expect.stringContaining('padding: 0 2mm 0 5mm'),
  };
  // The calls come as lists of arguments, so flat() leaves one object for each print. The order is
  // test print, receipt before saving, receipt after saving.
  expect((await till.hostCalls('printReceipt')).flat()).toMatchObject([
    chosen,
    { printerName: 'POS-80', paperWidth: 80 },
    chosen,
  ]);
  expect(await till.isShown('printerSettingsModal')).toBe(false);
  expect(till.errors).toEqual([]);
});

test('on a large screen no entry is cut in the lists of the direct printing settings', async () => {
  const till = await openTill('offline', { size: { width: 1920, height: 1080 } });
  // Widths measured before the fonts are ready would belong to a fallback font. The last then()
  // drops the font set, so that the script has no result to hand back.
  await till.run('openPrinterSettingsModal().then(() => document.fonts.ready).then(() => {})');
  // clientWidth includes the padding, so both sides are subtracted: a list of 200 px with paddings
  // of 10 and 30 leaves 160 px for the text. The canvas must use the list's own font for the
  // comparison to hold.
  const cutEntries = await till.run(`[...escposBlock.querySelectorAll('select')].flatMap((list) => {
    const { fontSize, fontWeight, fontFamily, paddingLeft, paddingRight } = getComputedStyle(list);
    const pen = document.createElement('canvas').getContext('2d');
    pen.font = [fontWeight, fontSize, fontFamily].join(' ');
    const room = list.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight);
    return [...list.options].map(({ text }) => text).filter((text) => pen.measureText(text).width > room);
  })`);
  expect(cutEntries).toEqual([]);
});

test('the saved printer stays chosen while the list of printers is loading, and also if the list fails', async () => {
  const till = await openTill();
  // The list stays unanswered until the test calls answer(). Without void, the script's result
  // would be the promise of a window that is still loading.
  await till.run(
    'DesktopBridge.getPrinters = () => new Promise((answer) => (window.answer = answer)); void openPrinterSettingsModal()',
  );
  await till.pass(4000);
  expect(await till.text('printerSelect')).toContain('POS-80 (загружаю список…)');
  await pressButton(till, 'Сохранить');
  // Saving before the list has arrived must keep the configured name, not the loading label or an
  // empty choice.
  expect(await till.hostCalls('print.saveConfig')).toMatchObject([[{ printer_name: 'POS-80' }]]);
  await till.run('answer({ success: false, printers: [] })');
  expect([await till.value('printerSelect'), await till.text('printerInfoText')]).toEqual([
    'POS-80',
    'Принтеры не найдены',
  ]);
});

test('the print queue is emptied by a second press within five seconds, but not by a double touch or Enter', async () => {
  // 5 deleted and 2 failed add up to the 7 jobs that the census reports for POS-80.
  const till = await openTill('offline', {
    host: { 'printer.purge': { success: false, deleted: 5, failed: 2 } },
  });
  await till.run('openPrinterSettingsModal()');
  expect(await till.text('printerHealthText')).toMatch(/^Внимание: В очереди «POS-80» висит/);
  await pressButton(till, 'Очистить очередь');
  // The first press has only armed the button. Enter must not count as the confirmation, and the
  // six seconds that follow outlast the five-second limit, so the button has its first label again
  // for the double touch.
  await till.press('Enter');
  await till.pass(6000);
  await till.page.getByText('Очистить очередь').dblclick();
  expect(await till.hostCalls('printer.purge')).toEqual([]);
  // One second is long enough not to be a double touch and short enough to stay within the five
  // seconds since the button was armed.
  await till.pass(1000);
  await pressButton(till, 'Удалить 7 шт.? Нажмите ещё раз');
  expect(await till.hostCalls('printer.purge')).toEqual([[{ printerName: 'POS-80' }]]);
  expect(await till.toasts()).toContain(
    'Очередь очищена не полностью: удалено 5, не удалось 2. Задания другого пользователя Windows удаляет только администратор',
  );

  // From here the census fails, so the state shown earlier must give way to the error, and the
  // purge button must go with it.
  await till.run(`hostAnswers['printer.census'] = 'fails'`);
  await till.push('print-queue-problem', { kind: 'receipt', cause: 'paper_out', printer: 'POS-80' });
  expect(await till.toasts()).toContain('Чек не вышел: в принтере «POS-80» нет бумаги');
  expect(await till.text('printerHealthText')).toBe('Состояние принтера не получено: printer.census fails');
  expect(await till.isShown('printerPurgeBtn')).toBe(false);
});

test("the till reports its printers to the shop's support once, after the start", async () => {
  const till = await openTill('online');
  await till.run('initPrinterSettings()');
  // The spy has to be in place before time moves on, or the report would be missed.
  await till.spy('posDebugTrack');
  await till.pass(30_000);
  const reports = (await till.spied('posDebugTrack')).filter(([, event]) => event === 'pos.printers.census');
  expect(reports.map(([, , details]) => details)).toMatchObject([
    {
      register: 'Касса 1',
      register_id: 3,
      verdict: 'stuck_jobs',
      selected: 'POS-80',
      auto_print: 1,
      // This is a receipt printer on USB, so the till has switched to direct printing of pictures by then.
      direct: 2,
    },
  ]);
  // Exact equality also limits the number of calls: one plain census and one with ids, with no
  // repeats during the 30 seconds.
  expect(await till.hostCalls('printer.census')).toEqual([[{}], [{ ids: true }]]);
});

test("a browser can't choose a printer, and makes the test print through its own dialog", async () => {
  const till = await openTill('browser');
  await till.run('openPrinterSettingsModal()');
  expect(await till.page.isDisabled('#printerSelect')).toBe(true);
  expect([await till.isShown('printerHealth'), await till.isShown('printerPaddingBlock')]).toEqual([
    false,
    true,
  ]);
  // Waiting for the popup starts together with the press, because a popup that opened before the
  // wait began would be missed.
  const [sheet] = await Promise.all([till.page.waitForEvent('popup'), pressButton(till, 'Тест печати')]);
  await sheet.getByText('Принтер работает!').waitFor();
});
