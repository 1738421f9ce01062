/** The whole program as a start puts it together, on a desktop without a screen and with a real shop. */
import { subscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { setImmediate as turn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { hasCables } from '../practice-shop/counter/cable.ts';
import { createPlug, createSockets } from '../practice-shop/counter/sockets.ts';
import { createShop, type Shop } from '../practice-shop/server.ts';
import { requests } from './bridge/contract.ts';
import { systemProtection } from './config/protection.ts';
import { createConfigStore } from './config/store.ts';
import { soon } from './devices/test-devices.ts';
import type { ConfigStore } from './host.ts';
import { runHost } from './run.ts';
import { createTestShell } from './shell/test-shell.ts';
import { operations } from './store/operations/index.ts';
import { databaseFile } from './store/shop-file.ts';
import { change, closeStore, openStore, type Store } from './store/store.ts';
import { sale } from './store/test-records.ts';
import { testFolder } from './store/test-store.ts';
import { version } from './version.ts';

const DAY = 24 * 60 * 60 * 1000;

let shop: Shop;
let folder: string;
let file: string;
let config: ConfigStore;
let till: ReturnType<typeof createTestShell>;

let underWay = 0;
subscribe('http.client.request.start', () => void underWay++);
for (const over of ['request.error', 'response.finish'])
  subscribe(`http.client.${over}`, () => void underWay--);

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  shop = await createShop();
  folder = testFolder();
  vi.stubEnv('TORVEL_DOWNLOADS', join(folder, 'downloads'));
  vi.stubEnv('TORVEL_UPDATE_BASES', '');
  const { shop_code, token } = shop.settings();
  file = databaseFile(folder, shop_code);
  config = createConfigStore({ userDataPath: folder, protection: await systemProtection(folder) });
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
afterEach(async () => {
  await end();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  await shop.close();
});

async function start(): Promise<void> {
  till = createTestShell(folder);
  await runHost(till.shell, config, await systemProtection(folder));
}

/** Moves the program's time. Its requests don't run out of time by it: each gets its answer first. */
async function pass(ms: number): Promise<void> {
  for (let passed = 0; passed < ms; passed += 250) {
    await vi.advanceTimersByTimeAsync(Math.min(250, ms - passed));
    do await turn();
    while (underWay > 0);
  }
}

async function end(): Promise<void> {
  till.shell.quit();
  await soon(() => expect(till.seen.exits).not.toEqual([]));
}

/** What the last run has left in the database. */
function leftBehind(write: (db: Store) => void): void {
  const db = openStore(file);
  write(db);
  closeStore(db);
}

test('every request that a page can send has somebody who answers it', async () => {
  await start();
  const script = till.seen.options!.bridgeScript;
  expect(Object.keys(requests).filter((name) => !script.includes(`["${name}",`))).toEqual([]);
});

test('a start goes on in the shop’s time, without old sales and old installers', async () => {
  leftBehind((db) => {
    operations.saveTimezone(db, 'Europe/Moscow');
    for (const [id, days] of [
      ['OLD', 8],
      ['OLD-UNSENT', 8],
      ['NEW', 6],
    ] as const) {
      vi.setSystemTime(Date.now() - days * DAY);
      operations.saveSaleWithStock(db, sale({ operation_id: id }));
      vi.setSystemTime(Date.now() + days * DAY);
    }
    change(db, () => db.sql.exec(`UPDATE sales SET synced = 1 WHERE operation_id <> 'OLD-UNSENT'`));
  });
  const downloads = join(folder, 'downloads');
  mkdirSync(downloads);
  for (const name of [`Torvel-Cashier-${version}.exe`, 'photo.exe']) writeFileSync(join(downloads, name), '');
  await start();

  const { sales } = await till.ask('get-offline-sales-history');
  expect(sales.map((kept: { operation_id: string }) => kept.operation_id).sort()).toEqual([
    'NEW',
    'OLD-UNSENT',
  ]);
  await till.ask('test-print', {});
  expect(till.seen.printed[0]).toContain('21.12.2026, 15:00:');
  expect(readdirSync(downloads)).toHaveLength(2);
  await pass(15_000);
  await soon(() => expect(readdirSync(downloads)).toEqual(['photo.exe']));
});

test('a sale that waits goes up by itself, and a server that is away is noticed', async () => {
  leftBehind((db) => void operations.saveSaleWithStock(db, sale()));
  await start();
  const received = () => shop.db.prepare('SELECT operation_id FROM sales').all();
  await pass(44_000);
  expect(received()).toEqual([]);
  await pass(1000);
  await soon(() => expect(received()).toEqual([{ operation_id: 'OP-1' }]));

  await shop.unplug();
  await pass(40_000);
  expect(till.pushed('online-status-changed')).toMatchObject([{ online: false }]);
  await shop.plugIn();
});

test('without its server a till knows from the start that it is offline', async () => {
  await shop.unplug();
  await start();
  expect(await till.ask('get-online-status')).toEqual({ online: false });
  await shop.plugIn();
});

test('a repaired database is reported once, when a page is there that passes it on', async () => {
  writeFileSync(file, Buffer.alloc(20_000, 'x'));
  await start();
  const reports = () =>
    till.pushed('pos-debug-event').filter((event) => event.event_type === 'pos.db.corrupt_recovered');
  await pass(30_000);
  expect(reports()).toEqual([]);
  till.seen.url = `${shop.url}/pos`;
  await pass(20_000);
  await soon(() => expect(reports()).toHaveLength(1));
  expect(reports()[0].details).toMatchObject({ file: expect.stringContaining('till') });
  await pass(30_000);
  expect(reports()).toHaveLength(1);
});

test('the program ends when its window closes, with its database closed and its print helper stopped', async () => {
  const printServer = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void printServer.close());
  await once(printServer, 'listening');
  vi.stubEnv('TORVEL_CUPS', `127.0.0.1:${(printServer.address() as AddressInfo).port}`);
  await start();
  void till.ask('printer:census');
  const [helper] = await once(printServer, 'connection');
  expect(existsSync(`${file}-wal`)).toBe(true);
  till.tell('closed');
  await once(helper.resume(), 'close');
  await soon(() => expect(till.seen.exits).not.toEqual([]));
  expect(existsSync(`${file}-wal`)).toBe(false);
});

test('a second start brings the window back, and opens the till anew once this one is closing', async () => {
  await start();
  await till.ask('minimize-window');
  till.startSecondCopy();
  expect(till.seen).toMatchObject({ isMinimized: false, focused: 1, relaunched: false });
  await till.ask('exit-app');
  till.startSecondCopy();
  expect(till.seen.relaunched).toBe(true);
});

test('a restart ends the program, and has it started again', async () => {
  await start();
  await till.ask('restart-app');
  expect(till.seen.relaunched).toBe(true);
  await soon(() => expect(till.seen.exits).not.toEqual([]));
});

test.runIf(hasCables)('a start opens the ports of the scanner and the customer’s display', async () => {
  const sockets = createSockets();
  const plugs = (['COM2', 'COM3'] as const).map((name) => createPlug(sockets, [name, 'COM4']));
  onTestFinished(() => {
    for (const plug of plugs) plug.plugInto('');
    sockets.close();
  });
  vi.stubEnv('TORVEL_PORTS', sockets.folder);
  const devices = { customer_display_enabled: true, customer_display_port: 'COM2' };
  config.save({ ...config.load(), ...devices, scanner_mode: 'serial', scanner_port: 'COM3' });
  await start();
  expect(await till.ask('customer-display:status')).toMatchObject({ is_open: true, port: 'COM2' });
  expect(await till.ask('scanner:status')).toMatchObject({ is_open: true, port: 'COM3' });
});

test('the window remembers whether it fills the screen, tells its page so, and zooms', async () => {
  await start();
  expect(till.seen.options?.windowed).toBeNull();
  expect(till.pushed('fullscreen-changed')).toEqual([true]);
  till.tell('full-screen-key');
  expect(till.seen.isFullScreen).toBe(false);
  expect(till.pushed('fullscreen-changed').at(-1)).toBe(false);
  await end();
  await start();
  expect(till.seen.options?.windowed).toEqual({ width: 1024, height: 768 });
  await till.ask('toggle-fullscreen');
  expect(config.load().fullscreen).toBe(true);
  till.tell('leave-full-screen', true);
  expect(till.pushed('fullscreen-changed').at(-1)).toBe(false);
  expect(config.load().fullscreen).toBe(false);
  till.tell('enter-full-screen');
  expect(till.pushed('fullscreen-changed').at(-1)).toBe(true);

  await till.ask('set-zoom', 1.25);
  expect([till.seen.zoom, await till.ask('get-zoom')]).toEqual([1.25, 1.25]);
});

test('the till takes the focus after each page and each print, unless the cashier has minimised it', async () => {
  await start();
  const moments = {
    'the first page': () => {},
    'another page': () => till.tell('load-finished'),
    'a print': () => till.ask('print-receipt', { html: 'Чек' }),
  };
  for (const [name, moment] of Object.entries(moments)) {
    Object.assign(till.seen, { focused: 0, pageHasFocus: false });
    await moment();
    await pass(50);
    expect(till.seen.focused, name).toBeGreaterThan(0);
    // The page inside may lose it again by itself.
    till.seen.pageHasFocus = false;
    await pass(6000);
    expect(till.seen.pageHasFocus, name).toBe(true);
  }
  const repairs = till.pushed('pos-debug-event').filter((event) => event.event_type === 'pos.window.refocus');
  expect(repairs.map((event) => event.details.trigger)).toEqual(['navigation', 'navigation', 'print']);

  // A driver's window may have put it down; or the cashier has.
  till.seen.isMinimized = true;
  for (const isMinimized of [false, true]) {
    await till.ask('print-receipt', { html: 'Чек' });
    await pass(1000);
    expect(till.seen.isMinimized).toBe(isMinimized);
    await till.ask('minimize-window');
  }
});

test('the support learns how long the till was without the focus, and why', async () => {
  await start();
  till.seen.url = `${shop.url}/pos`;
  const told = () => till.pushed('pos-debug-event').map((event) => [event.event_type, event.details]);
  async function away(ms: number) {
    const before = told().length;
    till.tell('blur');
    await pass(ms);
    till.seen.isMinimized = false;
    till.tell('focus');
    return told().slice(before);
  }
  expect(await away(2000)).toEqual([['pos.window.focus_lost', { bucket: 'lt3s', page: 'online' }]]);
  await till.ask('minimize-window');
  expect(await away(12_000)).toEqual([
    ['pos.window.minimized', { via: 'focus', fullscreen: true, bucket: '10to60s' }],
    ['pos.window.focus_lost', { bucket: 'gt10s', page: 'online', cause: 'minimize' }],
  ]);
  // It could stay white otherwise.
  expect(till.seen.repainted).toBe(1);
  for (const via of ['restore', 'enter-full-screen'] as const) {
    await till.ask('minimize-window');
    till.tell(via);
    expect(told().at(-1)).toMatchObject(['pos.window.minimized', { via, bucket: 'lt10s' }]);
    till.seen.isMinimized = false;
  }
  const printer = Promise.withResolvers<void>();
  till.seen.printing = printer.promise;
  const print = till.ask('print-receipt', { html: 'Чек' });
  expect(await away(5000)).toEqual([
    ['pos.window.focus_lost', { bucket: '3to10s', page: 'online', cause: 'print' }],
  ]);
  printer.resolve();
  await print;
  expect(told().at(-1)).toMatchObject(['pos.print.result', { success: true, focus_lost: true }]);
});
