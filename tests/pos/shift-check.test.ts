/**
 * The till looks for its open shift. It opens a new one only if the server has clearly answered that there is
 * none.
 */
import { describe, expect, test } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import type { Misbehaviour } from '../../practice-shop/faults.ts';
import type { ShiftTill } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

const CURRENT_SHIFT_PATH = '/api/shift/current';
const OPEN_SHIFT_PATH = '/api/shift/open';
const line = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };
const isLocked = (till: ShiftTill) => till.run<boolean>('_shiftLockActive');

const unusableAnswers: Omit<Misbehaviour, 'path'>[] = [
  { fault: 'silence' },
  { fault: 'head-only' },
  { fault: 'html-502' },
  { fault: 'not-json' },
  { fault: 'login-redirect' },
  { fault: 'refuse', status: 500 },
  { fault: 'refuse', status: 401 },
  { fault: 'refuse', status: 200, body: { error: 'Сервер обновляется' } },
];

describe('without a usable answer about the shift', () => {
  test.each(unusableAnswers)('the program sells on a local shift: $fault $status', async (how) => {
    const till = await tills.open({
      desktop: true,
      before: (shop) => shop.misbehave({ path: CURRENT_SHIFT_PATH, ...how }),
    });
    await till.until('currentShift', 5000);
    expect(await till.run('currentShift')).toMatchObject({ is_offline: true, local_uid: 'U1' });
    expect(await isLocked(till)).toBe(false);
    expect(till.sent(OPEN_SHIFT_PATH, 'POST')).toBe(0);
    const isSignedOut = how.status === 401 || how.fault === 'login-redirect';
    const why = isSignedOut ? 'Сессия кассира истекла' : 'Нет связи с сервером';
    expect(await till.said()).toEqual([expect.stringContaining(why)]);

    // Only the server can close the shift, so the till refuses. It also asks whether the server is back.
    await till.run('showCloseShiftModal()');
    expect((await till.said()).at(-1)).toContain(isSignedOut ? 'перезайдите' : 'закрыть смену можно');
    till.shop.behave();
    await till.until('currentShift.id === 1', 30_000);
    expect(await till.run('_isLocalShiftMode()')).toBe(false);
    expect(till.shifts()).toHaveLength(1);
  });

  test.each([unusableAnswers[0]!, { fault: 'refuse', status: 401 }] as const)(
    'a browser locks the sale screen: $fault $status',
    async (how) => {
      const till = await tills.open({
        before: (shop) => shop.misbehave({ path: CURRENT_SHIFT_PATH, ...how }),
      });
      await till.until('_shiftLockActive', 5000);
      expect(till.sent(OPEN_SHIFT_PATH, 'POST')).toBe(0);
      const signedOut = how.status === 401;
      expect(await till.text('tillLock')).toContain(signedOut ? 'Войти заново' : 'Нет связи с сервером');
      till.shop.behave();
      await till.pass(40_000);
      if (signedOut) expect(await isLocked(till)).toBe(true);
      else await till.until('!_shiftLockActive && currentShift.id === 1', 10_000);
    },
  );
});

describe('a known shift', () => {
  test.each(['login-redirect', 'refuse'] as const)(
    'does not keep a browser from noticing that its session has ended, and the receipt survives the sign-in: %s',
    async (fault) => {
      const till = await tills.open({ before: (_, cashier) => cashier.post(OPEN_SHIFT_PATH) });
      await till.until('currentShift?.id');
      till.shop.misbehave({ path: '/api/*', fault, status: 401 });
      await till.run(`cart = [${JSON.stringify(line)}]; openPendingModal()`);
      // The receipt would be lost now, so the till is not locked yet.
      expect(await isLocked(till)).toBe(false);
      await till.run('closePendingModal(); openPaymentModal(); completeSale()');
      await till.until('_shiftLockActive');
      expect(await till.text('tillLock')).toContain('Войти заново');
      await till.until(`document.querySelector('.modal-overlay.show') === null`);
      till.shop.behave();
      await till.page.reload();
      await till.until('cart.length === 1 && !_shiftLockActive');
      // The server has clearly refused the sale, so the receipt may change immediately.
      if (fault === 'refuse') {
        await till.run(
          `cart.push(${JSON.stringify({ ...line, product_id: 2 })}); openPaymentModal(); completeSale()`,
        );
        await till.until('cart.length === 0');
      }
    },
  );

  test('stays open if the server fails, and the checks in the background become rarer', async () => {
    const till = await tills.open({
      desktop: true,
      before: (_, cashier) => cashier.post(OPEN_SHIFT_PATH),
    });
    await till.until('currentShift?.id === 1');
    till.shop.misbehave({ path: CURRENT_SHIFT_PATH, fault: 'html-502' });
    await till.run('checkCurrentShift({ quiet: true })');
    expect(await till.run('currentShift.id')).toBe(1);
    till.shop.requests.length = 0;
    for (const [wait, asked] of [
      [29, 0],
      [1, 1],
      [60, 2],
      [119, 2],
      [1, 3],
      [119, 3],
      [1, 4],
    ] as const) {
      await till.pass(wait * 1000);
      await expect.poll(() => till.sent(CURRENT_SHIFT_PATH)).toBe(asked);
      // The next check is scheduled only after this answer.
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    expect(await till.said()).toEqual([]);
  });

  test('is requested once for all callers that need a fresh answer at the same time', async () => {
    const till = await tills.open({ before: (_, cashier) => cashier.post(OPEN_SHIFT_PATH) });
    await till.until('currentShift?.id === 1');
    till.shop.requests.length = 0;
    till.shop.misbehave({ path: CURRENT_SHIFT_PATH, fault: 'slow', delay: 100 });
    await till.run('Promise.all([true, false, false, true].map((quiet) => checkCurrentShift({ quiet })))');
    // The background check that was already running sends one request. Both callers that need a fresh answer
    // share the second one.
    expect(till.sent(CURRENT_SHIFT_PATH)).toBe(2);
  });
});

describe('without a shift', () => {
  test('the till opens one by itself, and the host stores it', async () => {
    const till = await tills.open({ desktop: true });
    await till.until('currentShift?.id === 1');
    expect(await till.hostCalls('openLocalShift')).toEqual([
      [expect.objectContaining({ cashier_id: 1, cash_register_id: 1, server_shift_id: 1 })],
    ]);
    expect(await till.text('shiftInfo')).toMatch(/^Смена открыта \d\d:\d\d$/);
  });

  test('if the answer to the opening gets lost, the till uses the opened shift and opens no second one', async () => {
    const till = await tills.open({
      before: (shop) => shop.misbehave({ path: OPEN_SHIFT_PATH, fault: 'lost-answer', times: 1 }),
    });
    await till.until('currentShift?.id === 1', 500);
    expect(await till.said()).toEqual(['Смена уже открыта — продолжаем работу']);
    expect(till.shifts()).toHaveLength(1);
  });

  test.each([
    { fault: 'silence', requests: 3 },
    { fault: 'refuse', requests: 3 },
    { fault: 'refuse', status: 401, requests: 1 },
    { fault: 'login-redirect', requests: 1 },
  ] as const)(
    'if the opening gets no usable answer, the till sells on a local shift: $fault $status',
    async ({ requests, ...how }) => {
      const till = await tills.open({
        desktop: true,
        before: (shop) => shop.misbehave({ path: OPEN_SHIFT_PATH, ...how }),
      });
      await till.until('currentShift', 1000);
      expect(await till.run('currentShift.is_offline')).toBe(true);
      expect(till.sent(OPEN_SHIFT_PATH, 'POST')).toBe(requests);
    },
  );

  test('if the server refuses to open a shift, the till is locked until a later check finds a shift', async () => {
    const till = await tills.open({
      desktop: true,
      before: (shop) =>
        shop.misbehave({
          path: OPEN_SHIFT_PATH,
          fault: 'refuse',
          status: 403,
          body: { error: 'Касса <b>закрыта</b>' },
        }),
    });
    await till.until('_shiftLockActive');
    expect(await till.text('tillLock')).toContain('Касса <b>закрыта</b>');
    await till.pass(4000);
    expect(await till.hostCalls('navigateTo')).toEqual([]);
    expect(till.sent(OPEN_SHIFT_PATH, 'POST')).toBe(1);

    till.shop.behave();
    await till.run('checkCurrentShift()');
    expect(await isLocked(till)).toBe(false);
    expect(await till.isShown('cartItems')).toBe(true);
    expect(await till.text('cartItems')).toBe('Корзина пуста');
  });
});

describe('a shift on another register or of another cashier', () => {
  test.each([
    ['the cashier’s own shift on another register', 2, 1, 'на другой кассе'],
    ['another cashier’s shift on this register', 1, 2, 'На этой кассе уже открыта смена'],
  ])('%s sends the cashier back to the sign-in', async (_, register, cashier, text) => {
    const till = await tills.open({
      desktop: true,
      before: async (shop) => {
        const other = createClient(shop, register);
        await other.signIn(cashier);
        await other.post(OPEN_SHIFT_PATH);
      },
    });
    await till.until('_shiftLockActive');
    expect(await till.text('tillLock')).toContain(text);
    await till.pass(3000);
    expect(await till.hostCalls('navigateTo')).toEqual([['select_cashier']]);
  });

  test('does not lock the till while the receipt has goods', async () => {
    const till = await tills.open({ desktop: true, before: (_, cashier) => cashier.post(OPEN_SHIFT_PATH) });
    await till.until('currentShift?.id === 1');
    await till.run(`cart = [${JSON.stringify(line)}]`);
    till.shop.db.exec('UPDATE shifts SET register_id = 2');
    await till.run('checkCurrentShift({ quiet: true })');
    expect(await isLocked(till)).toBe(false);
    await till.run('cart = []');
    await till.until('_shiftLockActive', 30_000);
  });

  test('does not lock the till before the server has said whose shift it is', async () => {
    const till = await tills.open({ desktop: true, before: (_, cashier) => cashier.post(OPEN_SHIFT_PATH) });
    await till.until('currentShift?.id === 1');
    till.shop.misbehave({ path: CURRENT_SHIFT_PATH, fault: 'html-502' });
    await till.run(`reopenShiftChoice('open')`);
    expect(await isLocked(till)).toBe(false);
    expect(await till.run('currentShift.id')).toBe(1);
  });
});

describe('a cashier who has just closed a shift', () => {
  async function openAfterClosedShift(desktop: boolean): Promise<ShiftTill> {
    const till = await tills.open({
      desktop,
      before: async (_, cashier) => {
        await cashier.post(OPEN_SHIFT_PATH);
        await cashier.post('/api/shift/close', { expect_empty: true });
      },
    });
    await till.until('_shiftLockActive');
    return till;
  }

  test('is asked before a new shift begins', async () => {
    const till = await openAfterClosedShift(true);
    expect(await till.text('reopenShiftText')).toMatch(/^Вы сдали смену на этой кассе в .+ \(только что\)/);
    await till.page.keyboard.press('Escape');
    expect(await till.openWindows()).toEqual(['reopenShiftModal']);
    expect(till.sent(OPEN_SHIFT_PATH, 'POST')).toBe(0);
    await till.page.click('#reopenOpenBtn');
    await till.until('currentShift?.id === 2');
    expect(await isLocked(till)).toBe(false);
  });

  test.each([
    [true, 'К выбору кассира', '/api/session/logout'],
    [false, 'Выйти из кассы', '/pos/cashier-logout'],
  ])('can leave instead (in the program: %s)', async (desktop, label, request) => {
    const till = await openAfterClosedShift(desktop);
    expect(await till.text('reopenToCashiersBtn')).toBe(label);
    expect(await till.isShown('reopenExitBtn')).toBe(desktop);
    // The first try to leave the page fails.
    const isNextPage = ({ pathname }: URL) => /^\/log(in|out)$/.test(pathname);
    await till.page.route(isNextPage, (route) => route.fulfill({ status: 204 }), { times: 1 });
    for (const button of ['#reopenToCashiersBtn', '#reopenToCashiersBtn', '#reopenOpenBtn']) {
      await till.page.click(button);
      await till.pass(1000);
    }
    expect([till.sent(request, 'POST'), till.sent(OPEN_SHIFT_PATH, 'POST')]).toEqual([1, 0]);
    await till.pass(10_000);
    await till.page.click('#reopenToCashiersBtn');
    await till.page.waitForURL('**/login');
    expect(till.sent(request, 'POST')).toBe(2);
  });
});

test('a locked till sells nothing, whatever is pressed, scanned or redrawn', async () => {
  const till = await tills.open({ desktop: true, before: (_, cashier) => cashier.post(OPEN_SHIFT_PATH) });
  await till.until('currentShift?.id === 1');
  await till.run(`cart = [${JSON.stringify(line)}]; renderCart(); lockPOS('Смена не открыта')`);
  await till.run('renderCart()');
  expect(await till.isShown('cartItems')).toBe(false);
  // A touch does not reach the pay button.
  const { x, y } = (await till.page.locator('#payBtn').boundingBox())!;
  expect(await till.run(`document.elementFromPoint(${x + 9}, ${y + 9}).closest('#payBtn')`)).toBe(null);
  await till.page.keyboard.press('F12');
  expect(await till.openWindows()).toEqual([]);

  const { barcode } = till.shop.db.prepare('SELECT barcode FROM products WHERE id = 2').get()!;
  await till.page.keyboard.type(`${barcode}`);
  await till.page.keyboard.press('Enter');
  await till.run(`posDeliverScannedCode('${barcode}', 'serial')`);
  await till.pass(5000);
  expect(await till.run('cart.length')).toBe(1);

  await till.run('unlockPOS()');
  expect(await till.text('cartItems')).toContain('Чай');
  await till.page.keyboard.type(`${barcode}`);
  await till.page.keyboard.press('Enter');
  await till.until('cart.length === 2');
  await till.page.keyboard.press('F12');
  expect(await till.openWindows()).toEqual(['paymentModal']);
});

test('if the page has a window for it, the cashier can open a shift with a sum of cash', async () => {
  const till = await tills.open({
    before: (shop) => shop.misbehave({ path: OPEN_SHIFT_PATH, fault: 'refuse', status: 403, times: 1 }),
  });
  await till.until('_shiftLockActive');
  await till.run(`document.body.insertAdjacentHTML('beforeend',
    '<div class="modal-overlay" id="openShiftModal"><input id="openingCashInput"></div>')`);
  await till.run(`showOpenShiftModal(); openingCashInput.value = '1 500'; openShift()`);
  await till.until('currentShift?.expected_cash === 1500');
  expect(await isLocked(till)).toBe(false);
  expect(await till.openWindows()).toEqual([]);
});
