import { test } from 'vitest';
import type { Misbehaviour } from '../../practice-shop/faults.ts';
import { useWorkplace } from '../use-workplace.ts';

const SIGN_IN = '/api/cashier-app/auth-redirect';

const place = useWorkplace({ till: 'paired' });

test.each<[string, Misbehaviour]>([
  ['a refusal', { path: SIGN_IN, fault: 'refuse', status: 403 }],
  ['a hotel’s sign-in', { path: SIGN_IN, fault: 'moved', to: 'http://hotel.localhost/login?from=' }],
  ['another page of the server', { path: SIGN_IN, fault: 'moved', to: '/?from=' }],
  ['a page without one of its scripts', { path: '/static/js/pos-keys.js', fault: 'html-502' }],
])('in place of %s the cashier gets the till’s own page', async (_, fault) => {
  place.shop.misbehave(fault);
  await place.page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await place.cashier.arriveAt(/pin\.html$/);
  await place.page.getByText('Введите PIN-код').waitFor();
  await place.page.keyboard.type('1111');
  await place.cashier.arriveAt(/pos_offline\.html$/);
  await place.page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
  place.shop.behave();
  await place.page.evaluate(`location.assign('/logout')`);
  await place.cashier.arriveAt(/select_cashier\.html$/);
});
