/*
 * Parks one receipt with the shop reachable and one without it, then kills the till and sells the
 * first receipt offline to a member. Both the parked receipts and the sale have to come from the
 * till's own storage after a restart. The shop is plugged in again only while the till is closed,
 * so the last start has to bring everything over.
 */
import { expect, test } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';
/** This member has 512.5 bonuses and earns 3% of each sale. */
const MEMBER_CARD = '9900000000028';

const workplace = useWorkplace();

test('parked receipts survive an outage and a killed till, and a member pays with bonuses', {
  timeout: 180_000,
}, async () => {
  async function parkMilk(notice: string): Promise<void> {
    await workplace.cashier.scan(MILK_BARCODE);
    await workplace.cashier.receiptHas(1);
    await workplace.page.click('#pendingTab');
    await workplace.page.click('#holdReceiptBtn');
    await workplace.page.getByText(notice).waitFor();
  }

  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();
  await parkMilk('Чек отложен: ОТЛ-1');
  await workplace.page.locator('#pendingBadge').getByText('1').waitFor();
  await workplace.shop.unplug();
  await parkMilk('Чек отложен локально');
  // A kill gives the till no chance to save on its way out, so both receipts must already be
  // stored.
  await workplace.till.kill();

  await workplace.start();
  await workplace.cashier.signIn();
  await workplace.page.click('#pendingTab');
  await workplace.page.locator('.held-card', { hasText: 'ОТЛ-1' }).getByText('Восстановить').click();
  await workplace.cashier.receiptHas(1);
  await workplace.cashier.scan(MEMBER_CARD);
  await workplace.page.keyboard.press('F12');
  await workplace.page.getByRole('button', { name: 'Все 144' }).click();
  await workplace.page.getByText('БЕЗ СДАЧИ').click();
  await workplace.page.click('#paymentPayBtn');
  // The empty cart shows that the sale is finished. Closing the till earlier could cut it off.
  await workplace.page.locator('#cartItems .cart-empty').waitFor();

  await workplace.till.close();
  await workplace.shop.plugIn();
  await workplace.start();
  await workplace.cashier.signIn();
  const readValues = (sql: string) => workplace.shop.db.prepare(sql).all().flatMap(Object.values);
  const shopState = () => ({
    sales: readValues('SELECT total FROM sales'),
    balance: readValues('SELECT balance FROM loyalty_members WHERE id = 2'),
    waiting: readValues('SELECT receipt_number FROM held_receipts WHERE left_by IS NULL'),
  });
  // 144 of the price is paid with bonuses and 336 is left. The 3% is earned on 336, which gives
  // 10.08, so the balance is 512.5 − 144 + 10.08 = 378.58. The restored receipt no longer waits,
  // and the one parked locally has received the shop's next number.
  await expect
    .poll(shopState, { timeout: 60_000 })
    .toEqual({ sales: [336], balance: [378.58], waiting: ['ОТЛ-2'] });
});
