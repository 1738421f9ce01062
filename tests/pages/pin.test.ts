/*
 * Runs the PIN page against fake till handlers and judges it by the texts it shows and the calls
 * it makes. A test overrides the default answers through tillHandlers, types digits, and moves the
 * page's time forward with page.clock.runFor where a pause matters. Calls that follow a key press
 * are awaited with waitUntilPasses, because the press can return before the page has made them.
 * Since calls are recorded in order, the last entries also show what was saved just before the
 * page was left.
 */
import { describe, expect, test, vi } from 'vitest';
import type { RequestHandlers } from '../../app/bridge/contract.ts';
import { useLocalPages, waitUntilPasses } from './local-pages.ts';

const openPage = useLocalPages();

/**
 * The changes are spread last, so a test's handler replaces the default of the same name. There is
 * no default for login or for the offline check; a test has to supply the one it needs.
 */
function tillHandlers(changes: RequestHandlers): RequestHandlers {
  return {
    'get-selected-cashier': () => ({ id: 7, name: 'Айгерим  <b>Сулейменова</b>', register_id: 2 }),
    'get-online-status': () => ({ online: true }),
    'check-connection': () => ({ online: true }),
    'navigate-to': () => {},
    logout: () => ({ success: true }),
    ...changes,
  };
}

test('the PIN is sent after its fourth digit, and after a refusal the next PIN can be typed', async () => {
  const { page, calls } = await openPage(
    'pin',
    tillHandlers({ login: (_, pin) => ({ success: pin === '1234', error: 'Сервер отказал' }) }),
    { lateBridge: true },
  );
  await page.getByText('Айгерим <b>Сулейменова</b>').waitFor();
  // The avatar takes the first character of each word. The name has two spaces in a row, which
  // must not count as an empty word, and its tags are plain text, so the second word begins with
  // "<".
  expect(await page.locator('#avatar').textContent()).toBe('А<');

  for (const digit of '1111') await page.getByRole('button', { name: digit, exact: true }).tap();
  await page.getByText('Неверный PIN').waitFor();
  // The next PIN can be typed immediately. Its digits stay when the message about the wrong PIN disappears.
  await page.keyboard.type('9C129');
  // C has dropped the 9, and Backspace drops the second 9, so 12 is left. With 34 typed below, the
  // PIN becomes 1234.
  await page.keyboard.press('Backspace');
  await page.clock.runFor(1500);
  expect(await page.locator('#error').isVisible()).toBe(false);
  await page.keyboard.type('34');
  await waitUntilPasses(() => expect(calls).toContainEqual(['navigate-to', 'pos']));
  // Until the POS page opens, the cashier sees that the till is busy.
  await page.clock.runFor(1000);
  expect(await page.locator('#busy').isVisible()).toBe(true);
  // The list must match exactly: a PIN sent twice, or one sent before its fourth digit, would fail
  // here.
  expect(calls.filter(([name]) => name === 'login')).toEqual([
    ['login', 7, '1111'],
    ['login', 7, '1234'],
  ]);
});

describe('after a mistyped PIN, the right PIN signs the cashier in', () => {
  // Milliseconds between two keys, and until the cashier has read that the PIN was refused.
  const typingSpeeds = [
    ['quick', 120, 700],
    ['slow', 800, 2000],
  ] as const;
  // Each row holds the mistake, the keys typed first, and the PINs that may reach login. For 11234
  // the page sends 1123 and the 4 is left over; it must be forgotten, or the next attempt would
  // send 4123. For 134 the first 1 of the second attempt completes 1341, and the remaining 234
  // must be forgotten in the same way.
  const typingMistakes = [
    ['a key hit twice', '11234', ['1123', '1234']],
    ['a key left out', '134', ['1341', '1234']],
    ['a wrong key', '1235', ['1235', '1234']],
  ] as const;

  // Two speeds times three mistakes give six cases. Speed and mistake come first in each row
  // because the title fills its two %s in that order.
  test.each(
    typingSpeeds.flatMap(([speed, pace, reading]) =>
      typingMistakes.map((mistake) => [speed, ...mistake, pace, reading] as const),
    ),
  )('typing is %s, the mistake is %s', async (_speed, _mistake, typed, tried, pace, reading) => {
    const { page, calls } = await openPage(
      'pin',
      tillHandlers({ login: (_, pin) => ({ success: pin === '1234' }) }),
    );
    const isSignedIn = () => calls.some(([name]) => name === 'navigate-to');
    const typeDigits = async (digits: string) => {
      for (const digit of digits) {
        await page.keyboard.press(digit);
        // Wait for the answer before the next key. After the right PIN the page stays busy.
        await waitUntilPasses(async () =>
          expect(isSignedIn() || (await page.locator('#busy.show').count()) === 0).toBe(true),
        );
        if (isSignedIn()) return;
        await page.clock.runFor(pace);
      }
      // The last key was already followed by one pace, so only the rest of the reading time is
      // added: 700 - 120 = 580 ms for quick typing, 2000 - 800 = 1200 ms for slow.
      await page.clock.runFor(reading - pace);
    };
    await page.getByText('Айгерим').waitFor();
    await typeDigits(typed);
    // A leftover digit can spoil one attempt, so the PIN is typed again until the page leaves. The
    // limit of three ends the loop if it never does, and the comparison below then fails.
    for (let attempt = 0; attempt < 3 && !isSignedIn(); attempt += 1) await typeDigits('1234');
    expect(calls.filter(([name]) => name === 'login').map(([, , pin]) => pin)).toEqual(tried);
  });

  // These are the opposite cases: digits typed after a refusal that must be kept. Numbers are
  // pauses in milliseconds, strings are keys. A first digit followed by 650 ms still belongs to
  // the PIN, while the quick case of 11234 above needs its leftover 4 gone after 700 ms, so a
  // change to the page's timing has to satisfy both.
  test.each([
    ['types one digit immediately, then pauses', ['1', 650, '234', 500]],
    ['types the whole PIN without a pause', ['1234', 500]],
    ['deletes a digit and types it again later', ['123', 'Backspace', 2000, '34']],
    ['deletes a wrong first digit', ['4', 600, 'Backspace', '1234']],
  ])('the cashier %s', async (_, steps) => {
    const { page, calls } = await openPage('pin', tillHandlers({ login: () => ({ success: false }) }));
    await page.getByText('Айгерим').waitFor();
    await page.keyboard.type('1235');
    await page.getByText('Неверный PIN').waitFor();
    for (const step of steps) {
      if (typeof step === 'number') await page.clock.runFor(step);
      else if (step === 'Backspace') await page.keyboard.press(step);
      else await page.keyboard.type(step);
    }
    // Login refuses everything here, so the proof is that 1234 was sent, not that the page was
    // left.
    await waitUntilPasses(() => expect(calls).toContainEqual(['login', 7, '1234']));
  });
});

test('a PIN is typed in the Kazakh layout, and on a number block without Num Lock', async () => {
  const { page, calls } = await openPage('pin', tillHandlers({ login: () => ({ success: true }) }));
  await page.getByText('Айгерим').waitFor();
  // In this layout the digit keys produce other characters, so the page has to read the digit from
  // the key's code. The events are dispatched directly because they need a key and a code that do
  // not belong together on a US keyboard.
  for (const [key, code] of [
    ['"', 'Digit1'],
    ['ә', 'Digit2'],
  ])
    await page.locator('body').dispatchEvent('keydown', { key, code });
  // Playwright presses these as PageDown and Insert, as a number block does without Num Lock. With
  // the two keys above, the PIN is 1230.
  for (const key of ['Numpad3', 'Numpad0']) await page.keyboard.press(key);
  await waitUntilPasses(() => expect(calls).toContainEqual(['login', 7, '1230']));
});

test('offline the till checks the PIN itself, and a refusal says that its data may be old', async () => {
  const { page, calls, push } = await openPage(
    'pin',
    tillHandlers({
      'get-online-status': vi.fn().mockReturnValueOnce({ online: true }).mockReturnValue({ online: false }),
      'verify-cashier-pin-offline': (_, pin) =>
        pin === '1234'
          ? { success: true, cashier: { id: 7, name: 'aigerim', display_name: 'Айгерим', register_id: null } }
          : { success: false },
      'set-selected-cashier': () => ({ success: true }),
    }),
  );
  await waitUntilPasses(() => expect(calls).toContainEqual(['get-online-status']));
  await page.clock.runFor(3000);
  const offlineLabel = page.getByText('ОФФЛАЙН');
  await offlineLabel.waitFor();
  // The pushed event hides the label, but get-online-status goes on answering false, so the PINs
  // below still go to the till's own check.
  await push('online-status-changed', { online: true });
  expect(await offlineLabel.isVisible()).toBe(false);

  await page.keyboard.type('0000');
  const refusal = page.getByText('PIN сверяется по ранее загруженным данным');
  await refusal.waitFor();
  await page.clock.runFor(1500);
  // The sentence is long, so it must stay visible longer than the red dots.
  expect(await refusal.isVisible()).toBe(true);

  await page.keyboard.type('1234');
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pos']));
  // The saved cashier is merged from two sources. The name is the display_name of the offline
  // answer, while its register_id is null, so the 2 of the cashier selected before is kept.
  expect(calls.at(-2)).toEqual([
    'set-selected-cashier',
    { id: 7, name: 'Айгерим', register_id: 2, offline: true },
  ]);
});

test.each([
  ['dies before the PIN arrives', false],
  ['is up, but can not check PINs', true],
])('if the server %s, the till checks the PIN itself', async (_, online) => {
  // Login answers with is_unanswered, which makes the page turn to the offline check in both rows.
  // An obstacle in that check's answer is shown in place of the usual refusal.
  const { page, calls } = await openPage(
    'pin',
    tillHandlers({
      login: () => ({ success: false, error: 'Ошибка: HTTP 502', is_unanswered: true }),
      'check-connection': () => ({ online }),
      'verify-cashier-pin-offline': (_, pin) => ({
        success: pin === '1234',
        obstacle: pin === '1111' ? 'Открыта смена другого кассира' : undefined,
      }),
      'set-selected-cashier': () => ({ success: true }),
    }),
  );
  await page.getByText('Айгерим').waitFor();
  await page.keyboard.type('1111');
  await page.getByText('Открыта смена другого кассира').waitFor();
  await page.clock.runFor(1500);
  await page.keyboard.type('0000');
  await page.getByText('PIN сверяется по ранее загруженным данным').waitFor();
  // The label follows check-connection, not the failed login: a server that is up but can not
  // check PINs does not count as offline.
  expect(await page.getByText('ОФФЛАЙН').isVisible()).toBe(!online);
  await page.clock.runFor(1500);
  await page.keyboard.type('1234');
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pos']));
});

test('Escape returns to the cashier page, but not while a PIN is checked', async () => {
  // Does nothing until the login handler stores the promise's resolve function in it. Therefore
  // the test waits for the login call before it answers.
  let answer = (_: { success: boolean }) => {};
  const { page, calls } = await openPage(
    'pin',
    tillHandlers({
      login: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
      logout: () => Promise.reject(new Error('database is locked')),
    }),
  );
  await page.getByText('Айгерим').waitFor();
  // The fifth digit and Escape arrive while 1111 is being checked. Neither may have an effect.
  await page.keyboard.type('11115');
  await page.keyboard.press('Escape');
  await waitUntilPasses(() => expect(calls).toContainEqual(['login', 7, '1111']));
  answer({ success: false });
  await page.getByText('Неверный PIN').waitFor();
  expect(calls.some(([name]) => name === 'logout')).toBe(false);

  // Logout is rejected in this test, and the page must still go back to the cashier page.
  await page.keyboard.press('Escape');
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));
});
