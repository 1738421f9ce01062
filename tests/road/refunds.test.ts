/** Refunds with trouble in the real window: offline, after a lost answer, and after another till's refund. */
import { expect, test } from 'vitest';
import { createClient } from '../../practice-shop/client.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';

const workplace = useWorkplace({
  settings: { conn: { fail_step_ms: 1000, upload_on_first_ok: true }, service_fee_enabled: true },
  counter: true,
  // With a fee on the milk, the refunds below have to return more than the bare price.
  prepare: ({ shop }) =>
    shop.db.exec(`UPDATE products SET service_fee = 1 WHERE barcode = '${MILK_BARCODE}'`),
});

test('refunds that were made offline are booked once, and the cashier sees why one was refused', {
  timeout: 180_000,
}, async () => {
  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();
  // The second sale is booked by the shop, but its answer is lost and its upload fails too. So the
  // till keeps it under an offline number, which starts with OFF-.
  for (const isLost of [false, true]) {
    if (isLost) {
      workplace.shop.misbehave({ path: '/api/pos/sale', fault: 'lost-answer' });
      workplace.shop.misbehave({ path: '/api/cashier-app/sync-sales', fault: 'html-502' });
    }
    await workplace.cashier.scan(MILK_BARCODE);
    await workplace.cashier.receiptHas(1);
    await workplace.cashier.pay('Наличная');
    await workplace.counter.printer.paper(isLost ? 2 : 1);
  }
  // Another till refunds the first sale while this one knows nothing of it. That sets up the
  // refusal at the end.
  const otherTill = createClient(workplace.shop, 2);
  await otherTill.signIn(2);
  await otherTill.post('/api/shift/open', { opening_cash: 1000 });
  await otherTill.post('/api/pos/refund', { sale_id: 1, items: [{ product_id: 1, quantity: 1 }] });

  await workplace.shop.unplug();
  await workplace.till.kill();
  await workplace.start();
  // Taken after the start, because the page of the killed till is gone.
  const { page } = workplace;
  await workplace.cashier.signIn();
  expect(page.url()).toContain('pos_offline');
  for (const receipt of ['10001', 'OFF-']) {
    expect(await workplace.cashier.findReceipt(receipt)).toBe(true);
    expect(await workplace.cashier.refund('all'), 'with its fee').toBe(528);
  }
  // Two sales and two refunds make four papers.
  await workplace.counter.printer.paper(4);

  // The faults end before the connection returns, so that the uploads can get through.
  workplace.shop.behave();
  await workplace.shop.plugIn();
  const bookedRefunds = () =>
    workplace.shop.db.prepare('SELECT sale_id, cashier_id, total FROM refunds ORDER BY sale_id').all();
  // Sale 1 keeps the other till's refund under cashier 2. Sale 2 was known to this till by its
  // offline number, yet its refund has to find the right sale and be booked under cashier 1.
  await expect.poll(bookedRefunds, { timeout: 90_000 }).toEqual([
    { sale_id: 1, cashier_id: 2, total: 528 },
    { sale_id: 2, cashier_id: 1, total: 528 },
  ]);
  // Refunds without a reason are dropped, so the length counts the refused ones.
  const refusalReasons = () =>
    page.evaluate(`DesktopBridge.getOfflineRefunds().then(({ refunds }) =>
      refunds.map(({ reject_reason }) => reject_reason).filter(Boolean))`);
  await expect.poll(refusalReasons).toHaveLength(1);
  // Open the list directly, because the offer to go online may cover its tab by now.
  await page.evaluate('showRefundsModal()');
  await page.getByText('Сервер не принял: По этому чеку уже оформлен возврат').waitFor();
});

// This test continues from the one before: the till is paired, two sales are booked and four
// papers are printed. So its sale is number 3, with the receipt 10003 and the fifth paper.
test('if the till is killed before a refund is answered, the next start tells the cashier to pay and prints it', {
  timeout: 180_000,
}, async () => {
  async function restartTillAndSignIn() {
    await workplace.till.kill();
    await workplace.start();
    await workplace.cashier.arriveAt(/select_cashier\.html$/);
    // On a busy computer the server's first answers may come late. Then the till would open its offline page,
    // which can't ask the server.
    const onlineStatus = () => workplace.page.evaluate('DesktopBridge.getOnlineStatus()');
    // Signing in has to wait for this, since the refund below must go to the server.
    await expect.poll(onlineStatus, { timeout: 60_000 }).toMatchObject({ online: true });
    await workplace.cashier.signIn();
  }
  await restartTillAndSignIn();
  const { cashier, counter, shop } = workplace;
  await cashier.scan(MILK_BARCODE);
  await cashier.receiptHas(1);
  await cashier.pay('Наличная');
  await counter.printer.paper(5);
  await cashier.findReceipt('10003');
  await workplace.page.click('#btnOpenRefund');
  await workplace.page.getByText('Вернуть всё').click();
  // Set just before the click, so that the refund is booked but the till is still without its full
  // answer when it is killed.
  shop.misbehave({ path: '/api/pos/refund', fault: 'head-only' });
  await workplace.page.click('#refundSubmitBtn');
  const bookedRefunds = () => shop.db.prepare('SELECT total FROM refunds WHERE sale_id = 3').all();
  // Killing the till before the shop has booked the refund would test a different case.
  await expect.poll(bookedRefunds).toHaveLength(1);
  // The host answers requests in order. So after this answer, the note of the refund is on the disk.
  await workplace.page.evaluate(`DesktopBridge.getTerminalNotes('sent-refunds')`);

  await restartTillAndSignIn();
  await workplace.page.getByText('по чеку №10003 записан — выдайте 528 ₸ наличными').waitFor();
  await counter.printer.paper(6);
  // Still one row, so the restart has told the cashier about the refund without booking it again.
  expect(bookedRefunds()).toEqual([{ total: 528 }]);
});
