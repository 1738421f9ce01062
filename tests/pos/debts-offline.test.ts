/*
 * Runs the offline page against a host that supplies the customers and stores the repayments, and
 * checks which repayments reach its storage. One test follows a debtor from the search to the
 * stored record. The other starts with a note about an unanswered repayment and expects that
 * nothing is stored.
 */
import { expect, test } from 'vitest';
import { useTills } from './use-tills.ts';

const tills = useTills();

test('the offline page shows customers in pages, debtors in one list, and stores a repayment on the till', async () => {
  // With 45 customers the third page holds the last five, and a request for page 7 ends up there.
  // The phone numbers end in 100 to 144, so each number is unique.
  const customers = Array.from({ length: 45 }, (_, at) => ({
    id: at + 1,
    name: `Клиент ${at + 1}`,
    phone: `+7 701 ${100 + at}`,
    current_debt: 1234.5,
  }));
  const list = { success: true, customers };
  const till = await tills.open('offline', {
    host: {
      getOnlineStatus: { online: false },
      getCustomersOffline: list,
      getCustomersWithDebtOffline: list,
    },
  });
  const countTiles = () => till.page.locator('.customer-tile:visible').count();
  await till.run('openCustomerSelectModal(); loadCustomerTiles(7)');
  expect([await countTiles(), await till.text('customerTilesPagination')]).toEqual([5, '123']);
  await till.press('Escape');

  await till.run('openDebtPaymentModal()');
  expect(await countTiles()).toBe(45);
  // Spaces and brackets are ignored, and a leading 8 counts as +7. So '8 (701) 14' finds the five
  // numbers from 140 to 144, while '01144' matches across the gap between the two groups of
  // digits.
  for (const [said, found] of [
    ['01144', 1],
    ['8 (701) 14', 5],
    ['8 702', 0],
    ['144', 1],
  ] as const) {
    await till.page.fill('#debtCustomerSearchInput', said);
    await till.press('Enter');
    await expect.poll(countTiles).toBe(found);
  }
  for (const text of ['Клиент 45', 'Под расчёт', 'ПОГАСИТЬ'])
    await till.page.locator('#debtPaymentModal button', { hasText: text }).click();
  await expect.poll(() => till.openWindows()).toEqual([]);
  // The full debt is stored with its half tenge, neither rounded nor cut.
  expect(await till.hostCalls('saveOfflineDebtPayment')).toEqual([
    [
      {
        customer_id: 45,
        amount: 1234.5,
        payment_method: 'cash',
        cashier_id: 7,
        cashier_name: 'Айгерим Сулейменова',
        created_at: expect.stringMatching(/^2026-12-21T.+Z$/),
      },
    ],
  ]);
  expect(till.errors).toEqual([]);
});

test('while a repayment of the online page is unanswered, the offline page does not take it again', async () => {
  const list = { success: true, customers: [{ id: 5, name: 'Роза', current_debt: 900 }] };
  const unansweredRepayment = {
    id: 5,
    name: 'Роза',
    amount: 900,
    path: '/api/customers/5/debt-payment',
    body: {},
    store: 1,
  };
  const till = await tills.open('offline', {
    host: {
      getOnlineStatus: { online: false },
      getCustomersWithDebtOffline: list,
      keepTerminalNotes: { success: true },
      getTerminalNotes: { success: true, notes: [unansweredRepayment] },
    },
  });
  // The note names the same customer and the same 900 ₸ that the cashier now tries to take.
  await till.run('openDebtPaymentModal()');
  for (const text of ['Роза', 'Под расчёт', 'ПОГАСИТЬ'])
    await till.page.locator('#debtPaymentModal button', { hasText: text }).click();
  await expect.poll(async () => (await till.toasts()).join()).toContain('второй раз не берите');
  expect(await till.hostCalls('saveOfflineDebtPayment')).toEqual([]);
});
