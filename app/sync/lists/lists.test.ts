/*
 * Checks how the till downloads the server's lists and what it keeps when an answer is broken,
 * partial or overtaken by a change at the till. The tests put fake answers under the last part of
 * the request path, run a sync function and then look at its result and at the database, the
 * settings or the reported events. An answer can also be a function, which runs while the request
 * is under way and can change the till at that moment. The till is created anew before each test,
 * but within a test the steps build on each other, so their order matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createTestTill, page, type TestTill } from '../test-till.ts';

let till: TestTill;
beforeEach(async () => {
  till = await createTestTill();
});
afterEach(() => till.close());

const member = { id: 1, card_code: '77', name: 'Дана', phone: '7011112233', status: 'active', balance: 50 };

test('each downloaded list replaces the old one, and an error page changes nothing', async () => {
  const { sync, database, answers } = till;
  // The cashiers and the admins are stored with one call, so the count below is 1 + 1 = 2.
  answers['cashiers-offline'] = {
    success: true,
    cashiers: [{ id: 1, name: 'Айгерим', role: 'cashier' }],
    admin_authorizers: [{ id: 9, name: 'Марат', role: 'admin' }],
  };
  answers.customers = { success: true, customers: [{ id: 4, name: 'Ерлан', current_debt: 500 }] };
  answers['loyalty-members'] = {
    success: true,
    settings: { enabled: true },
    enabled: true,
    members: [{ ...member, discount_percent: 3, bonus_percent: 1 }],
  };
  answers['quick-products'] = { success: true, categories: [{ id: 1, name: 'Хлеб' }], products: [] };
  // This answer must be set before the quick products are requested, because that request also
  // starts the download of the articles.
  answers.articles = { success: true, articles: [{ id: 5, name: 'Футболка', attributes: [], variants: [] }] };

  expect(await sync.syncCashiersFromServer()).toEqual({ success: true, count: 2 });
  expect(await sync.syncCustomersFromServer()).toEqual({ success: true, count: 1 });
  expect(await sync.syncLoyaltyMembersFromServer()).toEqual({ success: true, count: 1, enabled: true });
  expect(await till.handlers['sync-quick-products']()).toMatchObject({ success: true, categories: 1 });
  // The request for quick products also downloads the articles, because the page does not request them
  // separately when it starts.
  await expect.poll(async () => (await database.getArticles()).items).toHaveLength(1);
  expect(await sync.syncArticlesFromServer()).toMatchObject({ success: true, articles: 1 });
  expect(till.asked.every(({ headers }) => headers['x-store-id'] === '1')).toBe(true);

  // The error page reaches the storing functions as an answer without `success` and without its
  // own error text. That is why the fixed texts below are expected. A request that throws would
  // give the text of the exception instead.
  for (const path of Object.keys(answers)) answers[path] = page(404, '<html>');
  expect(await sync.syncCashiersFromServer()).toEqual({
    success: false,
    count: 0,
    error: 'Ошибка получения кассиров',
  });
  expect((await sync.syncCustomersFromServer()).error).toBe('Ошибка получения клиентов');
  expect((await sync.syncLoyaltyMembersFromServer()).error).toBe('Ошибка получения клиентов лояльности');
  expect((await sync.syncQuickProductsFromServer()).error).toBe('Ошибка получения быстрых товаров');
  expect((await sync.syncArticlesFromServer()).error).toBe('Ошибка получения артикулов');
  // For arrays, `toMatchObject` also compares the length. The admin with id 9 was counted above
  // but must not appear among the cashiers.
  expect(await database.getCashiers()).toMatchObject([{ id: 1 }]);
  expect(await database.getCustomersCount()).toBe(1);
  expect(await database.getLoyaltyMembersCount()).toBe(1);
  // The articles were downloaded twice with success before the error page, so a list that was
  // appended instead of replaced would have two items here.
  expect((await database.getArticles()).items).toHaveLength(1);

  // If the loyalty programme is switched off, the till keeps no members.
  answers['loyalty-members'] = { success: true, enabled: false, members: [member] };
  // The answer still contains one member, but `enabled: false` makes the till store an empty list,
  // so the count is 0.
  expect(await sync.syncLoyaltyMembersFromServer()).toEqual({ success: true, count: 0, enabled: false });
});

test('a cashier who has left the shop does not keep the others from working without the server', async () => {
  const { sync, answers, config } = till;
  const signedInLast = { last_online_cashier_id: 3, last_online_cashier_name: 'Тимур' };
  // `save` gets the complete settings, so the loaded ones are spread first and only the two fields
  // of the cashier differ.
  config.save({ ...config.load(), ...signedInLast });
  // Cashier 3 is still in the list, so the remembered sign-in must survive this download.
  answers['cashiers-offline'] = { success: true, cashiers: [{ id: 3, name: 'Тимур' }] };
  await sync.syncCashiersFromServer();
  expect(config.load()).toMatchObject(signedInLast);
  // Now only cashier 7 is left. The remembered id 3 matches nobody, so both the id and the name
  // are cleared together.
  answers['cashiers-offline'] = { success: true, cashiers: [{ id: 7, name: 'Айгерим' }] };
  await sync.syncCashiersFromServer();
  expect(config.load()).toMatchObject({ last_online_cashier_id: null, last_online_cashier_name: '' });
});

test('the setting for splitting card payments changes only if the answer contains it', async () => {
  const { sync, answers, config } = till;
  const accounts = [{ id: 1, name: 'Основной' }];
  answers['bank-accounts'] = { success: true, split_enabled: true, accounts };
  expect(await sync.syncBankAccountsFromServer()).toEqual({ success: true, count: 1 });
  expect(config.load().split_bank_accounts).toBe(true);

  answers['bank-accounts'] = page(502, '<html>');
  expect((await sync.syncBankAccountsFromServer()).success).toBe(false);
  expect(config.load().split_bank_accounts).toBe(true);

  // The settings are changed while the request is under way. If the sync saved a copy that it had
  // loaded before the request, the new scanner port would be lost.
  answers['bank-accounts'] = () => {
    config.save({ ...config.load(), scanner_port: 'COM7' });
    return { success: true, split_enabled: true };
  };
  expect(await sync.syncBankAccountsFromServer()).toEqual({ success: true, count: 0 });
  expect(config.load()).toMatchObject({ split_bank_accounts: false, scanner_port: 'COM7' });
  // The last answer had no accounts at all, which gives a count of 0 but must not delete the
  // stored ones.
  expect(await till.database.getBankAccounts()).toMatchObject(accounts);
});

test("the local shift follows the server only if the answer is about the register's shift", async () => {
  const { sync, answers, config, database } = till;
  const shift = {
    id: 31,
    cashier_id: 1,
    cashier_name: 'Айгерим',
    cash_register_id: 2,
    opened_at: '2026-12-26T08:00:00Z',
  };
  config.setSelectedCashier({ id: 1 });
  answers['shift-sales'] = { success: true, shift, sales: [] };
  expect(await till.handlers['sync-shift-sales']()).toMatchObject({ success: true });
  // The register number 2 comes from the settings of the test till. The cashier is in the query
  // only because one was selected above.
  expect(till.asked[0]!.query).toBe('?cashier_id=1&register_id=2');
  expect(await database.getLocalShift()).toMatchObject({ server_shift_id: 31, owner_cashier_id: 1 });

  // An older server does not send the shift. A till without a register gets only the shift of its cashier.
  // Neither of these answers may change the local shift.
  answers['shift-sales'] = { success: true, sales: [] };
  await sync.syncShiftSalesFromServer();
  answers['shift-sales'] = { success: true, shift: null, sales: [] };
  // `shift: null` from the server means that no shift is open, and with a register it would remove
  // the local shift. Without a register it must be ignored, so shift 31 is still there below.
  config.save({ ...config.load(), cash_register_id: null });
  await sync.syncShiftSalesFromServer();
  expect(await database.getLocalShift()).toMatchObject({ server_shift_id: 31 });

  config.save({ ...config.load(), cash_register_id: 2 });
  // Only the next attempt to align the shift fails. The sales of the same answer are stored
  // nevertheless, so the result is a success that carries `alignFailed`.
  till.breakOnce('applyServerShift');
  expect(await sync.syncShiftSalesFromServer()).toMatchObject({ success: true, alignFailed: true });
  // The same answer is applied again, this time without the failure, and its `shift: null` now
  // removes the local shift.
  await sync.syncShiftSalesFromServer();
  expect(await database.getLocalShift()).toBeNull();

  answers['shift-sales'] = 'cut';
  await sync.syncShiftSalesFromServer();
  // Exactly one event is expected. The failed alignment above is only logged to the console, while
  // a request that breaks off is reported.
  expect(till.events()).toMatchObject([{ stage: 'shift_sales' }]);
});

test('a shift that was closed during the request stays closed', async () => {
  const { sync, database, answers } = till;
  const answer = { success: true, shift: { id: 31, cashier_id: 1 }, sales: [] };
  answers['shift-sales'] = answer;
  await sync.syncShiftSalesFromServer();
  // The server's answer still names shift 31, but the till closes it before the answer arrives.
  // The sync compares the shift's `uid` before and after the request and drops the answer's shift
  // if they differ. Otherwise shift 31 would be opened again.
  answers['shift-sales'] = () => database.closeLocalShift().then(() => answer);
  await sync.syncShiftSalesFromServer();
  expect(await database.getLocalShift()).toBeNull();
});

test('unusable rows of a list are left out and reported, and codes that come as numbers are stored as text', async () => {
  const { sync, database, answers } = till;
  // Neither row can be stored: one is not an object, the other has no id. Both are put in front of
  // a good row, so a sync that stopped at the first bad row would lose the good one.
  const odd = [null, { name: 'Без номера' }];
  const product = { id: 3, name: 'Футболка M', barcode: 4870204391510, price: 900 };
  const members = [...odd, { ...member, card_code: 2000000000015, phone: 77011112233 }];
  answers['loyalty-members'] = { success: true, members };
  answers.customers = { success: true, customers: [...odd, { id: 4, name: 'Ерлан' }] };
  answers['cashiers-offline'] = { success: true, cashiers: [...odd, { id: 1, name: 'Айгерим' }] };
  answers['shift-sales'] = { success: true, sales: [...odd, { id: 50, receipt_number: 'S-50', items: [] }] };
  answers['quick-products'] = { success: true, categories: [{ id: 1, name: 'Хлеб' }], products: odd };
  const variants = [null, { values: ['S'] }, { values: ['M'], product }];
  answers.articles = {
    success: true,
    articles: [
      { id: 6, name: 501 },
      { id: 5, name: 'Футболка', variants },
    ],
  };

  await sync.syncLoyaltyMembersFromServer();
  await sync.syncCustomersFromServer();
  await sync.syncCashiersFromServer();
  await sync.syncShiftSalesFromServer();
  await sync.syncQuickProductsFromServer();
  await sync.syncArticlesFromServer();
  // Each list reports one event with the number of its unusable rows, not one event per row. The
  // articles give 3: article 6, whose name is a number, and the two variants of article 5 that
  // have no product.
  expect(till.events().map(({ stage, rows }) => `${stage} ${rows}`)).toEqual([
    'members_rows 2',
    'customers_rows 2',
    'cashiers_rows 2',
    'shift_sales_rows 2',
    'quick_products_rows 2',
    'articles_rows 3',
  ]);
  // The card code and the phone number must lead to the same member. The phone is found by its
  // last ten digits, although the row contains eleven.
  for (const code of ['2000000000015', '7011112233']) {
    expect(await database.getLoyaltyMemberByCode(code)).toMatchObject({ card_code: '2000000000015' });
  }
  expect(await database.getSalesHistory()).toMatchObject([{ server_sale_id: 50 }]);
  // The lowest price is taken from the one variant that is left, which costs 900.
  expect((await database.getArticles()).items).toMatchObject([{ id: 5, price_min: 900 }]);
  expect((await database.getArticleVariants(5))?.variants).toMatchObject([
    { product: { barcode: '4870204391510' } },
  ]);

  // If no row is usable, the old list stays, because it is better than none.
  answers['loyalty-members'] = { success: true, members: odd };
  // This differs from a programme that is switched off: there an empty list is stored on purpose,
  // here a list with rows yields nothing usable and counts as a failure.
  expect(await sync.syncLoyaltyMembersFromServer()).toMatchObject({ success: false });
  expect(await database.getLoyaltyMembersCount()).toBe(1);
});
