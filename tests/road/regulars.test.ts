/*
 * Follows two parked receipts through an outage, a killed till and two restarts, and pays for one
 * of them with a card holder's bonuses. The till works from its own storage until the shop is
 * plugged in again. The final poll then reads the sale, the balance and the waiting receipts from
 * the shop's database.
 */
import { expect, test } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';

const MILK = '4870004110250';
/** 512,5 bonuses, and 3 % on top. */
const CARD = '9900000000028';

const place = useWorkplace();

test('parked goods outlast the line and the till, and a regular pays for them with his bonuses', {
  timeout: 180_000,
}, async () => {
  async function park(notice: string): Promise<void> {
    await place.cashier.scan(MILK);
    await place.cashier.receiptHas(1);
    await place.page.click('#pendingTab');
    await place.page.click('#holdReceiptBtn');
    await place.page.getByText(notice).waitFor();
  }

  await place.cashier.pair(place.shop);
  await place.cashier.signIn();
  await park('Чек отложен: ОТЛ-1');
  await place.page.locator('#pendingBadge').getByText('1').waitFor();
  // From here until the last start, the till has to manage without the shop.
  await place.shop.unplug();
  await park('Чек отложен локально');
  await place.till.kill();

  await place.start();
  await place.cashier.signIn();
  await place.page.click('#pendingTab');
  await place.page.locator('.held-card', { hasText: 'ОТЛ-1' }).getByText('Восстановить').click();
  await place.cashier.receiptHas(1);
  await place.cashier.scan(CARD);
  await place.page.keyboard.press('F12');
  await place.page.getByRole('button', { name: 'Все 144' }).click();
  await place.page.getByText('БЕЗ СДАЧИ').click();
  await place.page.click('#paymentPayBtn');
  // The sale must be complete before the till is closed.
  await place.page.locator('#cartItems .cart-empty').waitFor();

  await place.till.close();
  await place.shop.plugIn();
  await place.start();
  await place.cashier.signIn();
  // Turns the rows into one flat list of values, so a single column compares with a plain array.
  const read = (sql: string) => place.shop.db.prepare(sql).all().flatMap(Object.values);
  const atShop = () => ({
    sales: read('SELECT total FROM sales'),
    balance: read('SELECT balance FROM loyalty_members WHERE id = 2'),
    waiting: read('SELECT receipt_number FROM held_receipts WHERE left_by IS NULL'),
  });
  // The price of 480 less 144 in bonuses leaves 336. Its 3% is 10.08, and 512.5 − 144 + 10.08 =
  // 378.58.
  await expect
    .poll(atShop, { timeout: 60_000 })
    .toEqual({ sales: [336], balance: [378.58], waiting: ['ОТЛ-2'] });
});
