/** What the cashier changes in the open receipt: quantities, lines, prices, discounts. */
import { expect, test } from 'vitest';
import { line, product } from './goods.ts';
import type { ServerAnswer, Till } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

/** With `window.allow()` in place of a PIN. */
async function openTill(
  lines: object[],
  storeSettings: object = {},
  server: Record<string, ServerAnswer> = {},
): Promise<Till> {
  const till = await tills.open('online', { data: { storeSettings }, server });
  await till.run(`
    cart = ${JSON.stringify(lines)}; renderCart();
    window.requireAdminAuth = (action, details, done) => {
      spied.push([action, details]);
      window.allow = () => done({ admin_id: 5 });
    };
    window.logCancelledItem = async (line, reason, admin) =>
      void spied.push([line.name, reason, admin?.admin_id ?? null]);`);
  return till;
}

const cartProductIds = (till: Till) => till.run('cart.map((line) => line.product_id)');

test('plus and minus move by one, or by a tenth of what is weighed', async () => {
  const till = await openTill([], { pos_block_sale_without_stock: true });
  const packNotice = 'Маркированный товар: одна пачка — один скан. Отсканируйте следующую пачку';
  const bagNotice = 'Отсканируйте следующий пакет, а этот убирает «УДАЛИТЬ»';
  const cases: [object, number, number, string?][] = [
    [{ quantity: 2 }, 3, 1],
    [{ quantity: 1 }, 2, 1],
    [{ quantity: 1.25, unit: 'кг' }, 1.35, 1.15],
    [{ quantity: 0.05, unit: 'кг' }, 0.15, 0.001],
    [{ mark_code: 'A' }, 1, 1, packNotice],
    [{ mark_code: 'A', unit: 'л' }, 1.1, 0.9],
    [{ quantity: 0.5, unit: 'кг', is_labelled: true }, 0.5, 0.5, bagNotice],
    // What binary fractions make of it is 0.30000000000000004.
    [{ quantity: 0.2, unit: 'кг' }, 0.3, 0.1],
    [{ quantity: 2, stock_quantity: 3 }, 3, 1],
    [{ quantity: 3, stock_quantity: 3 }, 3, 2, 'Недостаточно остатка «Товар 1»: доступно 3 шт.'],
    [{ quantity: 3, stock_quantity: null }, 4, 2],
  ];
  for (const [more, plus, minus, refusal] of cases) {
    const quantityAfter = (action: string) =>
      till.run(`
        document.querySelectorAll('.toast').forEach((toast) => toast.remove());
        cart = [${JSON.stringify(line(1, more))}]; selectedIndex = 0; ${action}(); cart[0].quantity`);
    expect(await quantityAfter('decreaseQuantity'), JSON.stringify(more)).toBe(minus);
    expect(await quantityAfter('increaseQuantity'), JSON.stringify(more)).toBe(plus);
    expect(new Set(await till.toasts())).toEqual(new Set(refusal ? [refusal] : []));
  }
});

test('ticked lines go before the selected one, and every removal is logged', async () => {
  const till = await openTill([line(1, { selected: true }), line(2), line(3, { selected: true }), line(4)]);
  await till.run('selectAll.checked = true; selectedIndex = 1; deleteSelected()');
  expect(await cartProductIds(till)).toEqual([2, 4]);
  expect(await till.run('[selectedIndex, selectAll.checked]')).toEqual([0, false]);
  expect(await till.toasts()).toEqual(['Удалено: Товар 1, Товар 3']);
  await till.run('selectedIndex = 1; deleteSelected()');
  expect(await till.toasts()).toEqual(['Удалено: Товар 4']);
  expect(await till.run('selectedIndex')).toBe(0);
  expect(await till.spied()).toEqual(
    ['Товар 1', 'Товар 3', 'Товар 4'].map((name) => [name, 'Удалено из корзины', null]),
  );
});

test('a deletion names each product once, with the packs that are gone', async () => {
  const deletedLines = [
    line(1, { mark_code: 'A' }),
    line(1, { mark_code: 'B' }),
    // Of a weighed bag its weight is no number of packs.
    line(2, { unit: 'кг', quantity: 2, is_labelled: true }),
    line(3, { quantity: 12 }),
    line(4, { quantity: 5 }),
    line(5),
  ];
  const till = await openTill(deletedLines.map((one) => ({ ...one, selected: true })));
  await till.run('deleteSelected()');
  expect(await till.toasts()).toEqual(['Удалено: Товар 1 × 2, Товар 2, Товар 3 × 12 и ещё 6']);
});

test.each([
  ['deleteSelected()', 'delete_item', []],
  ['openChangePriceModal(0)', 'change_price', ['changePriceModal']],
  ['openItemDiscountModal(0)', 'apply_discount_item', ['itemDiscountModal']],
  ['openCartDiscountModal()', 'apply_discount_cart', ['cartDiscountModal']],
])('where the shop wants it, %s waits for an administrator', async (call, action, opened) => {
  const till = await openTill([line(1)], { pos_require_admin_for_actions: true, pos_allow_discount: true });
  await till.run(`selectedIndex = 0; ${call}`);
  expect([await cartProductIds(till), await till.openWindows()]).toEqual([[1], []]);
  expect(await till.spied(action)).toHaveLength(1);
  await till.run('allow()');
  expect([await cartProductIds(till), await till.openWindows()]).toEqual([
    opened.length > 0 ? [1] : [],
    opened,
  ]);
});

test('what an administrator allowed stays with its line while scans come in', async () => {
  const till = await openTill([line(1), line(2), line(3)], {
    pos_require_admin_for_actions: true,
    pos_allow_discount: true,
    pos_allow_price_edit: true,
  });
  await till.run('selectedIndex = 0; deleteSelected(); deleteSelected()');
  expect(await cartProductIds(till)).toEqual([1, 2, 3]);
  await till.run(`addToCart(${JSON.stringify(product(4))}); allow()`);
  expect(await cartProductIds(till)).toEqual([2, 3, 4]);
  expect(await till.run('cart[selectedIndex].product_id')).toBe(4);
  expect(await till.spied('Товар 1')).toEqual([['Товар 1', 'Удалено из корзины', 5]]);

  await till.run(
    `openChangePriceModal(1); cart.shift(); allow(); changePriceNumpadPress('7'); applyChangePrice()`,
  );
  await till.run(
    `openItemDiscountModal(0); cart.unshift(cart.pop()); allow(); discountNumpadPress('9', 'item')`,
  );
  await till.run('applyItemDiscount()');
  expect(await till.run('cart.map((line) => [line.product_id, line.price])')).toEqual([
    [4, 100],
    [3, 7],
  ]);
  expect(await till.run('itemDiscounts')).toEqual({ 3: 9 });
});

test('a new price holds at once, and the cashier learns when the shop did not take it', async () => {
  const till = await openTill(
    [line(1, { price: 0 }), line(2)],
    { pos_allow_price_edit: true },
    { '/api/pos/update-price/1': { body: { success: true } }, '/api/pos/update-price/2': { status: 403 } },
  );
  const changePrice = (index: number, keys: string) =>
    till.run(`openChangePriceModal(${index});
      for (const key of '${keys}') changePriceNumpadPress(key);
      applyChangePrice()`);
  await changePrice(0, '0.00');
  expect(await till.toasts()).toEqual(['Цена должна быть больше 0']);
  await changePrice(0, '150.5');
  expect(await till.openWindows()).toEqual([]);
  expect(till.asked.at(-1)).toMatchObject({ path: '/api/pos/update-price/1', body: { sale_price: 150.5 } });
  expect(await till.run('payBtn.disabled')).toBe(false);
  await changePrice(1, '90');
  // The next customer's may be found on this computer.
  expect(await till.hostCalls('upsertProductsOffline')).toEqual([[[{ id: 1, price: 150.5 }]]]);
  expect(await till.toasts()).toEqual([
    'Цена должна быть больше 0',
    'Цена обновлена',
    'Цена изменена только в этом чеке: сервер её не принял',
  ]);
});

test('a new price holds for every pack of its product, and a universal one for its own line alone', async () => {
  const markedPack = (markCode: string) => line(1, { mark_code: markCode });
  const universalLine = (price: number) => line(9, { price, is_universal: true });
  const loose = line(0, { product_id: null });
  const till = await openTill(
    [markedPack('A'), line(2), markedPack('B'), universalLine(50), universalLine(70), loose, loose],
    {
      pos_allow_price_edit: true,
    },
  );
  for (const index of [0, 3, 5])
    await till.run(`openChangePriceModal(${index}); changePriceNumpadPress('8'); applyChangePrice()`);
  expect(await till.run('cart.map((line) => line.price)')).toEqual([8, 100, 8, 8, 70, 8, 100]);
});

test('discounts on the receipt and on a product keep each other out', async () => {
  const till = await openTill([line(1, { price: 1999 }), line(2, { price: 1001 })], {
    pos_allow_discount: true,
    pos_max_discount_percent: 15,
  });
  await till.run(
    `openCartDiscountModal(); discountNumpadPress('1', 'cart'); discountNumpadPress('0', 'cart')`,
  );
  expect(await till.text('cartDiscountPreview')).toBe('−299 ₸ → итого: 2 701 ₸');
  await till.run('applyCartDiscount(); openItemDiscountModal(0)');
  expect(await till.text('cartDiscountRow')).toBe('Скидка 10%: −299 ₸');
  expect(await till.toasts()).toEqual(['Сначала уберите скидку на весь чек']);

  await till.run(`resetDiscounts(); renderCart(); openItemDiscountModal(0);
    for (const key of '20') discountNumpadPress(key, 'item')`);
  expect(await till.text('itemDiscountPreview')).toBe('Не больше 15% → итого: 1 700 ₸');
  await till.run(`closeItemDiscountModal(); openItemDiscountModal(0)`);
  expect(await till.text('itemDiscountPreview')).toBe('');
  await till.run(`for (const key of '20') discountNumpadPress(key, 'item'); applyItemDiscount()`);
  expect(await till.run('itemDiscounts')).toEqual({ 1: 15 });
  expect((await till.toasts()).at(-1)).toBe('Записана скидка 15%: больше нельзя');
  expect(await till.run('discountBtn.title')).toBe('Есть скидки на отдельные товары');
  await till.run('openCartDiscountModal()');
  expect(await till.toasts()).toContain('Сначала уберите скидки с отдельных товаров');

  // An emptied field takes the discount away; a promotion needs none.
  await till.run(`openItemDiscountModal(0); itemDiscountInput.value = ''; applyItemDiscount()`);
  expect(await till.run('itemDiscounts')).toEqual({});
  await till.run(`cart[0].promo = { percent: 5, name: '' }; openItemDiscountModal(0)`);
  expect(await till.toasts()).toContain('На товар действует акция (−5%). Ручная скидка недоступна.');
  expect(await till.openWindows()).toEqual([]);
});

test.each(['cartDiscountPercent = 20', 'itemDiscounts = { 1: 20 }'])(
  'an emptied receipt leaves nothing to the next customer: %s',
  async (discount) => {
    const till = await openTill([line(1), line(2)], { pos_allow_discount: true });
    await till.run(
      `loyaltyMember = { id: 4, name: 'Асель' }; ${discount}; selectedIndex = 1; deleteSelected()`,
    );
    expect(await till.toasts()).toEqual(['Удалено: Товар 2']);
    await till.run('deleteSelected()');
    expect(await till.toasts()).toEqual(['Удалено: Товар 1', 'Клиент снят с чека', 'Скидка снята с чека']);
    await till.run(`addToCart(${JSON.stringify(product(1))})`);
    expect([await till.text('totalAmount'), await till.run('loyaltyMember')]).toEqual(['100 ₸', null]);
  },
);

test('a discount of a product ends with its last line, and is shown for all of them', async () => {
  const cap = line(1, { price: 1000 });
  const till = await openTill([cap, line(2), cap], { pos_allow_discount: true, universal_product_id: 99 });
  await till.run(`openItemDiscountModal(0); for (const key of '30') discountNumpadPress(key, 'item')`);
  expect(await till.text('itemDiscountPreview')).toBe('−600 ₸ → итого: 1 400 ₸');
  await till.run('applyItemDiscount(); selectedIndex = 0; deleteSelected()');
  expect(await till.run('getCartTotal()')).toBe(800);
  await till.run('selectedIndex = 1; deleteSelected()');
  expect(await till.toasts()).toEqual(['Удалено: Товар 1', 'Скидка снята: Товар 1']);
  await till.run(`addToCart(${JSON.stringify(product(1, { price: 1000 }))})`);
  expect([await till.run('getCartTotal()'), await till.run('itemDiscounts')]).toEqual([1100, {}]);

  // What is sold at a typed price is no product: its lines have nothing in common.
  await till.run(`cart = ${JSON.stringify([50, 70].map((price) => line(99, { price, is_universal: true })))};
    openItemDiscountModal(1); discountNumpadPress('9', 'item')`);
  expect(await till.text('itemDiscountPreview')).toBe('−6 ₸ → итого: 64 ₸');
});

test('a discount that was given for a flaw is told when the product’s next piece or bag gets it, too', async () => {
  const tomatoes = { name: 'Помидоры', unit: 'кг' };
  const till = await openTill(
    [
      line(1, { ...tomatoes, quantity: 1.4 }),
      line(1, { ...tomatoes, quantity: 0.5, is_labelled: true }),
      line(2),
    ],
    { pos_allow_discount: true, pos_ask_weight_on_add: true },
  );
  await till.run(`openItemDiscountModal(1); discountNumpadPress('9', 'item')`);
  expect(await till.text('itemDiscountProduct')).toBe('Помидоры, 1.9 кг');
  await till.run('applyItemDiscount()');
  const addBagScript = (more = {}) => `addToCart(${JSON.stringify(product(1, { ...tomatoes, ...more }))})`;
  const told = ['Скидка 9% действует и на это: Помидоры'];
  const ways: [string, string[]][] = [
    [addBagScript({ weight_from_barcode: 0.3 }), told],
    [`${addBagScript()}; setQtyValue(0.2)`, []],
    ['applyQuantity()', told],
    ['selectedIndex = 0; increaseQuantity(); increaseQuantity()', told],
    ['decreaseQuantity()', []],
    [`addToCart(${JSON.stringify(product(2))})`, []],
  ];
  for (const [way, expected] of ways) {
    await till.run(`document.querySelectorAll('.toast').forEach((toast) => toast.remove()); ${way}`);
    expect(
      (await till.toasts()).filter((text) => text.startsWith('Скидка')),
      way,
    ).toEqual(expected);
  }
  expect(await till.run('cart.map((own) => own.quantity)')).toEqual([1.7, 0.5, 2, 0.3]);
});

test('a discount that is typed while its receipt is being parked is not the next customer’s', async () => {
  const till = await openTill([line(1)], { pos_allow_discount: true });
  await till.run(`openCartDiscountModal(); discountNumpadPress('9', 'cart'); cart = []; applyCartDiscount()`);
  expect(await till.run('cartDiscountPercent')).toBe(0);
  // Nor is the next one told of a cut that nobody has made.
  await till.run(`cart = [${JSON.stringify(line(1))}]; openItemDiscountModal(0);
    for (const key of '200') discountNumpadPress(key, 'item'); cart = []; applyItemDiscount()`);
  expect([await till.run('itemDiscounts'), await till.toasts()]).toEqual([{}, []]);
  // One that is given before the first product is meant for what comes, and seen over the change of the sale before.
  await till.run(`showLastSale(1000, 520);
    openCartDiscountModal(); discountNumpadPress('9', 'cart'); applyCartDiscount()`);
  expect(await till.page.innerText('.totals')).toMatch(/ИТОГО\s+Скидка 9%/);
  // Its customer may leave without one.
  await till.run('deleteSelected()');
  expect([await till.run('cartDiscountPercent'), await till.isShown('cartDiscountRow')]).toEqual([0, false]);
});

test('prices and percents are typed on the keyboard too, and a scan over their windows is still a scan', async () => {
  const till = await openTill([line(1)], {
    pos_allow_price_edit: true,
    pos_allow_discount: true,
    universal_product_id: 99,
  });
  await till.run('openUniversalProductModal()');
  for (const key of ['1', '2', '0']) {
    await till.page.getByRole('button', { name: key, exact: true }).click();
  }
  // The scanner's Enter neither presses the key that was touched last nor adds the product.
  const codes = ['4870004110251', 'A-17', '251'];
  for (const code of codes) {
    await till.pass(400);
    await till.scan(code);
    expect(await till.value('universalPriceInput')).toBe('120');
  }
  const productLookups = () => till.asked.filter(({ path }) => path.startsWith('/api/pos/product/'));
  await expect.poll(() => productLookups().map(({ path }) => path.split('/').at(-1))).toEqual(codes);
  await till.pass(400);
  await till.type('7,5');
  await till.press('Backspace');
  await till.press('Enter');
  await till.run('openChangePriceModal(0)');
  await till.type('80');
  await till.press('Enter');
  await till.run('openItemDiscountModal(0)');
  await till.type('10');
  await till.press('Enter');
  expect(await till.run('[cart.map((own) => own.price), itemDiscounts]')).toEqual([[80, 7], { 1: 10 }]);
  expect(await till.openWindows()).toEqual([]);
});
