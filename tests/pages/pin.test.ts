import { expect, test, vi } from 'vitest';
import type { Handlers } from '../../app/bridge/contract.ts';
import { localPages, soon } from './window.ts';

const openPage = localPages();

function till(more: Handlers): Handlers {
  return {
    'get-selected-cashier': () => ({ id: 7, name: 'Айгерим  <b>Сулейменова</b>', register_id: 2 }),
    'get-online-status': () => ({ online: true }),
    'check-connection': () => ({ online: true }),
    'navigate-to': () => {},
    logout: () => ({ success: true }),
    ...more,
  };
}

test('the fourth digit signs in, and a refused PIN makes room for the next one', async () => {
  const { page, calls } = await openPage(
    'pin',
    till({ login: (_, pin) => ({ success: pin === '1234', error: 'Сервер отказал' }) }),
    { lateBridge: true },
  );
  await page.getByText('Айгерим <b>Сулейменова</b>').waitFor();
  expect(await page.locator('#avatar').textContent()).toBe('А<');

  for (const digit of '1111') await page.getByRole('button', { name: digit, exact: true }).tap();
  await page.getByText('Неверный PIN').waitFor();
  // The next PIN is begun at once, and the end of the message does not touch it.
  await page.keyboard.type('9C129');
  await page.keyboard.press('Backspace');
  await page.clock.runFor(1500);
  expect(await page.locator('#error').isVisible()).toBe(false);
  await page.keyboard.type('34');
  await soon(() => expect(calls).toContainEqual(['navigate-to', 'pos']));
  // Until the POS page stands, the cashier sees that it is on its way.
  await page.clock.runFor(1000);
  expect(await page.locator('#busy').isVisible()).toBe(true);
  expect(calls.filter(([name]) => name === 'login')).toEqual([
    ['login', 7, '1111'],
    ['login', 7, '1234'],
  ]);
});

test('without the server the till checks the PIN itself and says what a refusal may mean', async () => {
  const { page, calls, push } = await openPage(
    'pin',
    till({
      'get-online-status': vi.fn().mockReturnValueOnce({ online: true }).mockReturnValue({ online: false }),
      'verify-cashier-pin-offline': (_, pin) =>
        pin === '1234'
          ? { success: true, cashier: { id: 7, name: 'aigerim', display_name: 'Айгерим', register_id: null } }
          : { success: false },
      'set-selected-cashier': () => ({ success: true }),
    }),
  );
  await soon(() => expect(calls).toContainEqual(['get-online-status']));
  await page.clock.runFor(3000);
  const mark = page.getByText('ОФФЛАЙН');
  await mark.waitFor();
  await push('online-status-changed', { online: true });
  expect(await mark.isVisible()).toBe(false);

  await page.keyboard.type('0000');
  const refusal = page.getByText('PIN сверяется по ранее загруженным данным');
  await refusal.waitFor();
  await page.clock.runFor(1500);
  // So long a sentence is not read in the time that the dots stay red.
  expect(await refusal.isVisible()).toBe(true);

  await page.keyboard.type('1234');
  await soon(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pos']));
  expect(calls.at(-2)).toEqual([
    'set-selected-cashier',
    { id: 7, name: 'Айгерим', register_id: 2, offline: true },
  ]);
});

test('a server that died before the PIN came has not refused it', async () => {
  const { page, calls } = await openPage(
    'pin',
    till({
      login: () => ({ success: false, error: 'Ошибка: connect ECONNREFUSED' }),
      'check-connection': () => ({ online: false }),
      'verify-cashier-pin-offline': () => ({ success: true }),
      'set-selected-cashier': () => ({ success: true }),
    }),
  );
  await page.getByText('Айгерим').waitFor();
  await page.keyboard.type('1234');
  await page.getByText('ОФФЛАЙН').waitFor();
  await soon(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pos']));
});

test('Escape leaves for the cashier page, but not while a PIN is checked', async () => {
  let answer = (_: { success: boolean }) => {};
  const { page, calls } = await openPage(
    'pin',
    till({
      login: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
      logout: () => Promise.reject(new Error('database is locked')),
    }),
  );
  await page.getByText('Айгерим').waitFor();
  await page.keyboard.type('11115');
  await page.keyboard.press('Escape');
  await soon(() => expect(calls).toContainEqual(['login', 7, '1111']));
  answer({ success: false });
  await page.getByText('Неверный PIN').waitFor();
  expect(calls.some(([name]) => name === 'logout')).toBe(false);

  await page.keyboard.press('Escape');
  await soon(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));
});
