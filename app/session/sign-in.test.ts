/*
 * These tests run the real session handlers and router against a practice server and check two
 * things: who may reach a selling page, and when a session on the server ends. Each test gets a
 * fresh shop, folder and till. The helpers read the shared variable `till` when they are called,
 * so after `restartTill` they act on the new till, which works on the same folder and shop. Pages
 * are not rendered: a test asks for a page and then looks at the address that the window was
 * given.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { createRouter } from '../shell/router.ts';
import type { Shell, ShellWindow, WindowEvents } from '../shell/shell.ts';
import { testFolder } from '../store/test-store.ts';
import { createTestHost } from '../test-host.ts';

const LOGIN = '/api/cashier-app/login';

let shop: Shop;
let till: ReturnType<typeof startTill>;
let folder: string;

/** The real session and router with the practice server. The main window only remembers its address. */
function startTill() {
  const { shop_code, token } = shop.settings();
  const settings = { server_url: shop.url, shop_code, token, cash_register_id: 1, db_worker_enabled: false };
  const { host, handlers } = createTestHost({ userDataPath: folder, settings });
  host.shell = { userDataPath: folder } as Shell;
  let address = '';
  const listeners: Record<string, (...args: never[]) => void> = {};
  const window = {
    load(target: { file?: string; url?: string }) {
      address = target.file ?? target.url!;
    },
    url: () => address,
    on(name: string, listener: () => void) {
      // One listener is kept for each event name, so a second one for the same event would replace
      // the first.
      listeners[name] = listener;
    },
  } as unknown as ShellWindow;
  createRouter(host, () => window).watch(window);

  return {
    host,
    handlers,
    emit: <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
      listeners[name]!(...(args as never[])),
    // Takes the name before a final ".html" or before the first "?" that follows a name. An
    // address that ends in "/pos_offline/pos_offline.html" gives "pos_offline", and one with
    // neither ending gives undefined.
    shown: () => /([\w-]+)(\.html$|\?)/.exec(address)?.[1],
    selectCashier(id: number) {
      handlers['set-selected-cashier']({ id });
      handlers['navigate-to']('pin');
    },
  };
}

beforeEach(async () => {
  // This keeps the test output quiet. The spy on `log` also serves the test that waits for a
  // message about a failed sign-out.
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  shop = await createShop();
  folder = testFolder();
  till = startTill();
});
afterEach(async () => {
  await till.host.database.close();
  await shop.close();
  vi.restoreAllMocks();
});

async function signIn(): Promise<void> {
  till.selectCashier(1);
  expect(await till.handlers.login(1, '1111')).toMatchObject({ success: true });
}

function openPos(): string | undefined {
  till.handlers['navigate-to']('pos');
  return till.shown();
}

/** Lets the page open an address by itself. Returns whether the till allows it. */
function navigateFromPage(url: string): boolean {
  const cancel = vi.fn();
  till.emit('navigate', { url, cancel });
  // The calls are counted as soon as `emit` returns, so the router has to refuse an address within
  // the event itself. A later `cancel` would be missed here.
  return cancel.mock.calls.length === 0;
}

async function restartTill(): Promise<void> {
  // The old database is closed first, because the new till works in the same folder.
  await till.host.database.close();
  till = startTill();
}

/**
 * The list has one entry for each session, so a comparison with one state also proves that no
 * second session was opened.
 */
const readSessionStates = () =>
  shop.db
    .prepare('SELECT ended_at FROM sessions')
    .all()
    .map((row) => (row.ended_at ? 'ended' : 'live'));
/**
 * The session may end on the server after the till has already gone on, so the states are polled
 * for up to ten seconds.
 */
const waitForSessionStates = (...states: string[]) =>
  vi.waitFor(() => expect(readSessionStates()).toEqual(states), { timeout: 10_000 });

test('a correct PIN opens the POS page, whether the server or the till has checked it', async () => {
  await signIn();
  expect(openPos()).toBe('auth-redirect');
  expect(navigateFromPage(`${shop.url}/pos`)).toBe(true);
  till.host.state.isOnline = false;
  expect(openPos()).toBe('pos_offline');
  till.host.state.isOnline = true;

  // The PIN check without the server needs the cashiers in the local database, so they are fetched
  // while the till is still online.
  await till.host.sync.syncCashiersFromServer();
  await restartTill();
  till.host.state.isOnline = false;
  till.selectCashier(1);
  // The wrong PIN comes first, to show that the check by itself gives no right to sell. Only the
  // right PIN after it opens the page.
  await till.handlers['verify-cashier-pin-offline'](1, '0000');
  expect(till.host.session.maySell()).toBe(false);
  await till.handlers['verify-cashier-pin-offline'](1, '1111');
  expect(openPos()).toBe('pos_offline');
});

/**
 * Returns a function instead of signing in at once, because the table below is built before
 * `beforeEach` has created a till.
 */
const afterSignIn = (then: () => unknown) => () => signIn().then(then);

test.each<[string, () => unknown]>([
  ['her card was only touched', () => till.selectCashier(1)],
  [
    'her PIN was wrong',
    () => {
      till.selectCashier(1);
      return till.handlers.login(1, '0000');
    },
  ],
  ['she has signed out', afterSignIn(() => till.handlers.logout())],
  ['her page has left for the sign-out', afterSignIn(() => navigateFromPage(`${shop.url}/logout`))],
  ['her page has left for the sign-in', afterSignIn(() => navigateFromPage(`${shop.url}/login`))],
  ['the settings were opened since', afterSignIn(() => till.handlers['navigate-to']('setup'))],
  ['the PIN was another cashier’s', afterSignIn(() => till.handlers['set-selected-cashier']({ id: 2 }))],
  [
    'only her session has outlived a restart',
    afterSignIn(async () => {
      await restartTill();
      await till.host.session.checkSession();
      // Without this check the row could pass for the wrong reason, namely that no session was
      // restored. It has to show that a restored session does not replace the PIN.
      expect(till.host.state.sessionId).not.toBeNull();
      till.handlers['set-selected-cashier']({ id: 1 });
    }),
  ],
])('a cashier gets no POS page when %s', async (_, before) => {
  await before();
  // The POS page is a different one with and without the server, so both ways have to be closed.
  for (const isOnline of [true, false]) {
    till.host.state.isOnline = isOnline;
    expect(openPos()).toBe('select_cashier');
  }
  // The router is not asked for a page here: the page itself tries to go to the server's POS or to
  // the local one, and both attempts must be cancelled.
  expect([
    navigateFromPage(`${shop.url}/pos`),
    navigateFromPage('file:///till/pos_offline/pos_offline.html'),
  ]).toEqual([false, false]);
  // A failed load of the server's POS must not become a way round the PIN by leading to the
  // offline page.
  till.emit('load-failed', { url: `${shop.url}/pos`, code: 'TimedOut', text: '' });
  expect(till.shown()).toBe('select_cashier');
});

test('a cashier whose PIN only the till has checked does not sell in the last cashier’s session', async () => {
  await signIn();
  await till.host.sync.syncCashiersFromServer();
  // The open shift belongs to the second cashier.
  await till.host.database.applyServerShift({ id: 3, cashier_id: 2 }, 1);
  till.selectCashier(2);
  await till.handlers['verify-cashier-pin-offline'](2, '2222');
  // The till is online and still holds a session from the first sign-in, so these two facts alone
  // would allow the server's page. The offline page shows that the session is not used for the
  // second cashier.
  expect(till.host.state).toMatchObject({ isOnline: true, sessionId: expect.any(String) });
  expect(openPos()).toBe('pos_offline');
});

test('a till without a register opens the settings instead of any other page', async () => {
  await signIn();
  // Only the register is taken away. The cashier stays signed in, so a missing sign-in can't be
  // what keeps the POS page closed.
  till.host.config.save({ ...till.host.config.load(), cash_register_id: null });
  for (const page of ['loading', 'pin', 'pos'] as const) {
    till.handlers['navigate-to'](page);
    expect(till.shown(), page).toBe('setup');
  }
});

/**
 * Looks up `till` at the call, so in the row with a restart the new till signs out and not the
 * closed one.
 */
const signOut = () => till.handlers.logout();
test.each<[string, () => unknown, () => unknown]>([
  ['at once', () => {}, signOut],
  ['also one that only the saved row knows', restartTill, signOut],
  ['also from the server’s own page', () => {}, () => navigateFromPage(`${shop.url}/logout`)],
])('signing out ends the session on the server: %s', async (_, between, leave) => {
  await signIn();
  await between();
  // Proves that the step in between, such as the restart, has not ended the session already.
  expect(readSessionStates()).toEqual(['live']);
  await leave();
  await waitForSessionStates('ended');
});

test('a sign-out without the server is sent when the server is back', async () => {
  await signIn();
  await shop.unplug();
  await till.handlers.logout();
  // The first attempt must have failed before the server comes back. Otherwise it could still get
  // through, and the test would show nothing about sending it again.
  await expect
    .poll(() => console.log)
    .toHaveBeenCalledWith('Сессия на сервере не завершена:', expect.any(String));
  await shop.plugIn();
  await till.host.session.checkSession();
  await waitForSessionStates('ended');
});

test('a sign-in whose answer comes after the cashier has gone back signs nobody in', async () => {
  till.selectCashier(1);
  shop.misbehave({ path: LOGIN, fault: 'slow', delay: 100 });
  // The login is not awaited, so the sign-out below runs while the slow answer is still on its
  // way.
  const login = till.handlers.login(1, '1111');
  await till.handlers.logout();
  expect(await login).toMatchObject({ success: false });
  expect(till.host.state.sessionId).toBeNull();
  expect(openPos()).toBe('select_cashier');
  // The server did open a session for the late login. The till doesn't use it, so it has to be
  // ended there as well.
  await waitForSessionStates('ended');
});
