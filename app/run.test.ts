/** Tests the whole host as `runHost` builds it, with a fake main window and a real practice server. */
import { subscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { setImmediate as turn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { hasCables } from '../practice-shop/counter/cable.ts';
import { createCablePlug, createComPorts } from '../practice-shop/counter/com-ports.ts';
import { createShop, type Shop } from '../practice-shop/server.ts';
import { requests } from './bridge/contract.ts';
import { systemProtection } from './config/protection.ts';
import { createConfigStore } from './config/store.ts';
import { waitUntil } from './devices/test-devices.ts';
import type { ConfigStore } from './host.ts';
import { runHost } from './run.ts';
import { createTestShell } from './shell/test-shell.ts';
import { operations } from './store/operations/index.ts';
import { databaseFile } from './store/shop-file.ts';
import { closeStore, inTransaction, openStore, type Store } from './store/store.ts';
import { sale } from './store/test-records.ts';
import { testFolder } from './store/test-store.ts';
import { version } from './version.ts';

const DAY = 24 * 60 * 60 * 1000;

let shop: Shop;
let folder: string;
let file: string;
let config: ConfigStore;
let till: ReturnType<typeof createTestShell>;

/**
 * The number of HTTP requests of this process that are still open. `advanceTime` waits until it is
 * 0. Node reports the start and the end of each client request on these channels, and the
 * subscriptions last for all tests.
 */
let openRequests = 0;
subscribe('http.client.request.start', () => void openRequests++);
for (const endEvent of ['request.error', 'response.finish'])
  subscribe(`http.client.${endEvent}`, () => void openRequests--);

// The practice server and the config are made with the real clock. The fake one comes last, at
// noon UTC, which is 15:00 in Moscow; a test below relies on that.
beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  shop = await createShop();
  folder = testFolder();
  vi.stubEnv('TORVEL_DOWNLOADS', join(folder, 'downloads'));
  vi.stubEnv('TORVEL_UPDATE_BASES', '');
  const { shop_code, token } = shop.settings();
  file = databaseFile(folder, shop_code);
  config = createConfigStore({ userDataPath: folder, protection: await systemProtection(folder) });
  // Keeps the store's other settings and changes just what connects the till to the practice
  // server.
  config.save({
    ...config.load(),
    server_url: shop.url,
    shop_code,
    token,
    cash_register_id: 1,
    db_worker_enabled: false,
  });
  vi.useFakeTimers({ now: new Date('2026-12-21T12:00:00Z') });
});
// The till must quit while its clock and the server still work. A test that starts no till would
// make `quitTill` use the one of an earlier test.
afterEach(async () => {
  await quitTill();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  await shop.close();
});

/**
 * A test can call this again after `quitTill`. The new till has the same folder and config, as
 * after a real restart.
 */
async function startTill(): Promise<void> {
  till = createTestShell(folder);
  await runHost(till.shell, config, await systemProtection(folder));
}

/**
 * Moves the clock in small steps, and waits for open requests after each step so that they don't time out.
 */
async function advanceTime(ms: number): Promise<void> {
  // 600 ms pass as 250, 250 and 100. In one large step, a request's time limit could run out
  // before the real server has had a chance to answer.
  for (let passed = 0; passed < ms; passed += 250) {
    await vi.advanceTimersByTimeAsync(Math.min(250, ms - passed));
    // Waits at least one turn, so that a request which a timer has just caused can start and be
    // counted.
    do await turn();
    while (openRequests > 0);
  }
}

/**
 * Closing takes some time, so this waits until the shell has recorded an exit.
 */
async function quitTill(): Promise<void> {
  till.shell.quit();
  await waitUntil(() => expect(till.desktopState.exits).not.toEqual([]));
}

/** Fills the database, as if the till had run before. */
function prepareDatabase(fill: (db: Store) => void): void {
  const db = openStore(file);
  fill(db);
  closeStore(db);
}

test('every request that a page can send has a handler', async () => {
  await startTill();
  const script = till.desktopState.options!.bridgeScript;
  // The script lists each handled request as `["name",`. Names without a handler remain in the
  // array, so a failure shows them.
  expect(Object.keys(requests).filter((name) => !script.includes(`["${name}",`))).toEqual([]);
});

test('after a start the till uses the saved time zone, and deletes old sales and old installers', async () => {
  prepareDatabase((db) => {
    operations.saveTimezone(db, 'Europe/Moscow');
    for (const [id, days] of [
      ['OLD', 8],
      ['OLD-UNSENT', 8],
      ['NEW', 6],
    ] as const) {
      // The sale takes its time from the clock, which therefore goes back for the moment of
      // saving. The sale `OLD` gets 13 December, and `NEW` gets 15 December.
      vi.setSystemTime(Date.now() - days * DAY);
      operations.saveSaleWithStock(db, sale({ operation_id: id }));
      vi.setSystemTime(Date.now() + days * DAY);
    }
    // Now `OLD` is the only sale that is both old and sent. The other two each lack one of these,
    // and must stay.
    inTransaction(db, () => db.sql.exec(`UPDATE sales SET synced = 1 WHERE operation_id <> 'OLD-UNSENT'`));
  });
  const downloads = join(folder, 'downloads');
  mkdirSync(downloads);
  // The first name is the installer of the running version, which is no longer needed. The second
  // shows that other programs in the folder are kept.
  for (const name of [`Torvel-Cashier-${version}.exe`, 'photo.exe']) writeFileSync(join(downloads, name), '');
  await startTill();

  const { sales } = await till.ask('get-offline-sales-history');
  expect(sales.map((kept: { operation_id: string }) => kept.operation_id).sort()).toEqual([
    'NEW',
    'OLD-UNSENT',
  ]);
  await till.ask('test-print', {});
  // Noon UTC appears as 15:00 only if the saved time zone is used.
  expect(till.desktopState.printed[0]).toContain('21.12.2026, 15:00:');
  // The installer is still there right after the start, because the clean-up comes later.
  expect(readdirSync(downloads)).toHaveLength(2);
  await advanceTime(15_000);
  await waitUntil(() => expect(readdirSync(downloads)).toEqual(['photo.exe']));
});

test('the till uploads an unsent sale by itself, and notices that the server can not be reached', async () => {
  prepareDatabase((db) => void operations.saveSaleWithStock(db, sale()));
  await startTill();
  const receivedSales = () => shop.db.prepare('SELECT operation_id FROM sales').all();
  // The upload is due 45 seconds after the start: nothing may arrive at 44, and the sale must
  // arrive after one more second.
  await advanceTime(44_000);
  expect(receivedSales()).toEqual([]);
  await advanceTime(1000);
  await waitUntil(() => expect(receivedSales()).toEqual([{ operation_id: 'OP-1' }]));

  await shop.unplug();
  await advanceTime(40_000);
  // The array must match in length too, so a second message about the same state would fail the
  // test.
  expect(till.pushed('online-status-changed')).toMatchObject([{ online: false }]);
  await shop.plugIn();
});

test('a till that starts without the server is offline from the start', async () => {
  await shop.unplug();
  await startTill();
  expect(await till.ask('get-online-status')).toEqual({ online: false });
  await shop.plugIn();
});

test('a repaired database is reported once, as soon as a page can send the report', async () => {
  // These bytes are no valid SQLite database, so the till has to repair the file when it starts.
  writeFileSync(file, Buffer.alloc(20_000, 'x'));
  await startTill();
  const recoveryReports = () =>
    till.pushed('pos-debug-event').filter((event) => event.event_type === 'pos.db.corrupt_recovered');
  await advanceTime(30_000);
  // The page shown so far can't send the report, so it has to wait and must not get lost.
  expect(recoveryReports()).toEqual([]);
  till.desktopState.url = `${shop.url}/pos`;
  await advanceTime(20_000);
  await waitUntil(() => expect(recoveryReports()).toHaveLength(1));
  expect(recoveryReports()[0].details).toMatchObject({ file: expect.stringContaining('till') });
  // More time passes to show that the report isn't repeated.
  await advanceTime(30_000);
  expect(recoveryReports()).toHaveLength(1);
});

test('when the main window closes, the program closes the database, stops the print helper and ends', async () => {
  // This print server accepts connections but never answers, so the print helper is still busy
  // when the window closes.
  const printServer = createServer().listen(0, '127.0.0.1');
  // Vitest runs this after `afterEach`, when the till has already quit.
  onTestFinished(() => void printServer.close());
  await once(printServer, 'listening');
  vi.stubEnv('TORVEL_CUPS', `127.0.0.1:${(printServer.address() as AddressInfo).port}`);
  await startTill();
  void till.ask('printer:census');
  const [helper] = await once(printServer, 'connection');
  // SQLite keeps this file beside an open database in WAL mode and deletes it when the last
  // connection closes. Its absence at the end shows that the database was closed properly.
  expect(existsSync(`${file}-wal`)).toBe(true);
  till.emitWindowEvent('closed');
  // Without `resume`, unread data could hold back the socket's `close` event. The event shows that
  // the helper has let go of its connection.
  await once(helper.resume(), 'close');
  await waitUntil(() => expect(till.desktopState.exits).not.toEqual([]));
  expect(existsSync(`${file}-wal`)).toBe(false);
});

test('a second start shows the main window; if the till is closing, it starts again', async () => {
  await startTill();
  await till.ask('minimize-window');
  till.startSecondCopy();
  expect(till.desktopState).toMatchObject({ isMinimized: false, focused: 1, relaunched: false });
  await till.ask('exit-app');
  // The till is already closing and has no window left to show, so it must start anew instead.
  till.startSecondCopy();
  expect(till.desktopState.relaunched).toBe(true);
});

test('a restart ends the program and starts it again', async () => {
  await startTill();
  await till.ask('restart-app');
  expect(till.desktopState.relaunched).toBe(true);
  // Starting again isn't enough: the old program must end as well.
  await waitUntil(() => expect(till.desktopState.exits).not.toEqual([]));
});

// Runs only where the practice cables are available.
test.runIf(hasCables)('a start opens the ports of the scanner and the customer’s display', async () => {
  const sockets = createComPorts();
  const cables = (['COM2', 'COM3'] as const).map((name) => createCablePlug(sockets, [name, 'COM4']));
  // This runs after `afterEach`, so the till has quit before its cables and ports disappear.
  onTestFinished(() => {
    for (const plug of cables) plug.plugInto('');
    sockets.close();
  });
  vi.stubEnv('TORVEL_PORTS', sockets.folder);
  const devices = { customer_display_enabled: true, customer_display_port: 'COM2' };
  config.save({ ...config.load(), ...devices, scanner_mode: 'serial', scanner_port: 'COM3' });
  await startTill();
  expect(await till.ask('customer-display:status')).toMatchObject({ is_open: true, port: 'COM2' });
  expect(await till.ask('scanner:status')).toMatchObject({ is_open: true, port: 'COM3' });
});

test('the main window remembers full screen, tells its page about each change, and can zoom', async () => {
  await startTill();
  // Null means that the window has no size of its own and opens in full screen.
  expect(till.desktopState.options?.windowSize).toBeNull();
  expect(till.pushed('fullscreen-changed')).toEqual([true]);
  till.emitWindowEvent('full-screen-key');
  expect(till.desktopState.isFullScreen).toBe(false);
  expect(till.pushed('fullscreen-changed').at(-1)).toBe(false);
  // A real restart shows that the choice was saved, not just kept in memory.
  await quitTill();
  await startTill();
  expect(till.desktopState.options?.windowSize).toEqual({ width: 1024, height: 768 });
  await till.ask('toggle-fullscreen');
  expect(config.load().fullscreen).toBe(true);
  // The window can also leave full screen without a request from the page. The config and the page
  // must follow this too.
  till.emitWindowEvent('leave-full-screen', true);
  expect(till.pushed('fullscreen-changed').at(-1)).toBe(false);
  expect(config.load().fullscreen).toBe(false);
  till.emitWindowEvent('enter-full-screen');
  expect(till.pushed('fullscreen-changed').at(-1)).toBe(true);

  await till.ask('set-zoom', 1.25);
  expect([till.desktopState.zoom, await till.ask('get-zoom')]).toEqual([1.25, 1.25]);
});

test('the main window takes the focus after each page and each print, unless the cashier has minimised it', async () => {
  await startTill();
  // The first action is empty because the start itself has just loaded a page.
  const focusLosingActions = {
    'the first page': () => {},
    'another page': () => till.emitWindowEvent('load-finished'),
    'a print': () => till.ask('print-receipt', { html: 'Чек' }),
  };
  for (const [name, moment] of Object.entries(focusLosingActions)) {
    // Each round starts without the focus and with the count at 0, so an earlier round can't make
    // it pass.
    Object.assign(till.desktopState, { focused: 0, pageHasFocus: false });
    await moment();
    await advanceTime(50);
    expect(till.desktopState.focused, name).toBeGreaterThan(0);
    // The till must also notice if the page loses the focus again some time later.
    till.desktopState.pageHasFocus = false;
    await advanceTime(6000);
    expect(till.desktopState.pageHasFocus, name).toBe(true);
  }
  const focusReports = till
    .pushed('pos-debug-event')
    .filter((event) => event.event_type === 'pos.window.refocus');
  // The page lost the focus six times, twice in each round, but only the first loss of a round is
  // reported.
  expect(focusReports.map((event) => event.details.trigger)).toEqual(['navigation', 'navigation', 'print']);

  // If a printer's driver has minimised the main window, the till restores it. If the cashier has minimised
  // it, it stays minimised.
  till.desktopState.isMinimized = true;
  // In the first round the window was minimised without a request, so the print restores it. The
  // request at the end of that round stands for the cashier, and the second print must leave the
  // window alone.
  for (const isMinimized of [false, true]) {
    await till.ask('print-receipt', { html: 'Чек' });
    await advanceTime(1000);
    expect(till.desktopState.isMinimized).toBe(isMinimized);
    await till.ask('minimize-window');
  }
});

test('support is told how long the main window had no focus, and why', async () => {
  await startTill();
  till.desktopState.url = `${shop.url}/pos`;
  const reportedEvents = () =>
    till.pushed('pos-debug-event').map((event) => [event.event_type, event.details]);
  // Returns only the events reported since the call. The window counts as restored before it gets
  // the focus back.
  async function loseFocusFor(ms: number) {
    const before = reportedEvents().length;
    till.emitWindowEvent('blur');
    await advanceTime(ms);
    till.desktopState.isMinimized = false;
    till.emitWindowEvent('focus');
    return reportedEvents().slice(before);
  }
  expect(await loseFocusFor(2000)).toEqual([['pos.window.focus_lost', { bucket: 'lt3s', page: 'online' }]]);
  await till.ask('minimize-window');
  // The 12 seconds fall into different groups, because the two events divide time differently:
  // `10to60s` for the minimised window and `gt10s` for the lost focus.
  expect(await loseFocusFor(12_000)).toEqual([
    ['pos.window.minimized', { via: 'focus', fullscreen: true, bucket: '10to60s' }],
    ['pos.window.focus_lost', { bucket: 'gt10s', page: 'online', cause: 'minimize' }],
  ]);
  // Without a repaint, the restored main window could stay white.
  expect(till.desktopState.repainted).toBe(1);
  // Either event can be the first sign that the window is back. No time passes here, hence
  // `lt10s`.
  for (const via of ['restore', 'enter-full-screen'] as const) {
    await till.ask('minimize-window');
    till.emitWindowEvent(via);
    expect(reportedEvents().at(-1)).toMatchObject(['pos.window.minimized', { via, bucket: 'lt10s' }]);
    till.desktopState.isMinimized = false;
  }
  // This promise keeps the print running while the focus is lost, so the print is given as the
  // cause. The 5 seconds belong to `3to10s`.
  const printer = Promise.withResolvers<void>();
  till.desktopState.printing = printer.promise;
  const print = till.ask('print-receipt', { html: 'Чек' });
  expect(await loseFocusFor(5000)).toEqual([
    ['pos.window.focus_lost', { bucket: '3to10s', page: 'online', cause: 'print' }],
  ]);
  printer.resolve();
  await print;
  // The result of the print also records that the focus was lost during it.
  expect(reportedEvents().at(-1)).toMatchObject(['pos.print.result', { success: true, focus_lost: true }]);
});
