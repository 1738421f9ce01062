import { afterAll, beforeAll, test } from 'vitest';
import type { Misbehaviour } from '../../practice-shop/faults.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { type CashierHands, cashierAt } from '../road/cashier.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';

const SIGN_IN = '/api/cashier-app/auth-redirect';

let shop: Shop;
let machine: Machine;
let till: Till;
let cashier: CashierHands;

beforeAll(async () => {
  shop = await createShop();
  machine = await newMachine(shop);
  till = await startTill(machine);
  cashier = cashierAt(till.page);
  await cashier.pair(shop);
});

afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

test.each<[string, Misbehaviour]>([
  ['a refusal', { path: SIGN_IN, fault: 'refuse', status: 403 }],
  ['a hotel’s sign-in', { path: SIGN_IN, fault: 'moved', to: 'http://hotel.localhost/login?from=' }],
  ['another page of the server', { path: SIGN_IN, fault: 'moved', to: '/?from=' }],
  ['a page without one of its scripts', { path: '/static/js/pos-keys.js', fault: 'html-502' }],
])('in place of %s the cashier gets the till’s own page', async (_, fault) => {
  shop.misbehave(fault);
  await till.page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await cashier.arriveAt(/pin\.html$/);
  await till.page.getByText('Введите PIN-код').waitFor();
  await till.page.keyboard.type('1111');
  await cashier.arriveAt(/pos_offline\.html$/);
  await till.page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
  shop.behave();
  await till.page.evaluate(`location.assign('/logout')`);
  await cashier.arriveAt(/select_cashier\.html$/);
});
