/*
 * Checks what the till does around its scanner: the daily scan counts and their reports to
 * support, the return of the cursor to the search, the window that examines a scanner, and the
 * mode in which the host reads the serial port. Each test calls `openTill`, which puts a fresh
 * till into the shared variable `till`; the helpers and the table rows read that variable when
 * they run, so tests cannot overlap. The host's answers are prepared before the page opens, and
 * some tests change them later through `hostAnswers`. The search is spied on, so scans leave noted
 * calls and counts instead of cart lines.
 */
import { describe, expect, test } from 'vitest';
import type { Edition, Till } from './till.ts';
import { useTills } from './use-tills.ts';

const CODE = '4870004110250';

const tills = useTills();
let till: Till;

async function openTill(answers: Record<string, unknown> = {}, edition: Edition = 'online'): Promise<void> {
  // An answer given by a test replaces the default of the same name as a whole. A test that passes
  // its own `status`, for example, no longer has the count of 4 codes unless it repeats it.
  const defaultAnswers = {
    getConfig: { mode: 'trap', port: '', baud: 9600, bauds: [9600, 19200] },
    status: { serial_driver_loaded: true, stats: { codes: 4 } },
    listPorts: {
      ports: [{ path: 'COM3', friendlyName: 'Сканер (com3) ', vendorId: '1EAB', productId: '1A06' }],
    },
    saveConfig: { ok: true },
  };
  const scannerAnswers = Object.entries({ ...defaultAnswers, ...answers }).map(([name, answer]) => [
    `scanner.${name}`,
    answer,
  ]);
  const server = { '/api/shift/current': { body: { shift: { id: 1, opened_at: '2026-12-21T09:00:00' } } } };
  till = await tills.open(edition, { host: Object.fromEntries(scannerAnswers), server });
  await till.spy('posDebugTrack', 'handleSearchKeydown', 'handleSearch');
}

const scannerStats = () =>
  till.run<Record<string, unknown> | null>('JSON.parse(localStorage.torvel_scanner_stats ?? null)');
const trackedEvents = async (type: string) =>
  (await till.spied('posDebugTrack')).filter((call) => call[1] === type).map((call) => call[2]);
const focusedId = () => till.run('document.activeElement.id');
const pressButton = (name: string) =>
  till.page.locator('#scannerHwModal').getByText(name, { exact: true }).click();

describe('on the sale screen', () => {
  test('each scan is counted once, by its source, and the totals are reported to support', async () => {
    await openTill();
    // The stored entry belongs to another day. Its 900 scans must not get into the summary below,
    // whose total is 3.
    await till.run(
      `localStorage.torvel_scanner_stats = '{"date":"2026-12-20","keyboard":900}'; searchInput.focus()`,
    );
    await till.scan('AB-12');
    // The scan has 5 characters. Lengths 4 and 6 still match it while 3 and 7 do not, so a
    // difference of one is allowed; 0 matches as well, and so does not ask about the length.
    expect(await till.run('[3, 4, 6, 7, 0].map((length) => posInputWasScanSpeed(length))')).toEqual([
      false,
      true,
      true,
      false,
      true,
    ]);
    await till.pass(1600);
    expect(await till.run('posInputWasScanSpeed()')).toBe(false);
    // At 31 ms a character this is not counted, and neither is the lone Enter further down. The
    // total of 3 consists of 'AB-12' in the focused search, `CODE` without a focus, and the serial
    // code.
    await till.scan('hand', 31);
    await till.run('searchInput.blur(); localStorage.torvel_scanner_focus_keeper = "off"');
    await till.scan(CODE);
    await till.press('Enter');
    await till.push('scanner:code', { code: CODE });
    await till.pass(120_000);
    expect(await trackedEvents('pos.scan.summary')).toMatchObject([
      {
        register: 'Касса 1',
        total: 3,
        native: 1,
        trap: 1,
        serial: 1,
        avg_ms_per_char: 5,
        focus_keeper: false,
      },
    ]);
  });

  test('a scanner that works again only after a touch on the screen is reported at the third time', async () => {
    await openTill();
    for (let scan = 0; scan < 5; scan++) {
      await till.page.clock.fastForward(21_000);
      await till.page.dispatchEvent('#cartItems', 'pointerdown');
      await till.push('scanner:code', { code: CODE });
    }
    // Five rounds count as four recoveries, since the first has no scan before it. The report goes
    // out when the row reaches 3 and is not repeated at 4, which would add a second event to this
    // list.
    expect(await trackedEvents('pos.scan.recovered_by_tap')).toMatchObject([{ streak: 3, silence_sec: 21 }]);
    expect(await scannerStats()).toMatchObject({ tap: 4, tap_streak_max: 4 });
  });

  test.each<[string, Edition, string, string]>([
    ['comes back to the search', 'online', '', 'searchInput'],
    ['stays away in a browser', 'browser', '', ''],
    ['stays away if the cashier has switched this off', 'online', 'setScannerFocusKeeper(false)', ''],
    ['does not go behind an open window', 'online', 'openHotkeysHelp()', ''],
  ])('when no field has the focus, the cursor %s', async (_, edition, script, id) => {
    await openTill({}, edition);
    await till.pass(2000);
    // The wait before this line lets the page settle, and the 900 ms after it give the cursor time
    // to come back. A shorter wait would let the rows in which it stays away pass without proving
    // it.
    await till.run(`${script}; searchInput.blur()`);
    await till.pass(900);
    expect(await focusedId()).toBe(id);
  });
});

describe('the scanner check', () => {
  // The columns are the name, the scan itself, the texts the report must contain, and the number
  // of its warnings. The scans are functions because `till` is assigned only when the test runs.
  test.each<[string, () => Promise<unknown>, string[], number]>([
    ['a good scanner', () => till.scan(CODE, 25), ['25 мс/символ — это сканер', 'штрихкод (13 цифр)'], 0],
    [
      'a slow scanner without Enter',
      () => till.type('12345', 151),
      ['печатает человек', 'Суффикса Enter нет', 'символами 151 мс'],
      3,
    ],
    ['the Russian layout', () => till.scan('01фы<i>'), ['01фы<i>', 'русские буквы'], 1],
    [
      'a serial scanner',
      () => till.push('scanner:code', { code: CODE, port: 'COM3', baud: 9600 }),
      ['COM3 @ 9600', 'через COM-порт'],
      0,
    ],
  ])('reports %s, and puts nothing on the receipt', async (_, scan, texts, warnings) => {
    await openTill();
    await till.run('openScannerHwModal()');
    await pressButton('Начать проверку');
    await scan();
    await till.pass(500);
    for (const text of texts) expect(await till.text('shwReport')).toContain(text);
    expect(await till.page.locator('#shwReport [data-tone=warning]').count()).toBe(warnings);
    expect(await till.text('shwTestState')).toBe('Скан принят.');
    expect(await till.spied('handleSearchKeydown')).toEqual([]);
    // A scan made for the check must not count as a sale scan. Both absent statistics and
    // statistics without `last_at` end up as null here.
    expect((await scannerStats())?.last_at ?? null).toBeNull();
  });

  test('in a browser keeps the last five scans and copies them as a report', async () => {
    await openTill({}, 'browser');
    // The listener reads the focused field at the moment of copying, so the test sees the text
    // that is copied without access to the clipboard.
    await till.run(
      `document.addEventListener('copy', () => { window.copied = document.activeElement.value }); openScannerHwModal()`,
    );
    for (const code of '123456') await till.scan(code.repeat(6));
    await pressButton('Скопировать отчёт');
    await expect.poll(() => till.toasts()).toContain('Отчёт скопирован — можно отправить в поддержку');
    const copied = await till.run<string>('copied');
    expect(copied).toContain('Касса: браузер');
    // The codes run from 111111 to 666666. Five are kept with the newest first, so the report
    // starts with 666666, ends with 222222 and has lost 111111.
    expect(copied.match(/\| \d{6} \|/g)).toEqual([...'65432'].map((code) => `| ${code.repeat(6)} |`));
    await pressButton('Сложные случаи: сканы теряются');
    expect([await till.isShown('shwWebHint'), await till.isShown('shwModeBlock')]).toEqual([true, false]);
  });

  test('takes the only USB keyboard for the scanner', async () => {
    const devices = [{ name: 'PS/2' }, { name: 'HID', usb: true, vid: '1234', pid: '0001' }];
    await openTill({ listDevices: { ok: true, devices } });
    await till.run('showScannerDevices()');
    expect(await till.text('shwDevices')).toContain(
      'PS/2встроенная / PS-2HID — похоже, это сканерUSB · VID_1234 PID_0001',
    );
  });
});

describe('the direct mode, in which the host reads the serial port,', () => {
  // With a string, `toMatch` looks for a part of the text. The returned poll must be awaited, or a
  // status that never appears would go unnoticed.
  const expectStatus = (text: string | RegExp) =>
    expect.poll(() => till.text('shwSerialStatus')).toMatch(text);
  const savedChoices = async () => (await till.hostCalls('scanner.saveConfig')).map(([choice]) => choice);

  async function chooseDirectMode(answers?: Record<string, unknown>): Promise<void> {
    await openTill(answers);
    await till.run('openScannerHwModal()');
    await pressButton('Сложные случаи: сканы теряются');
    await pressButton('Прямой (COM-порт)');
  }

  test.each([
    [4, ['serial', 'trap']],
    [5, ['serial']],
  ])(
    'ends after a minute if the host still counts 4 scans: with %i scans the saved modes are %j',
    async (codes, modes) => {
      await chooseDirectMode();
      await expectStatus('✓ Порт COM3 открыт на 9600');
      // The host's name for the port is 'Сканер (com3) '. The port in brackets, in whatever case,
      // and the blank after it are cut off, because COM3 already stands in front.
      expect(await till.text('shwPort')).toBe('COM3 — Сканер · VID_1EAB PID_1A06');
      await till.press('Escape');
      // The host had counted 4 codes when the mode was chosen. A count of 4 a minute later means
      // that nothing was read, so 'trap' is saved with the same port and speed; 5 means one new
      // code, and the mode stays.
      await till.run(`hostAnswers['scanner.status'] = { stats: { codes: ${codes} } }`);
      await till.pass(61_000);
      expect(await savedChoices()).toEqual(modes.map((mode) => ({ mode, port: 'COM3', baud: 9600 })));
    },
  );

  test('stays on if the search for the scanner has just read a code, even without a scan for a minute', async () => {
    await chooseDirectMode({ find: { ok: true, port: 'COM3', baud: 9600, sample: CODE } });
    await pressButton('Найти сканер');
    await expectStatus('✓ Сканер найден на COM3 @ 9600');
    await till.press('Escape');
    await till.pass(61_000);
    // The first entry comes from choosing the mode, the second from the successful search. The
    // host's count stays at 4 here, so the sample read during the search is what prevents a third
    // entry with 'trap'.
    expect((await savedChoices()).map((choice) => (choice as { mode: string }).mode)).toEqual([
      'serial',
      'serial',
    ]);
  });

  test('tells after the start why its port is not open, but not if the port opens late', async () => {
    const getConfig = { mode: 'serial', port: 'COM3', baud: 9600 };
    const last_error = 'COM3 занят дисплеем покупателя. Выберите другой порт сканера. Подробно: Cannot lock';
    // The closed port must come last, because the status check after the loop uses the till of the
    // final round.
    for (const is_open of [true, false]) {
      await openTill({ getConfig, status: { serial_driver_loaded: true, is_open, last_error } });
      await till.pass(9000);
      expect(await till.toasts()).toEqual([]);
      await till.pass(6000);
      const notice =
        'Сканер не работает. COM3 занят дисплеем покупателя. Выберите другой порт сканера. ДОП. ФУНКЦИИ → Сканер';
      // An error text alone brings no notice: the port must still be closed after about 15
      // seconds. The notice leaves out the part from 'Подробно:' on, which the scanner window
      // shows in full.
      expect(await till.toasts()).toEqual(is_open ? [] : [notice]);
    }
    await till.run('openScannerHwModal()');
    await expectStatus(`⚠ ${last_error}`);
  });

  test('is not saved without a port', async () => {
    await chooseDirectMode({ listPorts: { ports: [] } });
    await expectStatus('Сначала выберите порт или нажмите «Найти сканер».');
    expect(await savedChoices()).toEqual([]);
  });

  test('is not reported as left if the settings could not be saved', async () => {
    await chooseDirectMode();
    // The answer is changed only now, so choosing the direct mode was still saved. The failed
    // return must leave the serial choice checked, as that is the mode still in force.
    await till.run(`hostAnswers['scanner.saveConfig'] = { ok: false, unsaved: true, error: 'Диск полон' }`);
    await pressButton('Вернуть обычный режим');
    await expectStatus('⚠ Диск полон');
    expect(await till.page.isChecked('#shwModeSerial')).toBe(true);
    expect(await till.toasts()).toEqual([]);
  });

  test('shows a warning if the tested port sends garbage, and ignores a second button meanwhile', async () => {
    await chooseDirectMode({
      probe: { ok: true, bytes: 23, text: 'x', printable: 70, readable: false, verdict: 'Мусор.' },
    });
    // Both start in the same script, so the second begins while the first still waits for the
    // host. The empty list below shows that the search never reached the host.
    await till.run('Promise.all([probeScannerPort(), findScannerPort()])');
    await expectStatus('⚠ Пришло 23 байт: «x». Мусор.');
    expect(await till.hostCalls('scanner.find')).toEqual([]);
  });
});
