/*
 * Tests the scanner through the same requests that a page sends, and through the messages pushed
 * to the page. The first tests use made-up ports, so they run on any machine. The others need
 * practice cables, where a simulated scanner writes bytes that the till reads through its real
 * port code. Because bytes, retries and searches take their own time there, these tests wait for a
 * condition with `waitUntil` instead of for a fixed time.
 */
import { DatabaseSync } from 'node:sqlite';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { hasCables } from '../../../practice-shop/counter/cable.ts';
import { createDisplay } from '../../../practice-shop/counter/display/display.ts';
import { createScanner } from '../../../practice-shop/counter/scanner/scanner.ts';
import type { AppConfig } from '../../config/schema.ts';
import { type OpenPort, type Ports, systemPorts } from '../ports.ts';
import { SETTINGS_NOT_SAVED } from '../records.ts';
import { createTestDevices, portsWithoutDriver, waitUntil } from '../test-devices.ts';
import { SETTINGS_CHANGED } from './texts.ts';

/**
 * One shared object, because a test below recognises these settings by identity.
 */
const serialScanner = { scanner_mode: 'serial', scanner_port: 'COM3' };
const CODE = '4870004110250';

/**
 * A `load` that gives null lets the driver go on to `open`. With `portsWithoutDriver` alone, a
 * save ends earlier, with a `load_error`.
 */
const createPorts = (open: Ports['open']): Ports => ({ ...portsWithoutDriver, load: async () => null, open });

test('the till tries a missing port after 2, 5, 10 and every 30 seconds, until the serial scanner is off', async () => {
  vi.useFakeTimers();
  const start = Date.now();
  const openedAt: number[] = [];
  const open = async () => {
    openedAt.push((Date.now() - start) / 1000);
    // The wording matters: `describeOpenError` must recognise it as a missing port, or the answer
    // would be this raw message.
    throw new Error('Opening COM3: File not found');
  };
  const { ask } = createTestDevices({}, createPorts(open));
  const answer = await ask['scanner:save-config']({ mode: 'serial', port: 'COM3' });
  expect(answer.error).toMatch(/^COM3 в системе нет/);
  // The waits add up: 0, +2 = 2, +5 = 7, +10 = 17, +30 = 47, +30 = 77. The next attempt would come
  // at 107, after these 80 seconds.
  await vi.advanceTimersByTimeAsync(80_000);
  await ask['scanner:save-config']({ mode: 'trap' });
  // The attempt due at 107 seconds falls into this second period, so the list stays at six entries
  // only if switching off has cancelled the timer.
  await vi.advanceTimersByTimeAsync(80_000);
  expect(openedAt).toEqual([0, 2, 7, 17, 47, 77]);
});

test.each(['switched off', 'quit'])(
  'a port that opens too late, after "%s", is closed again',
  async (how) => {
    const late = Promise.withResolvers<OpenPort>();
    const open = vi.fn(() => late.promise);
    const { ask, devices } = createTestDevices(serialScanner, createPorts(open));
    // Not awaited, because it can't be relied on to end while `late` is pending.
    const starting = devices.open();
    await waitUntil(() => expect(open).toHaveBeenCalled());
    // The end must begin while the port is still opening. If `late` were resolved first, this
    // would only test the closing of an open port.
    const ending = how === 'quit' ? devices.close() : ask['scanner:save-config']({ mode: 'trap' });
    const close = vi.fn(async () => {});
    late.resolve({ write: async () => {}, close });
    await Promise.all([starting, ending]);
    expect(close).toHaveBeenCalledOnce();
    expect(await ask['scanner:status']()).toMatchObject({ is_open: false });
  },
);

test('a save of the settings reports a missing serial module, a port in use and a full disk', async () => {
  const { ask, config } = createTestDevices({ customer_display_enabled: true }, portsWithoutDriver);
  const save = ask['scanner:save-config'];
  // The mode and port are saved although the answer is not ok, since saving comes before opening.
  // The next save relies on that: it sends only a port, and a conflict is looked for only in
  // serial mode.
  expect(await save({ mode: 'serial', port: 'COM3' })).toMatchObject({
    ok: false,
    load_error: 'no such module',
  });
  // The display has no port in these settings, so COM2 is its default. The spaces are trimmed, and
  // the case of the letters makes no difference to the comparison.
  expect(await save({ port: ' com2 ' })).toMatchObject({
    unsaved: true,
    error: 'com2 занят дисплеем покупателя. Выберите другой порт сканера.',
  });
  // The port is stored as COM4. The speed can't be read as a number, so it becomes the default,
  // 9600.
  await save({ port: ' COM4 ', baud: 'fast' as never });
  // Simulates the full disk. The mode must really change in the next save, because a failed save
  // of unchanged settings is not reported.
  config.save = () => false;
  expect(await save({ mode: 'trap' })).toMatchObject({ ok: false, error: SETTINGS_NOT_SAVED });
  expect(await ask['scanner:get-config']()).toMatchObject({ mode: 'serial', port: 'COM4', baud: 9600 });
});

describe.runIf(hasCables)('on a cable', () => {
  async function startTillWithScanner(settings: Partial<AppConfig> = serialScanner) {
    const till = createTestDevices(settings);
    // The scanner is connected before the till opens its ports, so the first attempt already finds
    // COM3.
    const scanner = createScanner(till.sockets, new DatabaseSync(':memory:'));
    onTestFinished(scanner.close);
    await till.devices.open();
    return {
      ...till,
      scanner,
      codes: () => till.pushed('scanner:code').map(({ code }) => code),
      status: async () => till.ask['scanner:status'](),
      /** Scans repeatedly until the promise `answer` is settled, as a cashier does who waits for the till. */
      async scanUntil<Answer>(answer: Answer): Promise<Awaited<Answer>> {
        // One scan is not enough: it could come before the search or check has opened the port,
        // and would be lost to it.
        const scanTimer = setInterval(() => scanner.scan(CODE), 40);
        return Promise.resolve(answer).finally(() => clearInterval(scanTimer));
      },
    };
  }

  test.each([
    [serialScanner, /^com3 занят сканером/],
    [
      { escpos_settings: { data: { raster: true, transport: 'serial', path: 'COM3' } } },
      /^com3 занят принтером чеков/,
    ],
  ])(
    'the display does not get the port that %j uses, neither now nor after a restart',
    async (settings, error) => {
      // The settings use capital letters and the requests small ones, so a comparison by exact
      // text would miss the conflict.
      const { ask, config, status, devices } = await startTillWithScanner(settings);
      const before = config.load();
      for (const name of ['customer-display:save-config', 'customer-display:test'] as const)
        expect(await ask[name]({ enabled: true, port: 'com3' })).toMatchObject({
          ok: false,
          error: expect.stringMatching(error),
        });
      // A refused request must leave no trace in the settings, or the conflict would appear at the
      // next start.
      expect(config.load()).toEqual(before);
      await devices.close();
      await devices.open();
      // In the printer's case the scanner is not in serial mode, so its port stays closed after
      // the restart, too.
      expect((await status()).is_open).toBe(settings === serialScanner);
    },
  );

  test('if old settings give one port to scanner and display, the scanner reports it until the port is free', async () => {
    const { ask, status } = await startTillWithScanner({
      ...serialScanner,
      customer_display_enabled: true,
      customer_display_port: 'COM3',
    });
    // A save would refuse this pair, so the settings are given at the start. The error comes from
    // `portConflict`, as the driver itself is only switched off.
    expect(await status()).toMatchObject({
      is_open: false,
      last_error: expect.stringMatching(/^COM3 занят дисплеем/),
    });
    // Only the display is saved here. The scanner has to open its port without a save of its own.
    await ask['customer-display:save-config']({ port: 'COM2' });
    expect(await status()).toMatchObject({ is_open: true, last_error: null });
  });

  test('200 quick scans arrive complete, once and in order', async () => {
    const { scanner, codes, pushed, status } = await startTillWithScanner();
    // Every second code has a prefix, so it is no plain barcode and skips the product search.
    // Without the queue, such a code could overtake the barcode before it.
    const sent = Array.from({ length: 200 }, (_, at) => `${at % 2 ? 'LOYALTY-10' : ''}${4870000000000 + at}`);
    for (const code of sent) scanner.scan(code);
    await waitUntil(() => expect(codes()).toEqual(sent));
    expect(pushed('scanner:code')[0]).toMatchObject({
      source: 'serial',
      port: 'COM3',
      baud: 9600,
      reason: 'suffix',
      product: { name: sent[0] },
    });
    // 100 codes of 13 characters and 100 of 23 make 3600 bytes. The other 400 are two suffix bytes
    // per scan. The splitter ends the code at the first, and the second leaves an empty code,
    // which is dropped.
    expect((await status()).stats).toMatchObject({ codes: 200, bytes: 4000 });
  });

  test('a scan reaches the page even if the database is busy or broken', async () => {
    const { scanner, pushed, database } = await startTillWithScanner();
    const failWithDiskError = () => {
      throw new Error('disk I/O error');
    };
    // The first search never ends, so only the time limit lets the code through. The second throws
    // at once, before there is a promise, and `addProductToScan` has to catch that as well.
    for (const lookUp of [() => new Promise<never>(() => {}), failWithDiskError]) {
      database.getProductByBarcode = lookUp;
      const before = pushed('scanner:code').length;
      scanner.scan(CODE);
      await waitUntil(() => expect(pushed('scanner:code')).toHaveLength(before + 1));
      expect(pushed('scanner:code').at(-1)).not.toHaveProperty('product');
    }
  });

  test('the page is told that the cable was pulled out, and the scanner works again when it is plugged in', async () => {
    const { scanner, codes, pushed, status } = await startTillWithScanner();
    // An incomplete code without a suffix. If its bytes were kept until the scanner is back, the
    // next code would begin with 48700.
    scanner.send('48700');
    scanner.plugInto('');
    await waitUntil(() => expect(pushed('scanner:lost')).toEqual([{ port: 'COM3' }]));
    expect((await status()).last_error).toMatch(/^COM3 отключился/);
    scanner.plugInto('COM3');
    await waitUntil(async () => expect(await status()).toMatchObject({ is_open: true, last_error: null }));
    scanner.scan(CODE);
    // Looks only at the last code, because 48700 may have been sent as a code of its own after 80
    // ms of silence.
    await waitUntil(() => expect(codes().at(-1)).toBe(CODE));
  });

  test('the search finds the scanner on another port and at another speed, without the port of the display', async () => {
    const { scanner, ask, scanUntil, sockets, codes } = await startTillWithScanner({
      ...serialScanner,
      customer_display_enabled: true,
    });
    onTestFinished(createDisplay(sockets).close);
    // If scanner and display have swapped cables, only this message tells the cashier what to do.
    expect(await ask['scanner:find']({ waitMs: 30 })).toMatchObject({
      error: expect.stringMatching(/других устройств не проверялись: COM2\. Если кабели поменялись местами/),
    });
    scanner.plugInto('COM4');
    scanner.setSpeed(19200);
    const found = await scanUntil(ask['scanner:find']({}));
    // COM3 is missing in `tried` because nothing is plugged in there any more, and COM2 because it
    // belongs to the display. The saved speed is 9600, so the scanner is understood only at a
    // second speed.
    expect(found).toMatchObject({ ok: true, port: 'COM4', baud: 19200, retried_baud: true, tried: ['COM4'] });
    // Scans made for the search must not put goods on the receipt.
    expect(codes()).toEqual([]);
  });

  test('after a search without result the scanner’s port is open again', async () => {
    const { ask, status } = await startTillWithScanner();
    expect((await ask['scanner:find']({ waitMs: 30 })) as object).toMatchObject({
      ok: false,
      tried: ['COM3'],
    });
    expect(await ask['scanner:find']({ exclude: ['com3'] })).toMatchObject({ ok: false, ports_total: 1 });
    // Holds after both searches: the one that listened on COM3 and the one that had no port left
    // to try.
    expect(await status()).toMatchObject({ enabled: true, port: 'COM3', is_open: true });
  });

  test('new settings stop a running search and stay in use', async () => {
    const { ask, status } = await startTillWithScanner();
    const search = ask['scanner:find']({ waitMs: 60_000 });
    // A closed port shows that the search has taken over. A save before that would not interrupt
    // anything.
    await waitUntil(async () => expect((await status()).is_open).toBe(false));
    expect(await ask['scanner:save-config']({ mode: 'trap' })).toMatchObject({ ok: true });
    expect(await search).toEqual(SETTINGS_CHANGED);
    expect(await status()).toMatchObject({ enabled: false, is_open: false });
    // Opening works only if the stopped search has released COM3. The port is closed again so that
    // later tests can use it.
    await (await systemPorts.open('COM3', 9600)).close();
  });

  test('a check of the open port lets scans through, and finds unreadable bytes at a wrong speed', async () => {
    const { ask, scanUntil, codes, status } = await startTillWithScanner();
    expect(await scanUntil(ask['scanner:probe']({ ms: 1 }))).toMatchObject({ port: 'COM3', readable: true });
    expect(codes()).toContain(CODE);
    const wrong = await scanUntil(ask['scanner:probe']({ baud: 4800, ms: 1 }));
    expect(wrong).toMatchObject({ readable: false, verdict: expect.stringContaining('мусор') });
    // The check at 4800 was temporary: the port is open again at the saved speed.
    expect(await status()).toMatchObject({ baud: 9600, is_open: true });
  });

  test('the error tells that another program uses the port, and the till opens the port once it is free', async () => {
    const { ask, status } = await startTillWithScanner({});
    // Opened outside the till's scanner driver, so to the driver it looks like another program.
    const other = await systemPorts.open('COM3', 9600);
    const busy = { ok: false, error: expect.stringMatching(/^COM3 занят другой программой/) };
    expect(await ask['scanner:find']({})).toMatchObject(busy);
    expect(await ask['scanner:save-config']({ mode: 'serial', port: 'COM3' })).toMatchObject(busy);
    await other.close();
    // No further request is made. The failed save has stored the settings, and the repeated
    // attempts open the port.
    await waitUntil(async () => expect((await status()).is_open).toBe(true));
  });
});
