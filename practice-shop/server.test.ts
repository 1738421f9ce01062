/*
 * Runs a real shop over HTTP and checks products, pairing, sign-in, faults, control requests and
 * the POS page. The tests share one shop and one till client, so sessions, debts, settings and
 * ordered faults carry over from one test to the next, and their order matters. Tests that alter
 * headers or cookies create a client of their own. Where an answer is not proof enough, they read
 * the shop's database or settings directly.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type Client, createClient } from './client.ts';
import { ean13 } from './goods/codes.ts';
import { createShop, type Shop } from './server.ts';

let shop: Shop;
let tillClient: Client;
beforeAll(async () => {
  // Without options the data are only in memory and the port is a free one, so each run starts
  // from the seeded rows.
  shop = await createShop();
  tillClient = createClient(shop);
});
afterAll(() => shop.close());

test('the shop sells about 300 products, each with a valid code', () => {
  const products = shop.db.prepare('SELECT name, barcode, price, is_universal FROM products').all();
  expect(products.length).toBeGreaterThan(280);
  for (const { name, barcode, price, is_universal } of products) {
    const code = String(barcode);
    // The check digit is computed from the end of the code, so a short code is filled with zeros
    // at the front.
    const paddedCode = code.padStart(13, '0');
    // Codes of 7 digits belong to weighed goods and have no check digit, so only their start is
    // compared. For the others the check digit is computed again from the first 12 digits.
    const valid = code.length === 7 ? code.startsWith('27') : ean13(paddedCode.slice(0, 12)) === paddedCode;
    // The universal product is seeded with price 0 and is exempt from the price check. The name is
    // the message, so a failure tells which product is wrong.
    expect(valid && (is_universal || Number(price) > 0), String(name)).toBeTruthy();
  }
});

describe('pairing', () => {
  test('a pairing code works once, and its answer has all that the till needs to connect', async () => {
    const code = shop.pairingCode(2);
    const { body: paired, headers } = await tillClient.post('/api/cashier-app/pair', {
      code,
      app_version: '3.1.4',
    });
    expect(headers.get('access-control-allow-origin')).toBe('*');
    expect(paired).toMatchObject({ success: true, store_id: 1, cash_register: { id: 2, name: 'Касса 2' } });
    expect(await tillClient.post('/api/cashier-app/pair', { code })).toMatchObject({ status: 404 });
    expect(shop.pairingCode(2)).not.toBe(code);

    const { shop_code, token } = paired;
    const connected = await tillClient.post('/api/cashier-app/connect', { shop_code, token });
    expect(connected.body).toMatchObject({ success: true, store_id: 1, pos_rounding_mode: 'none' });
    const refused = await tillClient.post('/api/cashier-app/connect', { shop_code, token: 'guess' });
    expect(refused).toMatchObject({ status: 401, body: { success: false } });
  });

  test('a request without the right shop headers is refused', async () => {
    const stranger = createClient(shop);
    // One header is spoiled at a time and then restored, so each refusal is caused by that header
    // alone.
    for (const header of ['x-shop-code', 'x-cashier-token', 'x-store-id']) {
      const kept = stranger.headers[header]!;
      stranger.headers[header] = '0';
      expect((await stranger.get('/api/cashier-app/cashiers-offline')).body.success, header).toBe(false);
      stranger.headers[header] = kept;
    }
  });
});

describe('signing in', () => {
  test('only the right PIN starts a session, and the session opens the POS page until it ends', async () => {
    // 1111 is the PIN of cashier 1. A PIN that is right for somebody else must not let cashier 2
    // in.
    const login = { cashier_id: 2, pin: '1111', cash_register_id: 1 };
    expect(await tillClient.post('/api/cashier-app/login', login)).toMatchObject({ status: 401 });
    const id = await tillClient.signIn(2);
    expect((await tillClient.get(`/api/cashier-app/verify-session?session_id=${id}`)).body.valid).toBe(true);
    const redirect = await tillClient.get(`/api/cashier-app/auth-redirect?session_id=${id}`);
    expect([redirect.headers.get('location'), redirect.headers.get('set-cookie')]).toEqual([
      '/pos',
      expect.stringContaining(id),
    ]);

    // The session id stays the same from here on; only its row in the database is marked as ended.
    shop.endSessions();
    const ended = await tillClient.get(`/api/cashier-app/verify-session?session_id=${id}`);
    expect(ended).toMatchObject({ status: 401, body: { valid: false } });
    const sentAway = await tillClient.get(`/api/cashier-app/auth-redirect?session_id=${id}`);
    expect(sentAway.headers.get('location')).toBe('/login');
  });

  test('a cashier without a PIN cannot sign in at a till', async () => {
    await expect(tillClient.signIn(8, '')).rejects.toThrow('Неверный PIN-код');
  });
});

test('a fault hits as many requests as ordered, and a repayment with a lost answer is still booked', async () => {
  // Each send repeats the same `local_id`, as a till does when it tries again, while `created_at`
  // is new each time.
  const payment = { local_id: 'D1', customer_id: 1, amount: 100, payment_method: 'cash', cashier_id: 1 };
  const path = '/api/cashier-app/sync-debt-payment';
  const sendRepayment = () => tillClient.post(path, { ...payment, created_at: new Date().toISOString() });
  const currentDebt = () =>
    shop.db.prepare('SELECT current_debt FROM customers WHERE id = 1').get()!.current_debt;

  shop.misbehave({ path, fault: 'refuse', status: 409, times: 1 });
  shop.misbehave({ path, fault: 'html-502', times: 1 });
  // The array is evaluated from left to right, so the requests meet the faults in the order they
  // were ordered, and the debt is read after both. It is still 4350, so neither attempt was
  // booked.
  expect([(await sendRepayment()).status, (await sendRepayment()).status, currentDebt()]).toEqual([
    409, 502, 4350,
  ]);

  for (const fault of ['lost-answer', 'cut-body'] as const) {
    shop.misbehave({ path, fault, times: 1 });
    await expect(sendRepayment(), fault).rejects.toThrow();
  }
  expect((await sendRepayment()).body.success).toBe(true);
  // Three sends with the same `local_id`, two of them without a usable answer, lower the debt only
  // once: 4350 - 100 = 4250.
  expect(currentDebt()).toBe(4250);

  // Without `times` this fault lasts until `behave`. No answer would ever come, so the request
  // needs its own time limit of 200 ms.
  shop.misbehave({ path: '/api/*', fault: 'silence' });
  await expect(fetch(shop.url + path, { signal: AbortSignal.timeout(200) })).rejects.toThrow();
  shop.behave();
  await shop.unplug();
  await expect(sendRepayment()).rejects.toThrow();
  // The shop listens on its former port again, so the client's address still works.
  await shop.plugIn();
  expect((await sendRepayment()).status).toBe(200);
});

test('control requests order faults and change settings, but only if they are sent as JSON', async () => {
  const sendControl = (action: string, sent: object, type = 'application/json') =>
    fetch(`${shop.url}/practice/${action}`, {
      method: 'POST',
      body: JSON.stringify(sent),
      headers: { 'content-type': type },
    });
  const fault = { path: '*', fault: 'refuse', times: 1 };
  // This must leave no fault behind. If the refused request had ordered one, both health requests
  // below would get 500, not just the first.
  expect((await sendControl('misbehave', fault, 'text/plain')).status).toBe(415);
  await sendControl('misbehave', fault);
  expect([
    (await tillClient.get('/api/health')).status,
    (await tillClient.get('/api/health')).status,
  ]).toEqual([500, 200]);
  // The new rounding mode stays in the shared shop. The pairing test expects 'none', so it has to
  // run before this one.
  await sendControl('settings', { pos_rounding_mode: '5up' });
  expect(shop.settings().pos_rounding_mode).toBe('5up');
  expect((await tillClient.get('/practice/records/registers')).body.rows).toHaveLength(3);
  expect((await tillClient.get('/practice/records/nothing')).status).toBe(404);
});

test('the POS page and its requests need a session, and files outside the static folder are not served', async () => {
  const browser = createClient(shop);
  expect((await browser.get('/pos')).headers.get('location')).toBe('/login');
  const login = { cashier_id: 1, pin: '1111', cash_register_id: 3 };
  expect((await browser.post('/pos/cashier-login', { ...login, pin: '0000' })).status).toBe(401);
  const cookie = (await browser.post('/pos/cashier-login', login)).headers.get('set-cookie')!;
  // Only the name and value are sent back; the attributes after the first semicolon are meant for
  // the browser.
  browser.headers.cookie = cookie.split(';')[0]!;
  expect((await browser.get('/api/pos/cashiers')).status).toBe(200);
  expect((await browser.post('/pos/cashier-logout')).body.redirect).toBe('/login');
  // Nothing here removes the cookie, so the refusal shows that logging out ended the session in
  // the shop itself.
  expect((await browser.get('/api/pos/cashiers')).status).toBe(401);
  // The slashes are encoded because URL parsing would otherwise resolve the ".." parts before the
  // path reached the file lookup.
  expect((await browser.get('/static/%2e%2e%2f%2e%2e%2f%2e%2e%2fpackage.json')).status).toBe(404);
  expect((await browser.get('/static/..%2fpos_online.html')).status).toBe(404);
});
