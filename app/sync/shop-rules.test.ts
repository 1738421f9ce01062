/**
 * A rule that the shop has switched off must be off at the till after the next sync, whatever value the
 * server sends for "off".
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { hashPin } from '../../practice-shop/pins.ts';
import type { Product } from '../records/product.ts';
import type { ShopRules } from '../records/shop-rules.ts';
import { createTestTill, type TestTill } from './test-till.ts';

/**
 * All tests share this till, and its database keeps what earlier tests have synced. Each test must
 * therefore first set the state that it wants to see change.
 */
let till: TestTill;
beforeAll(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  till = await createTestTill();
  till.answers['products/hash'] = { success: false };
});
afterAll(() => till.close());

/**
 * It has none of the optional fields, so a promotion or a mark on it can come only from what a
 * test adds.
 */
const bread: Product = { id: 1, name: 'Нан', barcode: '487001', price: 180, unit: 'шт.' };

/**
 * The requests whose answers contain rules. Each function prepares the server's answer and starts the sync
 * that requests it.
 */
const syncsWithRules = {
  connect: (rules: object) => {
    till.answers.connect = { success: true, ...rules };
    return till.link.checkConnection();
  },
  catalogue: (rules: object) => {
    // `rules` is spread last, so a test can also replace the default `products` with its own. The
    // delta and the bank accounts work in the same way.
    till.answers.products = { success: true, products: [bread], ...rules };
    return till.sync.syncProductsFromServer();
  },
  delta: (rules: object) => {
    till.answers['products/incremental'] = { success: true, is_incremental: true, products: [], ...rules };
    return till.sync.smartSyncProducts();
  },
  banks: (rules: object) => {
    till.answers['bank-accounts'] = { success: true, accounts: [{ id: 1, name: 'Основной' }], ...rules };
    return till.sync.syncBankAccountsFromServer();
  },
  stock: (rules: object) => {
    till.answers.stock = { success: true, ...rules };
    return till.sync.syncStock();
  },
  // This answer carries the loyalty rule under the name `settings`, so the value has to be moved
  // there.
  members: ({ loyalty: settings }: Record<string, unknown>) => {
    till.answers['loyalty-members'] = { success: true, members: [], settings };
    return till.sync.syncLoyaltyMembersFromServer();
  },
};

const loyalty = { enabled: true, default_bonus_percent: 3 };
const OFF_VALUES = [false, 0, null];

/**
 * `by` names the requests that can change the rule. `on` and `off` are the values that the till
 * must report, whichever of the `sent` values has arrived.
 */
interface RuleCase {
  by: (keyof typeof syncsWithRules)[];
  on: unknown;
  off: unknown;
  /**
   * All values that mean "off". `undefined` stands for an answer without the rule. If `undefined` is not in
   * this list, such an answer must not change the rule.
   */
  sent: unknown[];
  /**
   * The rule's name in the server's answer, if the till uses another one.
   */
  sentAs?: string;
}
/**
 * `undefined` is not among the values, so an answer that leaves out such a switch must keep it on.
 */
const switchRule: RuleCase = { by: ['connect'], on: true, off: false, sent: OFF_VALUES };
/**
 * Here a missing value does mean "off": the percentage returns to 0 and the name to its default.
 */
const feeRule: Omit<RuleCase, 'on' | 'off'> = { by: ['catalogue', 'delta'], sent: [undefined, null, ''] };

/**
 * The `Record` type demands an entry for each key of `ShopRules`, so a new rule without a case
 * fails the type check.
 */
const rules: Record<keyof ShopRules, RuleCase> = {
  ofd_provider: { by: ['connect'], on: 'webkassa', off: 'none', sent: ['none', '', null] },
  webkassa_enabled: switchRule,
  rekassa_enabled: switchRule,
  ofd_fiscal_mode: { by: ['connect'], on: 'card', off: 'all', sent: ['all', null] },
  pos_rounding_mode: { by: ['connect'], on: '5up', off: 'none', sent: ['none', null] },
  debt_sales_enabled: { ...switchRule, sent: [false] },
  pos_quick_weighted_separate_lines: switchRule,
  pos_ask_weight_on_add: switchRule,
  pos_liter_quick_qty: { by: ['connect'], on: 0.5, off: 0, sent: [0, null] },
  multi_cashier_enabled: switchRule,
  pos_require_admin_for_actions: switchRule,
  universal_product_enabled: { ...switchRule, sent: [false] },
  universal_product_id: { by: ['connect'], on: 7, off: null, sent: [0, null] },
  split_bank_accounts: { ...switchRule, by: ['banks'], sentAs: 'split_enabled' },
  pos_block_sale_without_stock: { ...switchRule, by: ['connect', 'catalogue', 'stock'] },
  service_fee_enabled: { ...switchRule, by: ['catalogue', 'delta'] },
  service_fee_percent: { ...feeRule, on: 12.5, off: 0 },
  service_fee_name: { ...feeRule, on: 'Чаевые', off: 'Обслуживание' },
  loyalty: {
    by: ['connect', 'catalogue', 'delta', 'members'],
    on: loyalty,
    off: { ...loyalty, enabled: false },
    sent: [{ ...loyalty, enabled: false }],
  },
};

test.each(Object.entries(rules))(
  'the till switches the rule %s on and off with the shop',
  async (name, { by, on, off, sent, sentAs }) => {
    const readRule = async () => (await till.handlers['get-store-settings']())[name as keyof ShopRules];
    // True for `service_fee_name` and `service_fee_percent`, but not for `service_fee_enabled`.
    // Their answers also switch the fee itself on, so that the tested value alone decides the
    // result.
    const isOfFee = /^service_fee_[np]/.test(name);
    for (const way of by) {
      const syncRule = (value?: unknown) =>
        syncsWithRules[way]({ ...(isOfFee && { service_fee_enabled: true }), [sentAs ?? name]: value });
      // The rule is switched on again before each value. For `pos_liter_quick_qty`, the till gets
      // 0.5, then an answer without the rule, and must still report 0.5. Then it gets 0 and must
      // report 0. The same round follows with null, which must also give 0.
      for (const value of sent) {
        await syncRule(on);
        // This is left out where a missing value means "off", because it would switch the rule off
        // before the check.
        if (!sent.includes(undefined)) await syncRule();
        expect(await readRule(), `${way}: on`).toEqual(on);
        await syncRule(value);
        expect(await readRule(), `${way}: ${value}`).toEqual(off);
      }
    }
  },
);

test('old weight stickers are read only while the shop allows them', async () => {
  // The first seven digits of the sticker, 2960357, differ from this barcode in the second digit,
  // so a plain comparison of barcodes would not find the cheese.
  const cheese = { ...bread, barcode: '2760357' };
  const findProductBySticker = () => till.handlers['get-product-by-barcode-offline']('2960357012505');
  for (const way of ['catalogue', 'delta'] as const) {
    for (const pos_vorlan_legacy_scan of [true, false]) {
      await syncsWithRules[way]({ products: [cheese], pos_vorlan_legacy_scan });
      // The second answer does not mention the rule, so the till must keep the last value, both
      // true and false.
      await syncsWithRules[way]({ products: [cheese] });
      expect(Boolean((await findProductBySticker()).product), way).toBe(pos_vorlan_legacy_scan);
    }
  }
});

const readBread = async () => (await till.handlers['get-product-by-barcode-offline'](bread.barcode)).product!;

test.each<[keyof Product, unknown]>([
  ['promo', { percent: 10, name: 'Неделя хлеба' }],
  ['service_fee', true],
  ['is_universal', true],
  ['quick_added', true],
  ['is_bundle', true],
  ['is_weight_product', true],
  // A field that this program does not know.
  ['no_discount', true],
])('the till switches the field %s of a product on and off with the shop', async (field, on) => {
  for (const way of ['catalogue', 'delta'] as const) {
    // Unlike most shop rules, a field that is missing from a product counts as "off", hence the
    // `undefined`. Both kinds of download must replace the stored product and not merge the old
    // field into it.
    for (const value of [undefined, ...OFF_VALUES]) {
      await syncsWithRules[way]({ products: [{ ...bread, [field]: on }] });
      expect(Boolean((await readBread())[field]), `${way}: on`).toBe(true);
      await syncsWithRules[way]({ products: [{ ...bread, [field]: value }] });
      expect(Boolean((await readBread())[field]), `${way}: ${value}`).toBe(false);
    }
  }
});

test.each<[string, object]>([
  ['is over', { promotions_enabled: true, promotions: [] }],
  ['has no list any more', { promotions_enabled: true }],
  [
    'is for other goods',
    { promotions_enabled: true, promotions: [{ percent: 5, name: 'Скидка', product_ids: [2] }] },
  ],
  ...OFF_VALUES.map(
    (value) => [`is off with all others (${value})`, { promotions_enabled: value }] as [string, object],
  ),
])('a promotion of the shop that %s lowers no price', async (_, ended) => {
  // The id is a string here, while the bread has the number 1. The promotion must apply all the
  // same.
  const promotions = [{ percent: 5, name: 'Скидка', product_ids: ['1'] }];
  for (const way of ['catalogue', 'delta'] as const) {
    await syncsWithRules[way]({ products: [bread], promotions_enabled: true, promotions });
    expect((await readBread()).promo, way).toEqual({ percent: 5, name: 'Скидка' });
    // A product's own `promo: null` must leave it without a promotion.
    await syncsWithRules[way]({ products: [{ ...bread, promo: null }] });
    expect((await readBread()).promo, `${way}: not for this one`).toBeNull();
    await syncsWithRules[way]({ products: [bread], ...ended });
    expect((await readBread()).promo, way).toBeNull();
  }
});

test('products can be sold at any time again after the shop has removed a time restriction', async () => {
  const ban = { id: 1, name: 'Алкоголь', time_start: '23:00', time_end: '08:00', product_ids: [1] };
  for (const way of ['catalogue', 'delta'] as const) {
    // A missing list lifts the ban just like null or an empty one. The ban is sent again before
    // each of them, so each has something to remove.
    for (const lifted of [{}, { category_restrictions: null }, { category_restrictions: [] }]) {
      await syncsWithRules[way]({ category_restrictions: [ban] });
      expect(await till.handlers['get-category-restrictions'](), way).toEqual([ban]);
      await syncsWithRules[way](lifted);
      expect(await till.handlers['get-category-restrictions'](), way).toEqual([]);
    }
  }
});

test('people and bank accounts that the server no longer lists are deleted, and an old PIN stops working', async () => {
  const { answers, database, sync } = till;
  const makePerson = (id: number, pin: string) => ({ id, name: `${id}`, pin_hash: hashPin(pin) });
  const makeAdmin = (id: number, pin: string) => ({ ...makePerson(id, pin), role: 'admin' });
  const isCashierPinRight = async (id: number, pin: string) =>
    (await database.verifyCashierPin(id, pin)).success;
  // An administrator is looked up by the PIN alone, without an id. The PIN of a deleted one must
  // therefore match nobody.
  const isAdminPinRight = async (pin: string) =>
    (await database.verifyAdminPinOffline(pin, 'refund', {}, null)).success;
  // The first row tells whether the PIN of cashier 1, the old PIN of cashier 2 and the new PIN of
  // cashier 2 work. The second row does the same for administrators 8 and 9.
  const checkAllPins = async () => [
    [
      await isCashierPinRight(1, '1111'),
      await isCashierPinRight(2, '2222'),
      await isCashierPinRight(2, '3333'),
    ],
    [await isAdminPinRight('8888'), await isAdminPinRight('9999')],
  ];
  const path = 'cashiers-offline';
  answers[path] = {
    success: true,
    cashiers: [makePerson(1, '1111'), makePerson(2, '2222')],
    admin_authorizers: [makeAdmin(8, '8888'), makeAdmin(9, '9999')],
  };
  await sync.syncCashiersFromServer();
  expect(await checkAllPins()).toEqual([
    [true, true, false],
    [true, true],
  ]);
  // Cashier 1 and administrator 8 are gone, and cashier 2 has a new PIN. So 1111, 2222 and 8888
  // must fail, while 3333 and 9999 work.
  answers[path] = {
    success: true,
    cashiers: [makePerson(2, '3333')],
    admin_authorizers: [makeAdmin(9, '9999')],
  };
  await sync.syncCashiersFromServer();
  expect(await checkAllPins()).toEqual([
    [false, false, true],
    [false, true],
  ]);

  // The second list lacks account 1. The exact comparison fails if the till only adds accounts and
  // keeps the old one.
  for (const accounts of [[{ id: 1 }, { id: 2 }], [{ id: 2 }]]) {
    await syncsWithRules.banks({ split_enabled: true, accounts });
    expect(await database.getBankAccounts()).toEqual(accounts);
  }
});
