/*
 * Runs a till against a mocked server and checks what sign-ins, session checks, sign-outs, pairing
 * and local shifts leave behind. Requests go in through till.ask, which reaches the till's
 * handlers, or straight to the methods of the session. The results are read from the answers, the
 * shared till.host.state, the config, the database and the recorded calls of till.server. A test
 * sets the server's answer before it acts, and that answer stays in force for later requests until
 * it is replaced. Where silent sign-ins follow one another, the clock is mocked too, so no test
 * waits for minutes.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Session } from '../host.ts';
import { updateSignedInCashier } from './signed-in-cashier.ts';
import { createTestTill, reply } from './test-till.ts';

/**
 * Both variables are filled again before each test. The test.each tables are built earlier than
 * that, so their rows hold functions that read the till when they are called.
 */
let till: Awaited<ReturnType<typeof createTestTill>>;
let session: Session;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  till = await createTestTill();
  session = till.host.session;
});
// The mocks go first, so that a frozen performance.now is real again before the till closes and
// the next one is created.
afterEach(async () => {
  vi.restoreAllMocks();
  await till.close();
});

/**
 * Names store 5, while the till is paired with store 2. A 5 in the state or in a header can
 * therefore only come from a sign-in.
 */
const answerSignedIn = (session_id: string) => reply(200, { success: true, session_id, store_id: 5 });
const selectCashier = (id: number, display_name: string) =>
  till.host.config.setSelectedCashier({ id, display_name });

test('a sign-in starts a session and saves it encrypted, and a sign-out ends it', async () => {
  selectCashier(7, 'Айгерим');
  till.server.mockReturnValue(answerSignedIn('session-of-aigerim'));
  expect(await till.ask('login', 7, '1234')).toMatchObject({
    success: true,
    session_id: 'session-of-aigerim',
  });

  const [url, options] = till.server.mock.lastCall!;
  expect(url).toBe('https://127.0.0.1:1/api/cashier-app/login');
  // Still store 2: the headers were sent before adoptSession took store 5 from the answer.
  expect(options?.headers).toMatchObject({ 'X-Shop-Code': 'myshop', 'X-Store-Id': '2' });
  // The exact match also proves that a sign-in by hand has no "silent" field: it is undefined
  // there, and JSON leaves it out.
  expect(JSON.parse(options!.body!)).toEqual({ cashier_id: 7, pin: '1234', cash_register_id: 3 });

  expect(till.host.state).toMatchObject({
    sessionId: 'session-of-aigerim',
    currentCashierId: 7,
    currentStoreId: 5,
  });
  const row = { session_id: 'session-of-aigerim', cashier_id: 7, cashier_name: 'Айгерим' };
  expect(await till.host.database.getSession()).toMatchObject(row);
  // Reads the raw bytes of the files, because getSession returns the id already decrypted and
  // would not show how it lies on the disk.
  const files = readdirSync(till.userDataPath).map((name) => readFileSync(join(till.userDataPath, name)));
  // Without this check the next line would also pass for an empty folder.
  expect(files.length).toBeGreaterThan(1);
  expect(files.filter((bytes) => bytes.includes('session-of-aigerim'))).toEqual([]);
  const lastOnline = { cashier_id: 7, cashier_name: 'Айгерим' };
  expect(await till.ask('get-last-online-cashier')).toEqual(lastOnline);

  expect(await till.ask('logout')).toEqual({ success: true });
  expect(till.host.state).toMatchObject({ sessionId: null, currentCashierId: null });
  expect(await till.host.database.getSession()).toBeNull();
  // No request can help here: signOut has cleared the PIN that a silent sign-in would need.
  expect(await session.attemptSilentRelogin()).toBe(false);
  // The last online cashier is kept in the config, which a sign-out does not change.
  expect(await till.ask('get-last-online-cashier')).toEqual(lastOnline);
});

test('a refused PIN changes nothing, and a session that can not be saved is still used', async () => {
  // A 401 with an error text counts as an answer, so login returns it unchanged and reaches
  // neither admit nor adoptSession. That is why there is no session, no last online cashier and no
  // PIN afterwards.
  till.server.mockReturnValue(reply(401, { success: false, error: 'Неверный PIN' }));
  expect(await till.ask('login', 7, '0000')).toEqual({ success: false, error: 'Неверный PIN' });
  expect(till.host.state.sessionId).toBeNull();
  expect((await till.ask('get-last-online-cashier')).cashier_id).toBeNull();
  expect(await session.attemptSilentRelogin()).toBe(false);

  const failToSaveSession = async () => ({ success: false, error: 'диск полон' });
  // This database can do nothing but fail to save. adoptSession puts the session into the state
  // before it saves, and only logs the failure, so the login still succeeds with "s-2".
  till.host.database = { saveSession: failToSaveSession } as Partial<
    typeof till.host.database
  > as typeof till.host.database;
  till.server.mockReturnValue(answerSignedIn('s-2'));
  expect(await till.ask('login', 7, '1234')).toMatchObject({ success: true });
  expect(till.host.state.sessionId).toBe('s-2');
});

// The first column is the verdict that verifySession should reach. "invalid" needs valid: false, a
// JSON answer, a status below 500 and an error other than the server's general failure text. So a
// 500 with valid: false stays "unknown", and so does an empty object, which says neither true nor
// false.
test.each([
  ['valid', () => reply(200, { valid: true })],
  ['invalid', () => reply(401, { valid: false, error: 'Сессия истекла' })],
  ['unknown', () => reply(502, '<html>Bad gateway</html>')],
  ['unknown', () => reply(500, { valid: false })],
  ['unknown', () => reply(200, { valid: false, error: 'Ошибка сервера' })],
  ['unknown', () => reply(200, {})],
  ['unknown', () => Promise.reject(new Error('Request timeout'))],
])('only a clear answer of the server ends a session: %s', async (verdict, answer) => {
  till.server.mockImplementation(answer);
  updateSignedInCashier(till.host.state, { sessionId: 'a b&c' });
  expect(await session.checkSession()).toBe(verdict === 'invalid');
  expect(till.host.state.sessionId).toBe(verdict === 'invalid' ? null : 'a b&c');
  // The id contains a space and "&" to test the escaping. Put into the address as it is, it would
  // be cut at "&" and arrive as "a b".
  expect(new URL(till.server.mock.lastCall![0]).searchParams.get('session_id')).toBe('a b&c');

  // A saved session is used again only if the server confirms it.
  session.dropSession();
  // The state has no session now, so checkSession has to take the id from the database, as after a
  // restart.
  await till.host.database.saveSession({
    session_id: 'saved',
    cashier_id: 7,
    cashier_name: '',
    created_at: '',
  });
  expect(await session.checkSession()).toBe(verdict === 'invalid');
  // After "unknown" the saved row stays for a later check, but its id is not put into the state.
  expect(till.host.state.sessionId).toBe(verdict === 'valid' ? 'saved' : null);
  // The cashier is told only once that the session has ended.
  expect(await session.checkSession()).toBe(false);
});

test('a session that begins while the last one is checked stays, and stays saved', async () => {
  till.server.mockReturnValue(answerSignedIn('old'));
  await till.ask('login', 7, '1234');
  // Signs the cashier in again while the check of "old" is waiting for its answer. The nested
  // login comes through this same mock, so its address has to be answered first, or the mock would
  // call itself without end.
  till.server.mockImplementation(async (url) => {
    if (url.endsWith('/login')) return answerSignedIn('new');
    await till.ask('login', 7, '1234');
    return reply(401, { valid: false });
  });
  await session.checkSession();
  // The refusal is about "old". forgetEndedSession compares that id with the state and with the
  // saved row, finds "new" in both, and deletes neither.
  expect(till.host.state.sessionId).toBe('new');
  expect((await till.host.database.getSession())?.session_id).toBe('new');
});

// A row with true is one where requestSignIn throws, and login then adds is_unanswered. With an
// error text the limit is the status: 500 with a reason is still a refusal, 503 is not. The
// general failure text counts as no answer even with a status of 500.
test.each([
  [true, () => reply(502, '<html>Bad gateway</html>')],
  [true, () => reply(200, '<html>Wi-Fi</html>')],
  [true, () => reply(500, { success: false, error: 'Ошибка сервера' })],
  [true, () => reply(503, { success: false, error: 'upstream' })],
  [true, () => Promise.reject(new Error('Request timeout'))],
  [undefined, () => reply(500, { success: false, error: 'Неверный PIN' })],
  [undefined, () => reply(429, { success: false, error: 'Слишком много попыток' })],
  [undefined, () => reply(404, { success: false })],
])('whether the server has left a PIN unanswered: %s', async (isUnanswered, answer) => {
  till.server.mockImplementation(answer);
  expect((await till.ask('login', 7, '1234')).is_unanswered).toBe(isUnanswered);

  // The till forgets the PIN after the third refusal, but not because of a server in trouble.
  session.admit(7, '1234');
  const start = performance.now();
  // The clock stands at one, two and three minutes after the start, one silent attempt at each.
  for (const minutes of [1, 2, 3]) {
    vi.spyOn(performance, 'now').mockReturnValue(start + minutes * 60_000);
    expect(await session.attemptSilentRelogin()).toBe(false);
  }
  vi.spyOn(performance, 'now').mockReturnValue(start + 240_000);
  till.server.mockReturnValue(answerSignedIn('again'));
  // The fourth attempt meets a server that accepts the PIN. It succeeds where the earlier answers
  // were no refusals, and fails where three refusals have removed the PIN from memory.
  expect(await session.attemptSilentRelogin()).toBe(isUnanswered ?? false);
});

test('the silent sign-in uses the PIN from memory, and does not replace a sign-in by the cashier', async () => {
  session.admit(7, '1234');
  till.server.mockReturnValue(answerSignedIn('silent'));
  expect(await session.attemptSilentRelogin()).toBe(true);
  expect(JSON.parse(till.server.mock.lastCall![1]!.body!)).toEqual({
    cashier_id: 7,
    pin: '1234',
    cash_register_id: 3,
    silent: true,
  });
  expect(till.host.state).toMatchObject({ sessionId: 'silent', currentCashierId: 7 });

  // Takes away the session but not the PIN, so that a second silent sign-in can be tried.
  updateSignedInCashier(till.host.state, { sessionId: null });
  // The spy still passes calls to the real clock while its argument is worked out, so the frozen
  // time is one minute from now.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000);
  // Plays a cashier who signs in by hand while the silent request is under way. The late answer
  // must then not overwrite the session "own".
  till.server.mockImplementation(() => {
    updateSignedInCashier(till.host.state, { sessionId: 'own' });
    return answerSignedIn('late');
  });
  expect(await session.attemptSilentRelogin()).toBe(false);
  expect(till.host.state.sessionId).toBe('own');
});

test('the till returns to the online page only with a session of the selected cashier', async () => {
  const { state } = till.host;
  const noSession = { success: false, error: 'Нет сети или серверной сессии' };
  expect(await till.ask('auto-online-go')).toEqual(noSession);
  Object.assign(state, { sessionId: 's-1', currentCashierId: 5, forceOffline: true });
  expect(await till.ask('auto-online-go')).toEqual(noSession);
  state.forceOffline = false;

  selectCashier(6, 'Данияр');
  expect((await till.ask('auto-online-go')).error).toBe('Сессия принадлежит другому кассиру');
  // The session belonged to cashier 5 and the selected one is 6, so it was dropped from the state,
  // not just refused.
  expect(state.sessionId).toBeNull();
  expect(till.serverPosShown).toEqual([]);

  // The owner's id is text here and the selected id a number. isOfSelectedCashier compares both as
  // strings, so they match.
  Object.assign(state, { sessionId: 's-2', currentCashierId: '6' });
  expect(await till.ask('auto-online-go')).toEqual({ success: true });
  expect(till.serverPosShown).toEqual(['s-2']);
  const now = Date.now();
  // The connection counts as up since almost the start of the epoch, so a connection that is too
  // fresh can't explain the false below.
  const moment = { now, isOnline: true, hasSession: true, onOfflinePage: true, onlineSinceTs: 1 };
  expect(session.shouldOfferAutoSwitch(moment)).toBe(false);
});

test('an open local shift keeps its cashier until the server names another one', async () => {
  selectCashier(7, 'Айгерим');
  const opened = await till.ask('open-local-shift', {});
  expect(opened.shift).toMatchObject({
    owner_cashier_id: 7,
    owner_name: 'Айгерим',
    cash_register_id: 3,
    server_shift_id: null,
  });

  // Without a server_shift_id the handler returns the open shift as it was. With one, the owner
  // changes to 8, but the register stays 3 and the passed 99 is ignored.
  const other = { cashier_id: 8, cashier_name: 'Данияр', cash_register_id: 99 };
  expect(await till.ask('open-local-shift', other)).toEqual(opened);
  expect(await till.ask('open-local-shift', { ...other, server_shift_id: 41 })).toMatchObject({
    success: true,
    shift: { server_shift_id: 41, owner_cashier_id: 8, cash_register_id: 3 },
  });
  expect((await till.ask('get-local-shift')).shift).toMatchObject({ owner_name: 'Данияр' });

  expect(await till.ask('close-local-shift')).toEqual({ success: true });
  expect(await till.ask('get-local-shift')).toEqual({ success: true, shift: null });
});

/**
 * Relies on the server's answer that the test sets before it calls the steps of a row.
 */
const signInAtStore5 = () => till.ask('login', 7, '1234');

test.each<[string, string, () => unknown]>([
  ['2', 'the paired one at first', () => {}],
  ['5', 'the one that a sign-in names', signInAtStore5],
  [
    '5',
    'the one that a silent sign-in names',
    () => {
      session.admit(7, '1234');
      return session.attemptSilentRelogin();
    },
  ],
  [
    '5',
    'still that one after a sign-in that names none',
    async () => {
      await signInAtStore5();
      // This answer has no store_id, so adoptSession falls back to the store already in the state,
      // which is 5.
      till.server.mockReturnValue(reply(200, { success: true, session_id: 's-2' }));
      await till.ask('login', 7, '1234');
    },
  ],
  [
    '2',
    'the paired one again on the cashier page',
    () => signInAtStore5().then(() => till.ask('get-cashiers')),
  ],
  [
    '8',
    'the one to which the server has moved the till',
    async () => {
      await signInAtStore5();
      till.server.mockReturnValue(reply(200, { success: true, store_id: 8 }));
      await till.host.link.checkConnection();
    },
  ],
  [
    '9',
    'the one with which the till was paired anew',
    () =>
      signInAtStore5().then(() =>
        till.ask('save-connection', 'https://127.0.0.1:1', 'myshop', 'shop-token', 9),
      ),
  ],
])('requests name store %s, %s', async (store, _, before) => {
  till.server.mockReturnValue(answerSignedIn('s-1'));
  await before();
  // The reset also drops the recorded calls of the preparation, so that exactly the three requests
  // below are compared. The refusal names no store and leaves the expected one in place.
  till.server.mockReset().mockReturnValue(reply(401, { success: false }));

  await till.host.sync.syncCashiersFromServer();
  await till.ask('login', 7, '0000');
  // Without a session id checkSession would return before it asks the server, and the third
  // request would be missing.
  updateSignedInCashier(till.host.state, { sessionId: 's-1' });
  await session.checkSession();
  const named = { 'X-Shop-Code': 'myshop', 'X-Cashier-Token': 'shop-token', 'X-Store-Id': store };
  expect(till.server.mock.calls.map(([, options]) => options?.headers)).toMatchObject([named, named, named]);
});

test('the till can check a PIN that the server has accepted, also if the PIN is newer than its list', async () => {
  const { database, state } = till.host;
  const cashier = { id: 7, name: 'Айгерим', pin_hash: 'other$new' };
  const admin = { id: 9, name: 'Болат', role: 'admin', pin_hash: 'other$hash' };
  const list = { success: true, cashiers: [cashier], admin_authorizers: [admin] };
  till.server.mockImplementation((url) =>
    url.endsWith('/cashiers-offline') ? reply(200, list) : answerSignedIn('s-1'),
  );
  await database.syncCashiers([{ ...cashier, pin_hash: 'other$old' }]);
  await till.ask('login', 7, '1234');
  // login does not wait for keepAcceptedPin, so the test has to wait until this work is done.
  await vi.waitFor(() => expect(state.shopWork).toBe(0), 10_000);
  await till.ask('keep-admin-pin', 9, '9999');

  // Replaces the cashier's old hash with the new one from the server's list. The PIN accepted
  // before that must still be usable.
  await till.host.sync.syncCashiersFromServer();
  expect(await database.verifyCashierPin(7, '1234')).toMatchObject({ success: true });
  expect(await database.verifyCashierPin(7, '9999')).toMatchObject({ success: false });
  expect(await till.ask('verify-admin-pin-offline', '9999', 'refund', {})).toMatchObject({ admin_id: 9 });
});

test('a test of another server sends it nothing about the paired shop', async () => {
  till.server.mockReturnValue(reply(200, { success: true, store_id: 4 }));
  expect(await till.ask('test-connection', 'https://new.test/', 'other', 'typed')).toMatchObject({
    store_id: 4,
  });
  expect(till.server.mock.lastCall![0]).toBe('https://new.test/api/cashier-app/connect');
  // Searches addresses, headers and bodies of all the recorded calls at once.
  expect(JSON.stringify(till.server.mock.calls)).not.toMatch(/myshop|shop-token/);
});

test('pairing is a success only if the settings were saved', async () => {
  expect(await till.ask('save-connection', 'https://new.test//', 'other', 'token-2', 0)).toEqual({
    success: true,
  });
  // Both slashes at the end of the address are gone, and store 0 has become store 1.
  const saved = { server_url: 'https://new.test', shop_code: 'other', token: 'token-2', store_id: 1 };
  expect(till.host.config.load()).toMatchObject(saved);

  // Empty settings must not replace those of a paired till.
  const refused = await till.ask('save-connection', '', '', '');
  expect(refused).toEqual({ success: false, error: expect.any(String) });
  expect(till.host.config.load()).toMatchObject(saved);

  // The state names store 9 and the settings name store 1, so the header shows that the list of
  // registers is requested for the paired store.
  updateSignedInCashier(till.host.state, { currentStoreId: 9 });
  till.server.mockReturnValue(reply(200, { success: true, registers: [] }));
  await till.ask('get-cash-registers');
  expect(till.server.mock.lastCall![1]!.headers).toMatchObject({ 'X-Store-Id': '1' });
});
