/*
 * Runs the till page against a host with prepared answers and checks what the page sends to the
 * customer display. Most tests go through openDisplaySettings, which merges the answers of a test
 * into a working set, opens a new page and then the settings window. The helpers read the shared
 * variable till, so they refer to the page that was opened last, and its list of host calls starts
 * empty. Checks therefore compare complete lists of calls, in order, together with the status text
 * that the cashier sees.
 */
import { expect, test } from 'vitest';
import { line } from './goods.ts';
import type { Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();
/**
 * Opening the settings again within a test replaces this page, so calls made by the earlier page
 * no longer show up in displayCalls.
 */
let till: Till;

const portList = (...paths: string[]) => ({
  ok: true,
  ports: paths.map((path) => ({ path, manufacturer: '' })),
});
const savedConfig = { enabled: true, port: 'COM2' };

/**
 * The first argument is keyed by the method of the display, the second by the full name, such as
 * scanner.getConfig. The second is spread last and wins if both name the same call.
 */
async function openDisplaySettings(
  answers: Record<string, unknown> = {},
  otherAnswers: TillOptions['host'] = {},
): Promise<void> {
  // The saved port and the open port are both COM2, so a page that starts with these answers has
  // no reason to send the settings again.
  const defaultAnswers = {
    getConfig: savedConfig,
    status: { serial_driver_loaded: true, is_open: true, port: 'COM2' },
    listPorts: portList('COM10', 'COM2', 'COM3'),
    saveConfig: { ok: true },
    test: { ok: true },
    clear: null,
  };
  const displayAnswers = Object.entries({ ...defaultAnswers, ...answers }).map(([name, answer]) => [
    `customerDisplay.${name}`,
    answer,
  ]);
  till = await tills.open('online', { host: { ...Object.fromEntries(displayAnswers), ...otherAnswers } });
  await till.spy('posDebugTrack');
  await till.run('openCustomerDisplayModal()');
}

/**
 * The status changes after the host has answered, so the text is read repeatedly. A string needs
 * to match only a part of it.
 */
const expectStatus = (text: string | RegExp) =>
  expect.poll(() => till.text('cdSettingsStatus')).toMatch(text);
const displayCalls = async (method: string) =>
  (await till.hostCalls(`customerDisplay.${method}`)).map(([first]) => first);
const portChoices = () => till.page.locator('#cdSettingsPort option').allTextContents();

/**
 * Waiting for the question that names the port keeps the answer from landing on the question for
 * the previous port.
 */
async function answerSearch(port: string, button: string): Promise<void> {
  await till.page.getByText(`${port}: на табло горит`).waitFor();
  await till.page.locator('#cdProbeBox').getByRole('button', { name: button, exact: true }).click();
}

test('a browser has no customer display, and only real numbers are sent to a display', async () => {
  till = await tills.open('browser');
  await till.run('cdShowItemPrice(5); cdClear(); openExtraFunctionsModal()');
  expect(await till.isShown('customerDisplayBtn')).toBe(false);
  expect(till.errors).toEqual([]);

  // The one amount that gets through meets a failing host call, and even that must not raise an
  // error on the page.
  await openDisplaySettings({ showAmount: 'fails' });
  await till.run(`for (const amount of [NaN, Infinity, '5', 480]) cdShowItemPrice(amount)`);
  expect(await displayCalls('showAmount')).toEqual([480]);
  expect(till.errors).toEqual([]);
});

test('the display shows the new sum of a changed line, and the sum of a delivery while it is being paid', async () => {
  await openDisplaySettings();
  const apples = line(1, { unit: 'кг', price: 750 });
  // At 750 ₸ per kg, 0.4 kg cost 300 ₸. One step up is 0.5 kg and 375 ₸, one step down is 300 ₸
  // again, and a discount of 10 % leaves 270 ₸.
  await till.run(`cart = [${JSON.stringify(apples)}]; openQtyModalForItem(null, 0); setQtyValue('0.4');
    applyQuantity(); increaseQuantity(); decreaseQuantity();
    openItemDiscountModal(0); for (const key of '10') discountNumpadPress(key, 'item'); applyItemDiscount()`);
  // Counted before the delivery, because the display has to go from 270 to 820 and back to 270
  // without being cleared. Deleting the last line then adds exactly one clear.
  const clearCount = (await displayCalls('clear')).length;
  await till.run('openDeliveryPayment(7, 820)');
  await till.run('closeDeliveryPaymentModal()');
  expect(await displayCalls('showAmount')).toEqual([300, 375, 300, 270, 820, 270]);
  expect(await displayCalls('clear')).toHaveLength(clearCount);
  await till.run('deleteSelected()');
  expect(await displayCalls('clear')).toHaveLength(clearCount + 1);
});

test('the list shows the ports in numeric order, and the saved port even if it no longer exists', async () => {
  const usb = { path: 'COM10', vendorId: '1a86', manufacturer: '<b>Мост</b>' };
  // COM2 is saved but not reported, so the page adds it itself. Sorting by number puts it before
  // COM10, where sorting by text would not. The manufacturer's name contains tags and must appear
  // as plain text.
  await openDisplaySettings({ listPorts: { ports: [usb, { path: 'COM1', manufacturer: '' }] } });
  expect(await portChoices()).toEqual([
    'COM1 — встроенный',
    'COM2 (нет в системе)',
    'COM10 — USB (<b>Мост</b>)',
  ]);
  expect(await till.value('cdSettingsPort')).toBe('COM2');
  await openDisplaySettings({ listPorts: 'fails' });
  expect(await portChoices()).toEqual(['COM1', 'COM2', 'COM3', 'COM4']);
});

test('the list does not offer the port of the scanner', async () => {
  // The scanner's port is written in small letters here, so the comparison has to ignore case.
  await openDisplaySettings({}, { 'scanner.getConfig': { mode: 'serial', port: 'com3' } });
  expect(await portChoices()).toEqual(['COM2 — встроенный', 'COM10 — встроенный']);
});

test('if a test has left another port open, the page returns to the saved port when it starts', async () => {
  await openDisplaySettings();
  expect(await displayCalls('saveConfig')).toEqual([]);
  await openDisplaySettings({ status: { is_open: true, port: 'COM3' } });
  expect(await displayCalls('saveConfig')).toEqual([savedConfig]);
});

test('the window tells if the display was not cleared or the settings were not saved', async () => {
  await openDisplaySettings({
    clear: { ok: false, skipped: true },
    saveConfig: { ok: false, error: 'Диск полон' },
  });
  await till.page.click('#cdClearBtn');
  await expectStatus(/^Дисплей не очищен: порт не открыт/);
  await till.page.click('#cdSettingsEnabled');
  await expectStatus('Диск полон');
  expect(await till.isShown('cdSettingsStatus')).toBe(true);
});

test('a port that is chosen during a test is saved after the test', async () => {
  await openDisplaySettings();
  // The test of the display now lasts until endTest is called, which leaves time to choose another
  // port. The final 0 gives the script a plain result instead of the new function.
  await till.run(
    `DesktopBridge.customerDisplay.test = () => new Promise((end) => { window.endTest = end }); 0`,
  );
  await till.page.click('#cdTestBtn');
  await till.page.selectOption('#cdSettingsPort', 'COM3');
  expect(await displayCalls('saveConfig')).toEqual([]);
  await till.run('endTest({ ok: true })');
  await expectStatus('Сохранено — порт COM3');
});

test("the search skips the scanner's port, asks the cashier at each port, and saves the port of the display", async () => {
  await openDisplaySettings(
    { listPorts: portList('COM1', 'COM3', 'COM4', 'COM5') },
    { 'scanner.getConfig': { mode: 'serial', port: 'com3' } },
  );
  // The second click must not start another search: each port may be tested once. COM5 does not
  // appear in the calls either, because the search ends at COM4.
  await till.page.dblclick('#cdProbeBtn');
  await answerSearch('COM1', 'Нет');
  await answerSearch('COM4', 'Да, горит');
  await expectStatus('Дисплей найден на COM4 и сохранён');
  expect(await displayCalls('test')).toEqual([{ port: 'COM1' }, { port: 'COM4' }]);
  expect(await displayCalls('saveConfig')).toEqual([{ enabled: true, port: 'COM4' }]);
  const [, event, details] = (await till.spied()).at(-1)!;
  expect([event, details]).toMatchObject([
    'pos.cd.probe',
    {
      register: 'Касса 1',
      result: 'found',
      skipped_scanner_port: 'com3',
      steps: [{ answer: 'no' }, { answer: 'yes' }],
    },
  ]);
});

// The actions are functions because till has no value yet while this table is built. Each row
// gives the answers that differ, what the cashier does, and a part of the final status.
test.each<[string, Record<string, unknown>, () => Promise<unknown>, string]>([
  [
    'the display never lights up',
    {},
    () => answerSearch('COM1', 'Нет'),
    'Табло не ответило ни на одном порту',
  ],
  [
    'Escape',
    {},
    () =>
      till.page
        .getByText('на табло горит')
        .waitFor()
        .then(() => till.press('Escape')),
    'Поиск остановлен, настройки прежние',
  ],
  [
    'all ports are in use',
    { test: { ok: false, error: 'Подробно: Access denied' } },
    async () => {},
    'его держит другая программа',
  ],
  [
    'the settings can’t be saved',
    { saveConfig: 'fails' },
    () => answerSearch('COM1', 'Остановить поиск'),
    'Прежние настройки вернуть не удалось',
  ],
])(
  'a search that finds no display sends the old settings to the host again: %s',
  async (_, answers, act, text) => {
    await openDisplaySettings({ listPorts: portList('COM1'), ...answers });
    await till.page.click('#cdProbeBtn');
    await act();
    await expectStatus(text);
    // The search tried COM1, so the settings with COM2 must go back to the host once. In the row
    // where saving fails, the attempt still counts as a call.
    expect(await displayCalls('saveConfig')).toEqual([savedConfig]);
    expect(await till.page.isEnabled('#cdSettingsEnabled')).toBe(true);
  },
);
