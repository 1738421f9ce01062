import { expect, onTestFinished, test } from 'vitest';
import { createShop } from '../../practice-shop/server.ts';
import { newMachine, startTill } from '../till.ts';
import { cashierAt } from './cashier.ts';

const MILK = '4870004110250';
/** 512,5 bonuses, and 3 % on top. */
const CARD = '9900000000028';

test('parked goods outlast the line and the till, and a regular pays for them with his bonuses', {
  timeout: 180_000,
}, async () => {
  const shop = await createShop();
  const machine = await newMachine(shop);
  let till = await startTill(machine);
  onTestFinished(async () => {
    await till.kill();
    await shop.close();
    machine.remove();
  });
  const hands = () => cashierAt(till.page);
  async function park(notice: string): Promise<void> {
    await hands().scan(MILK);
    await hands().receiptHas(1);
    await till.page.click('#pendingTab');
    await till.page.click('#holdReceiptBtn');
    await till.page.getByText(notice).waitFor();
  }

  await hands().pair(shop);
  await hands().signIn('Айгерим Сулейменова', '1111');
  await park('Чек отложен: ОТЛ-1');
  await till.page.locator('#pendingBadge').getByText('1').waitFor();
  await shop.unplug();
  await park('Чек отложен локально');
  await till.kill();

  till = await startTill(machine);
  await hands().signIn('Айгерим Сулейменова', '1111');
  await till.page.click('#pendingTab');
  await till.page.locator('.held-card', { hasText: 'ОТЛ-1' }).getByText('Восстановить').click();
  await hands().receiptHas(1);
  await hands().scan(CARD);
  await till.page.keyboard.press('F12');
  await till.page.getByRole('button', { name: 'Все 144' }).click();
  await till.page.getByText('БЕЗ СДАЧИ').click();
  await till.page.click('#paymentPayBtn');
  await till.page.locator('#cartItems .cart-empty').waitFor();

  await till.close();
  await shop.plugIn();
  till = await startTill(machine);
  await hands().signIn('Айгерим Сулейменова', '1111');
  const read = (sql: string) => shop.db.prepare(sql).all().flatMap(Object.values);
  const atShop = () => ({
    sales: read('SELECT total FROM sales'),
    balance: read('SELECT balance FROM loyalty_members WHERE id = 2'),
    waiting: read('SELECT receipt_number FROM held_receipts WHERE left_by IS NULL'),
  });
  await expect
    .poll(atShop, { timeout: 60_000 })
    .toEqual({ sales: [336], balance: [378.58], waiting: ['ОТЛ-2'] });
});
