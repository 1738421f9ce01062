/*
 * Starts a cash sale while the shop's server misbehaves, then reloads the page or kills the till,
 * and expects the till to finish the sale by itself. `payDuringFault` leaves the sale hanging, the
 * test interrupts it, and `expectSaleFinished` checks the screen and the shop's rows. The fault
 * must be lifted before the till comes back, or its next attempt would fail too.
 */
import { expect, test } from 'vitest';
import type { Fault } from '../../practice-shop/faults.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';
const SALE_PATH = '/api/pos/sale';

const workplace = useWorkplace();

async function payDuringFault(fault: Fault): Promise<void> {
  const { page } = workplace;
  await workplace.cashier.scan(MILK_BARCODE);
  await workplace.cashier.receiptHas(1);
  // Forget earlier requests. Otherwise the request of the first sale would end the wait below too
  // early.
  workplace.shop.requests.length = 0;
  workplace.shop.misbehave({ path: SALE_PATH, fault });
  await page.keyboard.press('F12');
  await page.getByRole('button', { name: '+1 000' }).click();
  await page.locator('#paymentPayBtn').click();
  // Returns once the request has reached the server, while the till still waits for the answer.
  await expect.poll(() => workplace.shop.requests.some(({ path }) => path === SALE_PATH)).toBe(true);
}

/**
 * Every sale here is the same: 480 paid with 1000, so 520 in change. A sale booked twice would add
 * a row and break the comparison.
 */
async function expectSaleFinished(salesSoFar: number): Promise<void> {
  await workplace.page.getByText('Оплата была прервана — завершаю чек на 480 ₸').waitFor();
  await workplace.page.locator('#changeDueAmount').getByText('520').waitFor();
  const bookedSales = () => workplace.shop.db.prepare('SELECT total, received FROM sales').all();
  await expect
    .poll(bookedSales, { timeout: 45_000 })
    .toEqual(Array.from({ length: salesSoFar }, () => ({ total: 480, received: 1000 })));
}

test('a sale is booked once, although its page or the whole till dies while it waits', {
  timeout: 120_000,
}, async () => {
  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();

  // The server books the sale, but its answer does not come.
  await payDuringFault('head-only');
  workplace.shop.behave();
  await workplace.page.reload();
  await expectSaleFinished(1);

  // This time the server does not book the sale. The host answers requests in order, so after its answer to
  // `getSaleUnderWay` it has stored the sale.
  await payDuringFault('silence');
  await workplace.page.evaluate('DesktopBridge.getSaleUnderWay()');
  await workplace.till.kill();
  workplace.shop.behave();
  await workplace.start();
  await workplace.cashier.signIn();
  await expectSaleFinished(2);
});
