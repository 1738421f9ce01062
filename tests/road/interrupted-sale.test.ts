import { expect, test } from 'vitest';
import type { Fault } from '../../practice-shop/faults.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK = '4870004110250';
const SALE = '/api/pos/sale';

const place = useWorkplace();

async function payInto(fault: Fault): Promise<void> {
  const { page } = place;
  await place.cashier.scan(MILK);
  await place.cashier.receiptHas(1);
  place.shop.requests.length = 0;
  place.shop.misbehave({ path: SALE, fault });
  await page.keyboard.press('F12');
  await page.getByRole('button', { name: '+1 000' }).click();
  await page.locator('#paymentPayBtn').click();
  await expect.poll(() => place.shop.requests.some(({ path }) => path === SALE)).toBe(true);
}

async function expectFinished(salesSoFar: number): Promise<void> {
  await place.page.getByText('Оплата была прервана — завершаю чек на 480 ₸').waitFor();
  await place.page.locator('#changeDueAmount').getByText('520').waitFor();
  const booked = () => place.shop.db.prepare('SELECT total, received FROM sales').all();
  await expect
    .poll(booked, { timeout: 45_000 })
    .toEqual(Array.from({ length: salesSoFar }, () => ({ total: 480, received: 1000 })));
}

test('a sale whose page or whose whole till dies while it waits is booked once', {
  timeout: 120_000,
}, async () => {
  await place.cashier.pair(place.shop);
  await place.cashier.signIn();

  // Recorded, but the answer does not come.
  await payInto('head-only');
  place.shop.behave();
  await place.page.reload();
  await expectFinished(1);

  // Never recorded. The host answers in turn: by this answer it has kept the sale.
  await payInto('silence');
  await place.page.evaluate('DesktopBridge.getSaleUnderWay()');
  await place.till.kill();
  place.shop.behave();
  await place.start();
  await place.cashier.signIn();
  await expectFinished(2);
});
