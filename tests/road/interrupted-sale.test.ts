import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Fault } from '../../practice-shop/faults.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';
import { cashierAt } from './cashier.ts';

const MILK = '4870004110250';
const SALE = '/api/pos/sale';

let shop: Shop;
let machine: Machine;
let till: Till;

beforeAll(async () => {
  shop = await createShop();
  machine = await newMachine(shop);
  till = await startTill(machine);
});

afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

async function payInto(fault: Fault): Promise<void> {
  const { page } = till;
  await cashierAt(page).scan(MILK);
  await cashierAt(page).receiptHas(1);
  shop.requests.length = 0;
  shop.misbehave({ path: SALE, fault });
  await page.keyboard.press('F12');
  await page.getByRole('button', { name: '+1 000' }).click();
  await page.locator('#paymentPayBtn').click();
  await expect.poll(() => shop.requests.some(({ path }) => path === SALE)).toBe(true);
}

async function expectFinished(salesSoFar: number): Promise<void> {
  await till.page.getByText('Оплата была прервана — завершаю чек на 480 ₸').waitFor();
  await till.page.locator('#changeDueAmount').getByText('520').waitFor();
  const booked = () => shop.db.prepare('SELECT total, received FROM sales').all();
  await expect
    .poll(booked, { timeout: 45_000 })
    .toEqual(Array.from({ length: salesSoFar }, () => ({ total: 480, received: 1000 })));
}

test('a sale whose page or whose whole till dies while it waits is booked once', {
  timeout: 120_000,
}, async () => {
  await cashierAt(till.page).pair(shop);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');

  // Recorded, but the answer does not come.
  await payInto('head-only');
  shop.behave();
  await till.page.reload();
  await expectFinished(1);

  // Never recorded. The host answers in turn: by this answer it has kept the sale.
  await payInto('silence');
  await till.page.evaluate('DesktopBridge.getSaleUnderWay()');
  await till.kill();
  shop.behave();
  till = await startTill(machine);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');
  await expectFinished(2);
});
