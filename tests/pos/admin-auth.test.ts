/** Some actions need an administrator's PIN. */
import { beforeAll, describe, expect, test } from 'vitest';
import type { ServerAnswer, Till } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * The routes and the expectations below share this path, so the requests that a test counts are
 * the ones that it has answered.
 */
const VERIFY_PIN_PATH = '/api/pos/verify-admin-pin';
/**
 * What an accepted PIN looks like, both as the body of a server answer and as the result of the
 * host's offline check. Tests expect admin_id 2 from either source.
 */
const acceptedPin = { success: true, admin_id: 2, admin_name: 'Ольга' };

const tills = useTills();

/**
 * Asks for permission to delete a product and returns once the page's time has moved on by 50 ms,
 * without waiting for a PIN. The callback notes each permission in `allowed`, together with
 * whether the window was still shown at that moment. Each call starts a new empty list, so a test
 * that asks twice sees only the later permissions.
 */
async function requestAdminAuth(till: Till): Promise<void> {
  await till.run(`window.allowed = [];
    requireAdminAuth('delete_item', { name: 'Чай' }, (auth) => allowed.push({ ...auth, open: adminAuthModal.classList.contains('show') }))`);
  await till.pass(50);
}

/**
 * Gives a promise of the message, so callers either await it or read it again and again in a poll.
 */
const authError = (till: Till) => till.text('adminAuthError');

test('a scanned badge allows the action, which starts after the window has closed', async () => {
  const till = await tills.open('browser', {
    server: { [VERIFY_PIN_PATH]: { body: { ...acceptedPin, authorization_id: 5 } } },
  });
  await requestAdminAuth(till);
  expect(await till.text('adminAuthAction')).toBe('Действие: Удаление позиции: Чай');
  // The letter between the digits has to be dropped: 1a234 must reach the server as the PIN 1234.
  await till.scan('1a234');
  await till.pass(100);
  // The server answers in real time, so the list is polled. With `open: false` the callback has
  // run after the window lost its class `show`; otherwise the action could start beneath a window
  // that still takes keys.
  await expect
    .poll(() => till.run('allowed'))
    .toEqual([{ admin_id: 2, admin_name: 'Ольга', authorization_id: 5, open: false }]);
  // Arrays must agree in length here, too, so this also proves that the badge led to a single
  // request.
  expect(till.asked.filter((request) => request.path === VERIFY_PIN_PATH)).toMatchObject([
    { method: 'POST', body: { pin: '1234', action_type: 'delete_item', details: { name: 'Чай' } } },
  ]);
});

test('the till learns a PIN that the server has accepted, and no other', async () => {
  const till = await tills.open('online', {
    host: { keepAdminPin: { success: true } },
    server: { [VERIFY_PIN_PATH]: { body: { success: false } } },
  });
  await requestAdminAuth(till);
  await till.type('1111');
  await expect.poll(() => authError(till)).toBe('Неверный PIN (попытка 1/3)');
  // From here on the same path accepts the PIN, so one test sees a refusal followed by an
  // acceptance.
  await till.page.route(`**${VERIFY_PIN_PATH}`, (route) => route.fulfill({ json: acceptedPin }));
  await till.pass(500);
  await till.type('1234');
  await expect.poll(() => till.run('allowed.length')).toBe(1);
  // The refused 1111 must be absent. The 2 is the admin_id from the server's answer, and the PIN
  // next to it is the one that was typed.
  expect(await till.hostCalls('keepAdminPin')).toEqual([[2, '1234']]);
});

test.each<[string, number, number]>([
  ['has refused the PIN with status 401', 200, 0],
  ['has ended the session', 401, 1],
])(
  'the till checks the PIN itself if the session has ended, but not after a refusal: the server %s',
  async (_, status, allowed) => {
    // The PIN check answers 401 in both rows, so this status alone can't tell a wrong PIN from an
    // ended session. The rows differ only in the answer about the current shift: 200 means that
    // the session is alive and the refusal stands, 401 means that it has ended. The host would
    // accept the PIN in both cases, so a wrong decision shows up as a permission.
    const till = await tills.open('online', {
      host: { verifyAdminPinOffline: acceptedPin },
      server: {
        [VERIFY_PIN_PATH]: { status: 401, body: { success: false, error: 'Отказано' } },
        '/api/shift/current': { status, body: { success: status === 200, shift: null } },
      },
    });
    await requestAdminAuth(till);
    await till.type('1234');
    await till.pass(500);
    expect(await till.run('allowed.length')).toBe(allowed);
    // A refusal shows the server's own text and counts as an attempt. After the till's own check
    // has succeeded, no message may remain.
    expect(await authError(till)).toBe(allowed ? '' : 'Отказано (попытка 1/3)');
  },
);

test('a badge from a serial scanner is checked as a PIN, and is not stored', async () => {
  const till = await tills.open('offline', { host: { verifyAdminPinOffline: acceptedPin } });
  await requestAdminAuth(till);
  // This badge arrives as an event from the host and not as key presses, so it takes another way
  // into the window than `scan` does.
  await till.push('scanner:code', { code: '4321' });
  await expect.poll(() => till.run('allowed')).toMatchObject([{ admin_id: 2 }]);
  expect(await till.hostCalls('verifyAdminPinOffline')).toEqual([['4321', 'delete_item', { name: 'Чай' }]]);
  expect(await till.run('JSON.stringify(localStorage)')).not.toContain('4321');
  // The same event also delivers goods. While the PIN window is open, the code must not be looked
  // up as a product as well.
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual([]);
});

test('the digits of a badge are not taken for a scan by the window that opens next', async () => {
  const till = await tills.open('offline', { host: { verifyAdminPinOffline: acceptedPin } });
  // The callback opens the quantity window directly, so that window is there as soon as the PIN is
  // accepted, when the badge's digits have only just been read.
  await till.run(`cart = [{ product_id: 1, name: 'Чай', price: 100, quantity: 1 }];
    requireAdminAuth('change_price', {}, () => openQtyModalForItem(null, 0))`);
  await till.scan('4321');
  // A scan that is recognised with a delay would show up within this second, as a product lookup
  // or as another window.
  await till.pass(1000);
  expect(await till.openWindows()).toEqual(['qtyModal']);
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual([]);
});

test.each(['openCartDiscountModal()', 'openChangePriceModal(0)'])(
  'Enter right after a typed PIN does not confirm the window of %s, but the next Enter does',
  async (open) => {
    // The first setting puts the PIN window in front of both windows, and the second permits the
    // discount.
    const rules = { pos_require_admin_for_actions: true, pos_allow_discount: true };
    const till = await tills.open('online', {
      host: { verifyAdminPinOffline: acceptedPin },
      server: { [VERIFY_PIN_PATH]: { body: acceptedPin } },
      data: { storeSettings: rules },
    });
    await till.run(`cart = [{ product_id: 1, name: 'Чай', price: 100, quantity: 1 }]; renderCart(); ${open}`);
    await till.type('4321');
    await till.pass(100);
    // Remembered before Enter is pressed, so that the comparison below shows whether the key has
    // closed the window.
    const opened = await till.openWindows();
    await till.press('Enter');
    // One window has opened, Enter has left it open, and there is no notice about an empty or
    // wrong value. A till that took this Enter as a confirmation would fail in one of the last
    // two.
    expect([opened, await till.openWindows(), await till.toasts()]).toEqual([
      [expect.stringMatching(/Discount|Price/)],
      opened,
      [],
    ]);
    // Once a value has been typed, Enter must work again. Otherwise a till that ignores the key
    // for good would pass, too.
    await till.type('5');
    await till.press('Enter');
    expect(await till.openWindows()).toEqual([]);
  },
);

test('after a touched digit, the other digits of the PIN can be typed and do not reach the product search', async () => {
  const till = await tills.open('offline', { host: { verifyAdminPinOffline: acceptedPin } });
  await requestAdminAuth(till);
  // The click moves the focus to the button, so the typed digits that follow don't start from the
  // state in which the window opened.
  await till.page.locator('#adminAuthModal').getByRole('button', { name: '1', exact: true }).click();
  await till.type('234');
  expect(await till.value('searchInput')).toBe('');
  expect(await till.hostCalls('verifyAdminPinOffline')).toEqual([['1234', 'delete_item', { name: 'Чай' }]]);
});

// All rows share one till, which refuses every PIN. So each row has to clear the recorded calls
// and ask for permission anew, and it must not rely on what the row before it has left in the
// window.
describe('the PIN 1234 is checked exactly once if it comes from', () => {
  let till: Till;
  beforeAll(async () => {
    till = await tills.open('offline', { host: { verifyAdminPinOffline: { success: false } } });
  });

  test.each<[string, () => Promise<unknown>]>([
    ['a person', () => till.type('1234')],
    ['a quick person', () => till.type('1234', 70)],
    [
      'two quick fingers',
      async () => [await till.type('1', 300), await till.type('2', 60), await till.type('34')],
    ],
    [
      'two quick fingers in the Kazakh layout',
      async () => [await till.type('1'), await till.typeInKazakh('234', 60)],
    ],
    [
      'the number block without Num Lock',
      async () => {
        // Without Num Lock these keys report navigation, for example End for 1, so the digit can
        // be told only from the position of the key.
        for (const key of '1234') {
          await till.press(`Numpad${key}`);
          await till.pass(120);
        }
      },
    ],
    ['a person who hits the last key twice', () => till.type('12344', 90)],
    [
      'a person, after a scan that has paused for a moment',
      async () => {
        // The two parts make up the code 4870004110251. Its first four digits alone have the
        // length of a PIN, but neither they nor any later four may be checked.
        await till.type('4870', 60);
        await till.pass(30);
        await till.scan('004110251', 60);
        await till.pass(300);
        await till.type('1234');
      },
    ],
    ['a badge after a wrong digit', async () => [await till.type('7', 300), await till.scan('1234')]],
    [
      'touches right after a scan of goods',
      async () => {
        // The touches begin 100 ms after the scan. They must count as digits of a PIN although the
        // scan has only just ended.
        await till.scan('4870004110251');
        await till.pass(100);
        for (const key of '1234') await till.page.click(`#adminAuthModal [data-key="${key}"]`);
      },
    ],
    [
      'a person, with scans of goods in between',
      async () => {
        // Half of the PIN is already entered when the goods arrive, once at 5 ms and once at 60 ms
        // per key, then as an event from the host. The digits 12 must survive all three, so that
        // 34 completes 1234.
        await till.type('12', 300);
        for (const pace of [5, 60]) {
          await till.scan('4870004110251', pace);
          await till.pass(300);
        }
        await till.push('scanner:code', { code: '010487000411025121kkk93xQ2m' });
        await till.type('34');
      },
    ],
  ])('%s', async (_, enter) => {
    // The till is shared, so the calls of the previous row would otherwise be counted here.
    await till.run('calls.length = 0');
    await requestAdminAuth(till);
    await enter();
    // Leaves time for a second check that starts late, which would break the rule of exactly one.
    await till.pass(500);
    expect(await till.hostCalls('verifyAdminPinOffline')).toEqual([['1234', 'delete_item', { name: 'Чай' }]]);
  });
});

test('goods scanned into the PIN window are not added, and a notice says so immediately and when the window closes', async () => {
  const till = await tills.open('offline', { host: { verifyAdminPinOffline: acceptedPin } });
  const told = 'Товары не приняты — отсканируйте их ещё раз';
  await requestAdminAuth(till);
  await till.scan('4870004110251');
  await till.pass(100);
  expect(await till.toasts()).toEqual([`${told}, когда закроется это окно`]);
  await till.type('1234');
  await till.pass(100);
  // After the window has closed, only the shorter notice is left. The first one, which speaks of
  // the open window, has gone.
  expect(await till.toasts()).toEqual([told]);
});

test.each([
  ['a digit too many', '11234', '1123'],
  ['a digit too few', '134', '1341'],
])('after %s the next PIN is read from its first digit', async (_, typed, tried) => {
  const till = await tills.open('offline');
  // The answer has to depend on the PIN, which one fixed host answer can't do. So the method
  // itself is replaced, and it keeps its own list of the PINs.
  await till.run(`window.asked = [];
    DesktopBridge.verifyAdminPinOffline = async (pin) => { asked.push(pin); return { success: pin === '1234' } }`);
  // The first number is the pace of the digits, the second the time for reading the message. Both
  // a quick and a slow person must get the same result.
  for (const [pace, reading] of [
    [150, 700],
    [800, 2000],
  ] as const) {
    await requestAdminAuth(till);
    await till.run('asked.length = 0');
    // With 134, the first digit of the next PIN completes 1341. The remaining 234 must be dropped,
    // or the third PIN would turn them into 2341. With 11234, the last 4 must be dropped, or the
    // second PIN would be read as 4123.
    for (const pin of [typed, '1234', '1234']) {
      // An accepted PIN closes the window, after which no more digits may be typed.
      if ((await till.openWindows()).length === 0) break;
      await till.type(pin, pace);
      await till.pass(reading - pace);
    }
    expect([await till.run('asked'), await till.openWindows()]).toEqual([[tried, '1234'], []]);
  }
});

test('goods scanned right after a second, quickly typed PIN are not checked as a PIN', async () => {
  const till = await tills.open('offline', { host: { verifyAdminPinOffline: { success: false } } });
  await requestAdminAuth(till);
  await till.type('12351234');
  // The till waits a moment for another digit of the PIN. This wait ends in the middle of the scanned code.
  await till.pass(330);
  await till.scan('4870004110251', 20);
  await till.pass(2000);
  // Neither the second PIN nor any four digits of the goods' code have been checked.
  expect((await till.hostCalls('verifyAdminPinOffline')).map(([pin]) => pin)).toEqual(['1235']);
});

test('three wrong PINs block for half a minute', async () => {
  const till = await tills.open('offline', { host: { verifyAdminPinOffline: { success: false } } });
  await requestAdminAuth(till);
  // Two digits are too few to be checked. Submitting them brings a message but uses up no attempt,
  // and they stay in the field: the 34 typed next completes 1234, which is attempt 1.
  await till.scan('12');
  await till.run('submitAdminAuth()');
  expect(await authError(till)).toBe('Введите 4 цифры');
  await till.type('34');
  expect(await authError(till)).toBe('Неверный PIN (попытка 1/3)');
  // The administrator needs this time to read the message.
  const retypePin = async () => [await till.pass(500), await till.type('1234')];
  await retypePin();
  await retypePin();
  expect(await authError(till)).toBe('Заблокировано на 30 секунд (3 неудачные попытки)');
  // During the block a full PIN only brings the message about the block. The host has still been
  // asked three times, not four.
  await retypePin();
  expect(await authError(till)).toBe('Заблокировано на 30 секунд после 3 неудачных попыток');
  expect(await till.hostCalls('verifyAdminPinOffline')).toHaveLength(3);
  await till.pass(30_000);
  await till.run(`hostAnswers.verifyAdminPinOffline = ${JSON.stringify(acceptedPin)}`);
  await till.type('4321');
  expect(await till.run('allowed.length')).toBe(1);
  expect((await till.hostCalls('verifyAdminPinOffline')).at(-1)?.[0]).toBe('4321');
});

// The last number is both how often the till checks the PIN itself and how many permissions
// follow, because the host would accept the PIN whenever it is asked.
test.each<[string, 'online' | 'browser', ServerAnswer, string, number]>([
  ['the till does it itself if the server is away', 'online', 'away', '', 1],
  [
    'a refusal of the server is final',
    'online',
    { status: 403, body: { message: 'Не тот PIN' } },
    'Не тот PIN (попытка 1/3)',
    0,
  ],
  ['a browser needs the server, and counts no attempt without it', 'browser', 'away', 'Ошибка сети', 0],
])('when a PIN is checked, %s', async (_, edition, answer, text, checkedHere) => {
  const till = await tills.open(edition, {
    host: { verifyAdminPinOffline: acceptedPin },
    server: { [VERIFY_PIN_PATH]: answer },
  });
  await requestAdminAuth(till);
  await till.type('1234');
  await expect.poll(() => authError(till)).toBe(text);
  await expect.poll(() => till.hostCalls('verifyAdminPinOffline')).toHaveLength(checkedHere);
  expect(await till.run('allowed.length')).toBe(checkedHere);
  if (text !== 'Ошибка сети') return;
  // The administrator types another PIN. It must not be added to the first one.
  await till.pass(500);
  await till.type('4321');
  // The failed check must have emptied the field. Otherwise the new digits would be added to 1234,
  // and 4321 would not be sent.
  await expect.poll(() => till.asked.at(-1)).toMatchObject({ path: VERIFY_PIN_PATH, body: { pin: '4321' } });
});

test.each([
  ['online', 3000, 1, ''],
  ['browser', 10_000, 0, 'Ошибка сети'],
] as const)(
  'the till waits only a limited time for the answer to a PIN (%s)',
  async (edition, waitMs, allowed, text) => {
    const till = await tills.open(edition, { host: { verifyAdminPinOffline: acceptedPin } });
    // A handler that does nothing leaves the request open, so only the till's own limit can end
    // the wait.
    await till.page.route(`**${VERIFY_PIN_PATH}`, () => {});
    await requestAdminAuth(till);
    await till.type('1234');
    // Half a second before the limit, at 2500 or 9500 ms, the till must still be waiting. Together
    // with the next step this pins the limit down from both sides.
    await till.pass(waitMs - 500);
    expect([await till.run('allowed.length'), await authError(till)]).toEqual([
      0,
      'PIN проверяется — подождите',
    ]);
    await till.pass(500);
    await expect
      .poll(async () => [await till.run('allowed.length'), await authError(till)])
      .toEqual([allowed, text]);
  },
);

test('extra digits do not count as another attempt while a PIN is being checked', async () => {
  const till = await tills.open('offline');
  // The check stays open until the test calls `answer`, which belongs to the latest request.
  await till.run(`window.asked = [];
    DesktopBridge.verifyAdminPinOffline = (pin) => new Promise((answer) => { asked.push(pin); window.answer = answer })`);
  await requestAdminAuth(till);
  for (const attempt of [1, 2]) {
    // 1234 is sent with its fourth digit. The extra 45 arrives during the check and must neither
    // start another one nor remain for the next PIN.
    await till.type('123445', 200);
    expect([await till.run('asked.length'), await authError(till)]).toEqual([
      attempt,
      'PIN проверяется — подождите',
    ]);
    await till.run('answer({ success: false })');
    expect(await authError(till)).toBe(`Неверный PIN (попытка ${attempt}/3)`);
    await till.pass(500);
  }
  // If the answer takes too long, the administrator can erase a digit, and the PIN is sent again.
  await till.type('1234', 200);
  await till.press('Backspace');
  await till.type('4', 200);
  // Two checks come from the loop, one from the last PIN, and one from its repetition after the
  // erased digit.
  expect(await till.run('asked')).toEqual(['1234', '1234', '1234', '1234']);
});

test('a refusal that arrives while the next PIN is being typed removes none of its digits', async () => {
  const till = await tills.open('offline');
  await till.run(`window.asked = [];
    DesktopBridge.verifyAdminPinOffline = (pin) => new Promise((answer) => { asked.push(pin); window.answer = answer })`);
  await requestAdminAuth(till);
  await till.type('1234');
  // Empties the field while the check of 1234 is still open.
  for (let digit = 0; digit < 4; digit += 1) await till.press('Backspace');
  await till.type('43');
  // This refusal belongs to 1234. If it emptied the field now, the 43 would be lost, and 21 alone
  // would never be sent.
  await till.run('answer({ success: false })');
  await till.type('21');
  expect(await till.run('asked')).toEqual(['1234', '4321']);
});

test('an action that was cancelled with Escape never runs, even if the PIN is accepted later', async () => {
  const till = await tills.open('offline');
  await till.run(
    `DesktopBridge.verifyAdminPinOffline = () => new Promise((answer) => { window.answer = answer })`,
  );
  await requestAdminAuth(till);
  await till.type('1234');
  await till.press('Escape');
  // The host accepts the PIN after the window has been closed. The callback must stay unused, or a
  // product would be deleted that the cashier has decided to keep.
  await till.run(`answer(${JSON.stringify(acceptedPin)})`);
  await till.pass(100);
  expect([await till.openWindows(), await till.run('allowed')]).toEqual([[], []]);
});
