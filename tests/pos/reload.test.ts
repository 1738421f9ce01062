/**
 * The online page shows when a newer version is available, reloads only if nothing gets lost, and follows its
 * server to a new address.
 */
import { afterEach, expect, test } from 'vitest';
import { product } from './goods.ts';
import type { Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();
let till: Till;
afterEach(() => expect(till.errors).toEqual([]));

const VERSIONS_PATH = '/api/pos/static-version';
const CHECK_INTERVAL_MS = 30_000;
/** Counts each attempt to leave the page and cancels it, so that the test can still check the page. */
const blockLeavingScript = `window.left = 0; navigation.addEventListener('navigate', (event) => { left++; event.preventDefault(); });`;

/**
 * Lays the test's options over the defaults. The merged `host` comes last, because `...options`
 * would otherwise put back the test's own `host` without the default `checkConnection`: `{ host: {
 * getConfig } }` must give a host with both answers. The spy is set after opening, so
 * `trackedEvents` sees events from that moment on.
 */
async function openTill(options: TillOptions = {}): Promise<void> {
  const host = { checkConnection: { online: true }, ...options.host };
  till = await tills.open('online', { before: blockLeavingScript, ...options, host });
  await till.spy('posDebugTrack');
}

/**
 * `left` is counted by `blockLeavingScript` and not set back, so once this returns true it stays
 * true for that page. The 400 ms give a departure that starts after a delay the time to be
 * counted.
 */
async function hasLeft(): Promise<boolean> {
  await till.pass(400);
  return (await till.run<number>('left')) > 0;
}

const trackedEvents = async (event: string) =>
  (await till.spied('posDebugTrack')).filter(([, name]) => name === event).map(([, , details]) => details);

test('a reload asks about an open receipt, and happens only if the whole receipt could be parked', async () => {
  await openTill();
  // This replacement parks one row per call and reports no failure. With two rows, the first
  // attempt leaves one behind, so the page must judge by the cart and stay; the second attempt
  // empties it. The closing 0 keeps the new function from becoming the result of the script.
  await till.run('cart = [{}, {}]; holdCurrentReceipt = async () => { cart.pop() }; 0');
  await till.press('F5');
  expect(await till.text('reloadConfirmText')).toBe('В корзине 2 поз. — она будет очищена.');
  await till.page.getByRole('button', { name: 'Отложить и обновить' }).click();
  expect(await hasLeft()).toBe(false);
  await till.press('F5');
  await till.page.getByRole('button', { name: 'Отложить и обновить' }).click();
  expect(await hasLeft()).toBe(true);
});

test('the reload also asks about goods that were scanned after F5', async () => {
  await openTill();
  await till.press('F5');
  // F5 met an empty cart, so there was nothing to ask about at that moment. This row appears
  // before the page has gone, and the question must come up during the 400 ms inside `hasLeft`.
  await till.run('cart = [{}]');
  expect([await hasLeft(), await till.openWindows()]).toEqual([false, ['reloadConfirmModal']]);
  await till.page.getByRole('button', { name: 'Обновить', exact: true }).click();
  expect(await hasLeft()).toBe(true);
});

test('the new page tells of goods that were scanned on the old one after its last check', async () => {
  till = await tills.open('online', { host: { checkConnection: { online: true } } });
  // The receipt already has a piece of the same product.
  const addPiece = `addToCart(${JSON.stringify(product(1))})`;
  // The listener adds a second piece of product 1 when the navigation has already begun, and the
  // microtask moves this past the end of the listener itself. A check made before the departure
  // can't have seen this piece, so it falls to the next page to tell of it.
  await till.run(
    `${addPiece}; navigation.addEventListener('navigate', () => queueMicrotask(() => ${addPiece}))`,
  );
  await till.press('F5');
  await till.page.getByRole('button', { name: 'Обновить', exact: true }).click();
  await till.pass(400);
  await till.page.waitForLoadState();
  await expect.poll(() => till.toasts()).toEqual([expect.stringContaining('может быть неполным')]);
  await till.page.reload();
  expect(await till.toasts()).toEqual([]);
});

test('without the server the page does not reload, and offline it hides the reload button', async () => {
  await openTill({ host: { checkConnection: { online: false } } });
  await till.run('cart = [{}]; hostAnswers.getOnlineStatus = { online: false }');
  await till.run('Promise.all([reloadPosInterface(), reloadPosInterface()])');
  expect([await hasLeft(), await till.openWindows(), await till.isShown('posReloadBtn')]).toEqual([
    false,
    [],
    false,
  ]);
  expect(await trackedEvents('pos.reload.cancelled_offline')).toEqual([{ cart_items: 1, is_desktop: true }]);
  await till.run('hostAnswers.getOnlineStatus = { online: true }');
  await till.pass(CHECK_INTERVAL_MS);
  expect(await till.isShown('posReloadBtn')).toBe(true);

  // In a browser the page learns from `/api/health` whether the server is there. Status 502 must
  // give a notice, and 200 must let the reload go ahead. The call is not awaited, so both outcomes
  // are polled.
  for (const status of [502, 200]) {
    till = await tills.open('browser', { before: blockLeavingScript, server: { '/api/health': { status } } });
    await till.run('void reloadPosInterface()');
    if (status === 200) await expect.poll(hasLeft).toBe(true);
    else await expect.poll(() => till.toasts()).toContainEqual(expect.stringContaining('Сервер недоступен'));
  }
});

const ENDLESS_PROMISE = 'new Promise(() => {})';
const leavingScripts = [
  'reloadPosInterface()',
  'doReloadConfirm()',
  'holdAndReload()',
  'exitPos()',
  'exitConfirmGo()',
  'exitConfirmHold()',
  'restartCashierApp()',
  'closeShiftReceiptModal()',
  'exitPosAfterShift()',
  'checkForAppUpdates().then(runInstaller)',
  'migrateServerDomain()',
];
/**
 * The capital letters and the explicit port 443, the default of https, don't change which server
 * is meant. The address must still be recognised as retired, and the migration event further down
 * names it in lower case without a port.
 */
const retiredConfig = {
  server_url: 'https://WWW.Torvel-Shop.example:443',
  shop_code: 'K',
  token: 'T',
  store_id: 7,
};

test("the page can't be left during a terminal operation, a refund, a sale or the return of a parked receipt", async () => {
  await openTill({
    host: { getConfig: retiredConfig, checkForAppUpdates: { hasUpdate: true, installerPath: 'T.exe' } },
  });
  // The desktop program can also leave through its host, which the `left` counter does not notice,
  // so these host calls are checked separately.
  const leavingMethods = ['restartApp', 'exitApp', 'navigateTo', 'runInstaller', 'saveConnection'];
  const runningWork = [
    ['terminalOperationAlive', '() => true', 'Идёт операция на терминале'],
    ['isProcessingRefund', 'true', 'Возврат оформляется'],
    ['saleUnderWay', `() => ${ENDLESS_PROMISE}`, 'Продажа оформляется'],
    ['restoreUnderWay', `() => ${ENDLESS_PROMISE}`, 'Чек восстанавливается'],
  ];
  for (const [name, value, why] of runningWork) {
    // Keeps the idle value in `window.idle`, so that the end of the round can put it back and the
    // next round has one kind of work running. Parking is replaced by a function that does
    // nothing, so that it can't be what stops a way out.
    await till.run(`window.idle = ${name}; ${name} = ${value}; holdCurrentReceipt = async () => {}; 0`);
    // `void` drops the promises, because next to an endless promise some of them may not settle,
    // and `run` would wait for them.
    await till.run(leavingScripts.map((way) => `void ${way}`).join(';'));
    expect(await hasLeft(), why).toBe(false);
    expect(
      await till.run(`calls.filter(([name]) => ${JSON.stringify(leavingMethods)}.includes(name))`),
      why,
    ).toEqual([]);
    expect(await till.toasts()).toContainEqual(expect.stringContaining(why!));
    await till.run(`${name} = idle; 0`);
  }
  expect(till.asked.filter(({ path }) => path.includes('logout'))).toEqual([]);
});

test('the reload button shows what is new on the server, and new feature switches work immediately', async () => {
  let body: object = { version: 'v1', settings_version: 's2', flags: { some: false } };
  await openTill({ data: { POS_SETTINGS_VERSION: 's1' }, server: { [VERSIONS_PATH]: () => ({ body }) } });
  const checkReloadMark = async () => {
    await till.run('checkPosStaticVersion()');
    return [await till.isShown('posReloadDot'), await till.run<string>('posReloadBtn.title.split(" —")[0]')];
  };
  expect(await checkReloadMark()).toEqual([true, 'Настройки магазина изменились']);
  expect(await till.run(`posFlag('some')`)).toBe(false);
  // Both versions are new now: v2 follows the v1 of the first answer, and s2 still differs from
  // the page's own s1. The title names one reason, and the interface goes before the settings.
  body = { version: 'v2', settings_version: 's2' };
  expect(await checkReloadMark()).toEqual([true, 'Доступно обновление интерфейса']);
  body = { settings_version: 's1' };
  expect(await checkReloadMark()).toEqual([false, 'Обновить интерфейс']);
  expect(await hasLeft()).toBe(false);
});

test('while the host reports the same version, the page asks the server only once in ten minutes', async () => {
  await openTill();
  // The page answers its own requests for the server's version, so that each answer arrives before the page's
  // clock moves on.
  await till.run(`window.asked = 0; const real = fetch;
    window.fetch = async (path, ...rest) => path !== '${VERSIONS_PATH}' ? real(path, ...rest)
      : (asked++, { ok: true, status: 200, text: async () => '{"sig":"a"}' }); 0`);
  // Counts the page's requests over `ticks` checks of 30 s. The host's report is pushed before the
  // clock moves, so the check finds a fresh one. Without `sig` the host stays silent: with 4 ticks
  // the checks then fall 60, 90, 120 and 150 s after the last report, and two of them are past its
  // 100 s.
  async function countRequestsAfter(ticks: number, sig?: string): Promise<number> {
    await till.run('asked = 0');
    for (let tick = 0; tick < ticks; tick++) {
      if (sig) await till.push('pos-ver', { sig });
      await till.page.clock.fastForward(CHECK_INTERVAL_MS);
    }
    return till.run('asked');
  }
  expect(await countRequestsAfter(1, 'a')).toBe(1);
  // These 19 checks end 570 s after the last request, short of the 600 s. The first of the next
  // two reaches 600 s and asks, and the second is spared again.
  expect(await countRequestsAfter(19, 'a')).toBe(0);
  expect(await countRequestsAfter(2, 'a')).toBe(1);
  // Now the host reports nothing. Its last report is valid for 100 seconds, then the page asks the server.
  expect(await countRequestsAfter(4)).toBe(2);
  // If the host reports another version, the page asks the server immediately. It asks again at each check,
  // until the server reports the same version as the host.
  expect(await countRequestsAfter(2, 'b')).toBe(3);
  await till.run(`posApplyFlags({ pos_ver_relay: false })`);
  expect(await countRequestsAfter(2, 'a')).toBe(2);
});

test('a till leaves a retired server address only if the new one answers and the settings are saved', async () => {
  await openTill({ host: { getConfig: retiredConfig, testConnection: { message: 'Заглушка' } } });
  await till.pass(CHECK_INTERVAL_MS);
  await till.run('hostAnswers.testConnection = { success: true }; hostAnswers.getConfig.store_id = null');
  await till.run('migrateServerDomain()');
  expect(await till.hostCalls('saveConnection')).toEqual([]);
  // The third attempt does call `saveConnection`, but `getConfig` goes on returning the old
  // address. The call alone is no proof, so the page must report `not_saved`.
  await till.run('hostAnswers.getConfig.store_id = 7; migrateServerDomain()');
  expect(await trackedEvents('pos.domain.migrate_failed')).toMatchObject(
    ['Заглушка', 'no_store_id', 'not_saved'].map((reason) => ({ reason })),
  );
  expect(await till.hostCalls('saveConnection')).toEqual([['https://torvel.example', 'K', 'T', 7]]);

  // From here on, saving changes what `getConfig` returns, so the new address is found there. Two
  // intervals pass with a single event, which shows that the migration is not repeated.
  await till.run(
    'DesktopBridge.saveConnection = async (url) => { hostAnswers.getConfig.server_url = url }; 0',
  );
  await till.pass(2 * CHECK_INTERVAL_MS);
  expect(await trackedEvents('pos.domain.migrated')).toEqual([
    { from: 'www.torvel-shop.example', to: 'https://torvel.example', store_id: 7 },
  ]);
  // The page came from the old address, which may never answer again. So the host opens the POS page anew.
  await till.run('void reloadPosInterface()');
  expect([await hasLeft(), await till.hostCalls('navigateTo')]).toEqual([false, [['pos']]]);

  await openTill({
    host: { getConfig: { ...retiredConfig, server_url: 'https://torvel-shop.example:8443' } },
  });
  await till.pass(CHECK_INTERVAL_MS);
  expect(await till.hostCalls('testConnection')).toEqual([]);
});
