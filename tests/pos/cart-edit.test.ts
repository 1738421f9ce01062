/** What the cashier changes in the open receipt: quantities, lines, prices, discounts. */
import { expect, test } from 'vitest';
import { line, product } from './goods.ts';
import type { ServerAnswer, Till } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * Each test opens its own till through this, so receipts and settings don't carry over from one
 * test to the next.
 */
const tills = useTills();

/** `window.allow()` replaces the administrator's PIN on this till. */
async function openTill(
  lines: object[],
  storeSettings: object = {},
  server: Record<string, ServerAnswer> = {},
): Promise<Till> {
  // The settings must be there when the till opens, while the receipt is put into the running page
  // afterwards.
  const till = await tills.open('online', { data: { storeSettings }, server });
  // A request for an administrator is only noted, and its callback is kept in `allow`. So a test
  // can change the receipt before it gives permission as administrator 5. A second request
  // replaces the kept callback. Logged deletions go to the same list, with null in place of the
  // administrator if none was asked.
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

test('plus and minus change the quantity by 1, or by 0.1 for weighed goods', async () => {
  // With this setting the stock limits the quantity. It makes the case with 3 of 3 refuse the
  // plus, while an unknown stock of null refuses nothing.
  const till = await openTill([], { pos_block_sale_without_stock: true });
  const packNotice = 'Маркированный товар: одна пачка — один скан. Отсканируйте следующую пачку';
  const bagNotice = 'Отсканируйте следующий пакет, а этот убирает «УДАЛИТЬ»';
  // Each case holds what is special about the line, the quantity after plus, the quantity after
  // minus, and the notice if plus is refused. Minus stops at 1 for pieces and at 0.001 for weighed
  // goods: 0.05 − 0.1 would be negative, so 0.001 remains.
  const cases: [object, number, number, string?][] = [
    [{ quantity: 2 }, 3, 1],
    [{ quantity: 1 }, 2, 1],
    [{ quantity: 1.25, unit: 'кг' }, 1.35, 1.15],
    [{ quantity: 0.05, unit: 'кг' }, 0.15, 0.001],
    [{ mark_code: 'A' }, 1, 1, packNotice],
    [{ mark_code: 'A', unit: 'л' }, 1.1, 0.9],
    [{ quantity: 0.5, unit: 'кг', is_labelled: true }, 0.5, 0.5, bagNotice],
    // Without rounding, 0.2 + 0.1 would give 0.30000000000000004.
    [{ quantity: 0.2, unit: 'кг' }, 0.3, 0.1],
    [{ quantity: 2, stock_quantity: 3 }, 3, 1],
    [{ quantity: 3, stock_quantity: 3 }, 3, 2, 'Недостаточно остатка «Товар 1»: доступно 3 шт.'],
    [{ quantity: 3, stock_quantity: null }, 4, 2],
  ];
  for (const [more, plus, minus, refusal] of cases) {
    // Builds the line anew for each action, so plus doesn't start from the result of minus. It
    // also removes the old notices first.
    const quantityAfter = (action: string) =>
      till.run(`
        document.querySelectorAll('.toast').forEach((toast) => toast.remove());
        cart = [${JSON.stringify(line(1, more))}]; selectedIndex = 0; ${action}(); cart[0].quantity`);
    // Minus has to come first, because the notices compared below are those of the last action,
    // and the refusals in the list belong to plus.
    expect(await quantityAfter('decreaseQuantity'), JSON.stringify(more)).toBe(minus);
    expect(await quantityAfter('increaseQuantity'), JSON.stringify(more)).toBe(plus);
    // Sets ignore repeated notices, so only the wording counts here, not the number.
    expect(new Set(await till.toasts())).toEqual(new Set(refusal ? [refusal] : []));
  }
});

test('"УДАЛИТЬ" deletes the ticked lines, otherwise the selected one, and logs each deletion', async () => {
  const till = await openTill([line(1, { selected: true }), line(2), line(3, { selected: true }), line(4)]);
  await till.run('selectAll.checked = true; selectedIndex = 1; deleteSelected()');
  expect(await cartProductIds(till)).toEqual([2, 4]);
  // Product 2 has moved from index 1 to 0 and the selection has moved with it. The box for all
  // lines is cleared, since no ticked line is left.
  expect(await till.run('[selectedIndex, selectAll.checked]')).toEqual([0, false]);
  expect(await till.toasts()).toEqual(['Удалено: Товар 1, Товар 3']);
  // Now nothing is ticked, so the selected product 4 goes. Its index 1 no longer exists
  // afterwards, and the selection falls back to 0.
  await till.run('selectedIndex = 1; deleteSelected()');
  expect(await till.toasts()).toEqual(['Удалено: Товар 4']);
  expect(await till.run('selectedIndex')).toBe(0);
  // Each deleted line has its own log entry, in the order of deletion. The null shows that no
  // administrator was needed.
  expect(await till.spied()).toEqual(
    ['Товар 1', 'Товар 3', 'Товар 4'].map((name) => [name, 'Удалено из корзины', null]),
  );
});

test('the notice about a deletion names each product once, with the number of packs', async () => {
  const deletedLines = [
    line(1, { mark_code: 'A' }),
    line(1, { mark_code: 'B' }),
    // The weight of a bag is not a number of packs.
    line(2, { unit: 'кг', quantity: 2, is_labelled: true }),
    line(3, { quantity: 12 }),
    line(4, { quantity: 5 }),
    line(5),
  ];
  const till = await openTill(deletedLines.map((one) => ({ ...one, selected: true })));
  await till.run('deleteSelected()');
  // Two marked packs of product 1 are two lines, but they are named once with × 2. Only three
  // products are named. The rest is counted in pieces: 5 of product 4 and 1 of product 5 make 6.
  expect(await till.toasts()).toEqual(['Удалено: Товар 1 × 2, Товар 2, Товар 3 × 12 и ещё 6']);
});

test.each([
  ['deleteSelected()', 'delete_item', []],
  ['openChangePriceModal(0)', 'change_price', ['changePriceModal']],
  ['openItemDiscountModal(0)', 'apply_discount_item', ['itemDiscountModal']],
  ['openCartDiscountModal()', 'apply_discount_cart', ['cartDiscountModal']],
])('if the shop requires it, %s waits for an administrator', async (call, action, opened) => {
  const till = await openTill([line(1)], { pos_require_admin_for_actions: true, pos_allow_discount: true });
  await till.run(`selectedIndex = 0; ${call}`);
  // Before the permission, the line is still there and no window has opened.
  expect([await cartProductIds(till), await till.openWindows()]).toEqual([[1], []]);
  expect(await till.spied(action)).toHaveLength(1);
  await till.run('allow()');
  // Deleting opens no window but empties the receipt. The other three actions open their window
  // and leave the line alone.
  expect([await cartProductIds(till), await till.openWindows()]).toEqual([
    opened.length > 0 ? [1] : [],
    opened,
  ]);
});

test('an allowed action changes the line that it was requested for, even if the receipt has changed meanwhile', async () => {
  const till = await openTill([line(1), line(2), line(3)], {
    pos_require_admin_for_actions: true,
    pos_allow_discount: true,
    pos_allow_price_edit: true,
  });
  // The button is pressed twice before the administrator answers. The permission must still delete
  // only product 1, and not the line that moves up into its place.
  await till.run('selectedIndex = 0; deleteSelected(); deleteSelected()');
  expect(await cartProductIds(till)).toEqual([1, 2, 3]);
  // The added product 4 becomes the selected line. It moves from index 3 to 2 when product 1 goes,
  // and the selection must follow it.
  await till.run(`addToCart(${JSON.stringify(product(4))}); allow()`);
  expect(await cartProductIds(till)).toEqual([2, 3, 4]);
  expect(await till.run('cart[selectedIndex].product_id')).toBe(4);
  // The deletion is logged once, with the administrator who allowed it.
  expect(await till.spied('Товар 1')).toEqual([['Товар 1', 'Удалено из корзины', 5]]);

  // The request is for product 3 at index 1. Removing the first line moves it to index 0, so a
  // remembered index would give the new price to product 4.
  await till.run(
    `openChangePriceModal(1); cart.shift(); allow(); changePriceNumpadPress('7'); applyChangePrice()`,
  );
  // Now product 3 is at index 0 when the discount is requested, and moving the last line to the
  // front puts product 4 there instead.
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

test('a changed price applies immediately, and the cashier is told if the server has refused it', async () => {
  const till = await openTill(
    [line(1, { price: 0 }), line(2), line(3)],
    { pos_allow_price_edit: true },
    {
      '/api/pos/update-price/1': { body: { success: true } },
      '/api/pos/update-price/2': { status: 403 },
      '/api/pos/update-price/3': { body: { success: false } },
    },
  );
  // Opens the window for one line, presses the keys one by one, and confirms. The answer of the
  // server is not awaited here.
  const changePrice = (index: number, keys: string) =>
    till.run(`openChangePriceModal(${index});
      for (const key of '${keys}') changePriceNumpadPress(key);
      applyChangePrice()`);
  // The zero price is refused in the window itself, before the server is involved.
  await changePrice(0, '0.00');
  expect(await till.toasts()).toEqual(['Цена должна быть больше 0']);
  await changePrice(0, '150.5');
  expect(await till.openWindows()).toEqual([]);
  expect(till.asked.at(-1)).toMatchObject({ path: '/api/pos/update-price/1', body: { sale_price: 150.5 } });
  // Product 1 came into the receipt with the price 0. With its new price, the receipt can be paid.
  expect(await till.run('payBtn.disabled')).toBe(false);
  // The server refuses in two ways: product 2 gets the status 403, product 3 a successful status
  // with `success: false`. Both must lead to the same notice, and the price stays in the receipt.
  for (const refused of [1, 2]) await changePrice(refused, '90');
  // The till's own list of products gets the new price, too, because the next scan may find the product
  // there.
  expect(await till.hostCalls('upsertProductsOffline')).toEqual([[[{ id: 1, price: 150.5 }]]]);
  expect(await till.toasts()).toEqual([
    'Цена должна быть больше 0',
    'Цена обновлена',
    'Цена изменена только в этом чеке: сервер её не принял',
    'Цена изменена только в этом чеке: сервер её не принял',
  ]);
});

test('a changed price applies to all lines of a product, but for universal products only to one line', async () => {
  const markedPack = (markCode: string) => line(1, { mark_code: markCode });
  const universalLine = (price: number) => line(9, { price, is_universal: true });
  // These lines belong to no product. Two of them share the value null, which must not make them
  // the same product.
  const loose = line(0, { product_id: null });
  const till = await openTill(
    [markedPack('A'), line(2), markedPack('B'), universalLine(50), universalLine(70), loose, loose],
    {
      pos_allow_price_edit: true,
    },
  );
  // Changes one line of each kind: a marked pack, a universal product, and a line without a
  // product.
  for (const index of [0, 3, 5])
    await till.run(`openChangePriceModal(${index}); changePriceNumpadPress('8'); applyChangePrice()`);
  // The price 8 reaches both packs of product 1, but only the first universal line and the first
  // line without a product.
  expect(await till.run('cart.map((line) => line.price)')).toEqual([8, 100, 8, 8, 70, 8, 100]);
});

test('a discount on the whole receipt and discounts on products exclude each other', async () => {
  const till = await openTill([line(1, { price: 1999 }), line(2, { price: 1001 })], {
    pos_allow_discount: true,
    pos_max_discount_percent: 15,
  });
  await till.run(
    `openCartDiscountModal(); discountNumpadPress('1', 'cart'); discountNumpadPress('0', 'cart')`,
  );
  // The discount is rounded down for each line, not for the sum: 199 from 1999 and 100 from 1001
  // make 299, although 10% of 3000 is 300.
  expect(await till.text('cartDiscountPreview')).toBe('−299 ₸ → итого: 2 701 ₸');
  await till.run('applyCartDiscount(); openItemDiscountModal(0)');
  expect(await till.text('cartDiscountRow')).toBe('Скидка 10%: −299 ₸');
  expect(await till.toasts()).toEqual(['Сначала уберите скидку на весь чек']);

  // Typing 20 exceeds the maximum of 15%. The preview already calculates with 15%: 1999 less 299
  // is 1700.
  await till.run(`resetDiscounts(); renderCart(); openItemDiscountModal(0);
    for (const key of '20') discountNumpadPress(key, 'item')`);
  expect(await till.text('itemDiscountPreview')).toBe('Не больше 15% → итого: 1 700 ₸');
  // A percentage that was typed but not confirmed must be gone when the window opens again.
  await till.run(`closeItemDiscountModal(); openItemDiscountModal(0)`);
  expect(await till.text('itemDiscountPreview')).toBe('');
  await till.run(`for (const key of '20') discountNumpadPress(key, 'item'); applyItemDiscount()`);
  // The maximum is stored, not the typed 20, and the cashier is told about the difference.
  expect(await till.run('itemDiscounts')).toEqual({ 1: 15 });
  expect((await till.toasts()).at(-1)).toBe('Записана скидка 15%: больше нельзя');
  expect(await till.run('discountBtn.title')).toBe('Есть скидки на отдельные товары');
  await till.run('openCartDiscountModal()');
  expect(await till.toasts()).toContain('Сначала уберите скидки с отдельных товаров');

  // An empty field removes the discount. A product with a promotion can't get another discount.
  await till.run(`openItemDiscountModal(0); itemDiscountInput.value = ''; applyItemDiscount()`);
  expect(await till.run('itemDiscounts')).toEqual({});
  // The promotion is set on the line itself. The window for a discount must not even open.
  await till.run(`cart[0].promo = { percent: 5, name: '' }; openItemDiscountModal(0)`);
  expect(await till.toasts()).toContain('На товар действует акция (−5%). Ручная скидка недоступна.');
  expect(await till.openWindows()).toEqual([]);
});

test.each(['cartDiscountPercent = 20', 'itemDiscounts = { 1: 20 }'])(
  'when the last line is deleted, the discount and the member end with the receipt: %s',
  async (discount) => {
    const till = await openTill([line(1), line(2)], { pos_allow_discount: true });
    // Only one of two lines goes at first, so the member and the discount must stay, and the
    // single notice confirms it.
    await till.run(
      `loyaltyMember = { id: 4, name: 'Асель' }; ${discount}; selectedIndex = 1; deleteSelected()`,
    );
    expect(await till.toasts()).toEqual(['Удалено: Товар 2']);
    await till.run('deleteSelected()');
    expect(await till.toasts()).toEqual(['Удалено: Товар 1', 'Клиент снят с чека', 'Скидка снята с чека']);
    // The next receipt starts at the full price of 100, without the member of the last customer.
    await till.run(`addToCart(${JSON.stringify(product(1))})`);
    expect([await till.text('totalAmount'), await till.run('loyaltyMember')]).toEqual(['100 ₸', null]);
  },
);

test('a discount applies to all lines of a product, and ends when the last of them is deleted', async () => {
  const cap = line(1, { price: 1000 });
  // The same product stands in two lines with another one between them, so its lines can't be
  // found by looking at neighbours only. The universal product's number matters for the last part
  // of the test.
  const till = await openTill([cap, line(2), cap], { pos_allow_discount: true, universal_product_id: 99 });
  await till.run(`openItemDiscountModal(0); for (const key of '30') discountNumpadPress(key, 'item')`);
  // The preview covers both lines of the product: 30% of 2000 is 600.
  expect(await till.text('itemDiscountPreview')).toBe('−600 ₸ → итого: 1 400 ₸');
  await till.run('applyItemDiscount(); selectedIndex = 0; deleteSelected()');
  // One discounted line of 700 and the other product at 100 remain. Deleting one of the two lines
  // must not end the discount.
  expect(await till.run('getCartTotal()')).toBe(800);
  await till.run('selectedIndex = 1; deleteSelected()');
  expect(await till.toasts()).toEqual(['Удалено: Товар 1', 'Скидка снята: Товар 1']);
  // If the product is scanned again, the ended discount must not come back: 1000 + 100 = 1100.
  await till.run(`addToCart(${JSON.stringify(product(1, { price: 1000 }))})`);
  expect([await till.run('getCartTotal()'), await till.run('itemDiscounts')]).toEqual([1100, {}]);

  // Universal products are sold at a typed price. Their lines can be different goods, so each has its own
  // discount.
  await till.run(`cart = ${JSON.stringify([50, 70].map((price) => line(99, { price, is_universal: true })))};
    openItemDiscountModal(1); discountNumpadPress('9', 'item')`);
  // Only the line of 70 counts. 9% of it is 6.3, which becomes 6, and the line of 50 stays out of
  // the sum.
  expect(await till.text('itemDiscountPreview')).toBe('−6 ₸ → итого: 64 ₸');
});

test('if another piece or bag of a product also gets its discount, a notice says so', async () => {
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
  // The window states the weight that the discount will cover, which is both lines together: 1.4 +
  // 0.5 = 1.9.
  expect(await till.text('itemDiscountProduct')).toBe('Помидоры, 1.9 кг');
  await till.run('applyItemDiscount()');
  const addBagScript = (more = {}) => `addToCart(${JSON.stringify(product(1, { ...tomatoes, ...more }))})`;
  const told = ['Скидка 9% действует и на это: Помидоры'];
  // The steps build on each other, so their order matters. The notice comes when goods are really
  // added, not while the weight is still being entered, and two presses of plus bring it only
  // once. Neither less of the product nor another product brings it.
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
    // Other notices may appear as well, so only those about a discount are compared.
    expect(
      (await till.toasts()).filter((text) => text.startsWith('Скидка')),
      way,
    ).toEqual(expected);
  }
  // The first line went from 1.4 to 1.6 with the entered 0.2, then to 1.8 with two presses of
  // plus, and back to 1.7. The bag with 0.3 in its barcode got a line of its own.
  expect(await till.run('cart.map((own) => own.quantity)')).toEqual([1.7, 0.5, 2, 0.3]);
});

test('a discount that is confirmed after its receipt was parked does not apply to the next receipt', async () => {
  const till = await openTill([line(1)], { pos_allow_discount: true });
  // Emptying the receipt while the window is open has the effect of parking it: the confirmed
  // discount has nothing left to apply to.
  await till.run(`openCartDiscountModal(); discountNumpadPress('9', 'cart'); cart = []; applyCartDiscount()`);
  expect(await till.run('cartDiscountPercent')).toBe(0);
  // There is no notice about a reduced percentage either, because no discount was given.
  await till.run(`cart = [${JSON.stringify(line(1))}]; openItemDiscountModal(0);
    for (const key of '200') discountNumpadPress(key, 'item'); cart = []; applyItemDiscount()`);
  expect([await till.run('itemDiscounts'), await till.toasts()]).toEqual([{}, []]);
  // A discount before the first product is for the next receipt. It is shown although the change of the last
  // sale is still there.
  await till.run(`showLastSale(1000, 520);
    openCartDiscountModal(); discountNumpadPress('9', 'cart'); applyCartDiscount()`);
  // The amount of the last sale must not hide the row with the discount.
  expect(await till.page.innerText('.totals')).toMatch(/ИТОГО\s+Скидка 9%/);
  // If this customer buys nothing, "УДАЛИТЬ" removes the discount.
  await till.run('deleteSelected()');
  expect([await till.run('cartDiscountPercent'), await till.isShown('cartDiscountRow')]).toEqual([0, false]);
});

test('prices and percentages can also be typed on the keyboard, and a scan in their windows still looks up goods', async () => {
  const till = await openTill([line(1)], {
    pos_allow_price_edit: true,
    pos_allow_discount: true,
    universal_product_id: 99,
  });
  await till.run('openUniversalProductModal()');
  // The buttons are really clicked so that the last of them keeps the focus, as after a touch.
  for (const key of ['1', '2', '0']) {
    await till.page.getByRole('button', { name: key, exact: true }).click();
  }
  // The scanner's Enter must neither press the button that was touched last nor add the product.
  const codes = ['4870004110251', 'A-17', '251'];
  // The codes differ in kind: a long number, one with a letter and a dash, and one of only three
  // digits, which could most easily be mistaken for a typed price.
  for (const code of codes) {
    await till.pass(400);
    await till.scan(code);
    expect(await till.value('universalPriceInput')).toBe('120');
  }
  const productLookups = () => till.asked.filter(({ path }) => path.startsWith('/api/pos/product/'));
  // The requests arrive in real time, so they are polled. Each code was looked up once and in
  // order.
  await expect.poll(() => productLookups().map(({ path }) => path.split('/').at(-1))).toEqual(codes);
  await till.pass(400);
  // The typed price replaces the touched 120 and doesn't continue it. A comma is accepted, and
  // after Backspace the remaining "7," counts as 7.
  await till.type('7,5');
  await till.press('Backspace');
  await till.press('Enter');
  await till.run('openChangePriceModal(0)');
  await till.type('80');
  await till.press('Enter');
  await till.run('openItemDiscountModal(0)');
  await till.type('10');
  await till.press('Enter');
  // The universal product was added for 7, product 1 now costs 80 and has 10% off. Each Enter has
  // confirmed its own window.
  expect(await till.run('[cart.map((own) => own.price), itemDiscounts]')).toEqual([[80, 7], { 1: 10 }]);
  expect(await till.openWindows()).toEqual([]);
});
