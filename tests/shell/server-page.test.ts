/*
 * Checks that a cashier can go on working when the server's sales page cannot be used. Each test
 * sets a fault in the practice shop, signs in with a PIN and expects the till's own
 * pos_offline.html in place of the server's page. The fault must be set first, because it concerns
 * what the till requests after the PIN.
 */
import { expect, test } from 'vitest';
import type { Misbehaviour } from '../../practice-shop/faults.ts';
import { useWorkplace } from '../use-workplace.ts';

const SIGN_IN_PATH = '/api/cashier-app/auth-redirect';

const workplace = useWorkplace({ till: 'paired' });

test.each<[string, Misbehaviour]>([
  ['a refusal', { path: SIGN_IN_PATH, fault: 'refuse', status: 403 }],
  ['a hotel’s sign-in', { path: SIGN_IN_PATH, fault: 'moved', to: 'http://hotel.localhost/login?from=' }],
  ['another page of the server', { path: SIGN_IN_PATH, fault: 'moved', to: '/?from=' }],
  ['a page without one of its scripts', { path: '/static/js/pos-keys.js', fault: 'html-502' }],
])('if the server answers with %s, the cashier gets the till’s own page', async (_, fault) => {
  workplace.shop.misbehave(fault);
  await workplace.page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await workplace.cashier.arriveAt(/pin\.html$/);
  await workplace.page.getByText('Введите PIN-код').waitFor();
  await workplace.page.keyboard.type('1111');
  await workplace.cashier.arriveAt(/pos_offline\.html$/);
  await workplace.page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
  // The fault ends before the logout, so that the way back to the list of cashiers meets a server
  // that answers normally.
  workplace.shop.behave();
  await workplace.page.evaluate(`location.assign('/logout')`);
  await workplace.cashier.arriveAt(/select_cashier\.html$/);
});

test('if the server answers 401 because the session has ended, the till signs in again by itself', async () => {
  workplace.shop.misbehave({ path: SIGN_IN_PATH, fault: 'refuse', status: 401 });
  // Forgets the requests made so far, so that only logins from this test are counted.
  workplace.shop.requests.length = 0;
  await workplace.page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await workplace.cashier.arriveAt(/pin\.html$/);
  await workplace.page.getByText('Введите PIN-код').waitFor();
  await workplace.page.keyboard.type('1111');
  await workplace.cashier.arriveAt(/pos_offline\.html$/);
  const signIns = () =>
    workplace.shop.requests.filter(({ path }) => path === '/api/cashier-app/login').length;
  // One login comes from the PIN, the second from the till after the 401.
  await expect.poll(signIns, { timeout: 30_000 }).toBe(2);
});
