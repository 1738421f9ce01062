/** How products become lines of the receipt, and which prices and sums it shows. */
import { expect, test } from 'vitest';
import { line, product } from './goods.ts';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * The tests below share this one object, and each test opens its own till through it, so no
 * receipt is carried from one test to the next.
 */
const tills = useTills();

/** Opens the online page, because the offline page can't give discounts or change prices. */
function openTill(storeSettings: object = {}, data: object = {}): Promise<Till> {
  // The spread comes last, so a `storeSettings` key inside `data` would replace the first argument
  // instead of being merged with it.
  return tills.open('online', { data: { storeSettings, ...data } });
}

/**
 * Puts lines straight into the receipt, past the checks of `addToCart`, so a test can also start
 * with lines that could not be added, such as one without a price. The lines travel as JSON, which
 * drops fields that are `undefined`.
 */
const setCart = (till: Till, lines: object[]) => till.run(`cart = ${JSON.stringify(lines)}; renderCart()`);
/**
 * Hands back the result of `addToCart` itself: the refusal test below expects `false` for a
 * refused product and `undefined` for an accepted one.
 */
const addProduct = (till: Till, newProduct: object) =>
  till.run<unknown>(`addToCart(${JSON.stringify(newProduct)})`);
/**
 * `innerText` keeps the line breaks of the layout. Patterns that span several parts of a row
 * therefore need the `s` flag.
 */
const rowTexts = (till: Till) => till.run<string[]>(`[...cartItems.children].map((row) => row.innerText)`);
const cartQuantities = (till: Till) => till.run('cart.map((line) => line.quantity)');

test('discounts, fee and total follow the rules of the shop', async () => {
  const till = await openTill({
    pos_max_discount_percent: 20,
    service_fee_enabled: true,
    service_fee_percent: 10,
  });
  // A case names only what differs from these values. The merge is shallow, so a case that gives
  // `lines` replaces the whole list.
  const defaultCase = { lines: [line(1)], items: {}, receipt: 0, member: 0, bonus: 0 };
  const promo = (percent: number) => ({ promo: { percent, name: 'Акция' } });
  // Each case has its name, its change, the percent expected for the first line and the expected
  // total. For the limit: 15 + 10 manual percent are cut to 20, the member's 5 are added on top,
  // so 25 % of 100 leaves 75. In the rounding case it is the discount that loses its fraction:
  // 199.9 becomes 199, and 1999 − 199 = 1800. For the fee: 10 % of 1000 + 999 is 199.9, of which
  // 199 is added to 2099, because the third line carries no fee.
  const cases: [string, object, number, number][] = [
    [
      'a promotion keeps every other discount off',
      { lines: [line(1, promo(15))], receipt: 10, member: 5 },
      15,
      85,
    ],
    ['a promotion above 100 %', { lines: [line(1, promo(150))] }, 100, 0],
    ['the limit counts for manual discounts only', { items: { 1: 15 }, receipt: 10, member: 5 }, 25, 75],
    ['rounded down', { lines: [line(1, { price: 1999 })], receipt: 10 }, 10, 1800],
    ['bonuses never take more than the sum', { bonus: 500 }, 0, 0],
    [
      'the fee is taken once',
      {
        lines: [
          line(1, { price: 1000, service_fee: true }),
          line(2, { price: 999, service_fee: true }),
          line(3),
        ],
      },
      0,
      2298,
    ],
    ['a line without a price', { lines: [line(1, { price: undefined }), line(2)] }, 0, 100],
  ];
  for (const [name, change, percent, total] of cases) {
    const { lines, items, receipt, member, bonus } = { ...defaultCase, ...change };
    // Every value a case can change is set again here, so nothing is left over from the case
    // before. The two functions on `window` are replaced to supply the member's percent and the
    // bonus without a real member. The last expression is the result of the script.
    const result = await till.run(`
      cart = ${JSON.stringify(lines)}; itemDiscounts = ${JSON.stringify(items)}; cartDiscountPercent = ${receipt};
      window.getLoyaltyDiscountPercent = () => ${member}; window.getItemBonusAmount = () => ${bonus};
      [getItemDiscountPercent(cart[0]), getCartTotal()]`);
    expect(result, name).toEqual([percent, total]);
  }
});

test('fiscal receipts are on only if the chosen operator is switched on', async () => {
  const till = await openTill();
  // `Object.assign` adds to the settings of the earlier calls, so the order of the three checks
  // below matters.
  const isOfdEnabledWith = (settings: object) =>
    till.run(`Object.assign(storeSettings, ${JSON.stringify(settings)}); isOfdEnabled()`);
  expect(await isOfdEnabledWith({ webkassa_enabled: true })).toBe(false);
  expect(await isOfdEnabledWith({ ofd_provider: 'rekassa' })).toBe(false);
  // `webkassa_enabled` is still set from the first check. There no operator was chosen, in the
  // second the chosen one was not switched on, and here both conditions meet.
  expect(await isOfdEnabledWith({ ofd_provider: 'webkassa' })).toBe(true);
});

test("an emptied receipt ends its link to a terminal's payment and to a parked receipt", async () => {
  const till = await openTill();
  await till.spy('terminalCartChanged', 'resetRestoredPendingLink');
  await setCart(till, [line(1)]);
  expect(await till.text('totalAmount')).toBe('100 ₸');
  // Drawing a receipt that has lines must leave both links alone. Without this check, a call on
  // every redraw would go unnoticed until the end.
  expect(await till.spied()).toEqual([]);
  await setCart(till, []);
  expect(await till.text('cartItems')).toBe('Корзина пуста');
  expect(await till.text('totalAmount')).toBe('0');
  expect(await till.run('payBtn.disabled')).toBe(true);
  // Each function is expected exactly once, without arguments and in this order.
  expect(await till.spied()).toEqual([['terminalCartChanged'], ['resetRestoredPendingLink']]);
});

test('a line of the receipt shows all its details, as plain text', async () => {
  // If a name were inserted as HTML, this would become an image element and vanish from the text.
  // The test looks for both signs: the text has to be there and no `img` may exist in the list.
  const markup = '<img src=x>';
  // The first two restrictions are a null entry and one whose `product_ids` is not a list, and
  // drawing has to survive both. The third names its product as the string '4', and its notice can
  // appear only while the till's clock is between 09:00 and 18:00.
  const till = await openTill(
    {
      pos_allow_discount: true,
      service_fee_enabled: true,
      service_fee_percent: 2.5,
      service_fee_name: markup,
    },
    {
      POS_RESTRICTIONS: [
        null,
        { name: 'Без списка', product_ids: '' },
        { name: 'Ночь', time_start: '09:00', time_end: '18:00', product_ids: ['4'] },
      ],
    },
  );
  await setCart(till, [
    line(1, { name: markup, service_fee: true, promo: { percent: 15, name: markup } }),
    line(2, { quantity: 1.5, unit: 'кг' }),
    line(3, { price: 0, quick_added: true }),
    line(4, {
      chosen_components: [
        { product_id: 5, name: markup, quantity: 2 },
        { product_id: 6, name: 'Печенье', quantity: 1, bonus: true },
      ],
    }),
    line(5, { mark_code: '04870012345678abc<b>A0B1xQ2mZ' }),
    line(6, { mark_unreadable: true }),
  ]);
  const [first, weighed, unpriced, bundle, marked, unread] = await rowTexts(till);
  expect(first).toContain(markup);
  // The order in the pattern is the order on the row: promotion, fee, old price, new price. 15 %
  // off 100 gives 85. `\s` also matches a no-break space before the currency sign.
  expect(first).toMatch(/Акция −15%.*\+2,5%.*100\s₸.*85/s);
  expect(weighed).toContain('1.5 кг');
  expect(unpriced).toContain('цена не задана');
  expect(bundle).toMatch(/продажа запрещена до 18:00.*2× <img.*Печенье/s);
  // The code is shown in three pieces of 14, 7 and 8 characters. The `<b>` within the second piece
  // has to stay text as well.
  expect(marked).toContain('04870012345678 · abc<b>A · 0B1xQ2mZ');
  expect(unread).toContain('продаётся без марки');
  expect(await till.run('document.querySelectorAll("#cartItems img").length')).toBe(0);

  // `&&` yields the title only if the button is disabled, and `false` otherwise, so one
  // expectation covers both the lock and its reason.
  expect(await till.run('payBtn.disabled && payBtn.title')).toContain('товары без цены');
  expect(await till.run('discountBtn.disabled && discountBtn.title')).toBe('В чеке есть акционные товары');
  expect(await till.text('cartDiscountRow')).toBe('Скидка: −15 ₸');
  // The name and the amount stand in separate elements, so their texts meet without a space. 2.5 %
  // of 85 is 2.125 and of the undiscounted 100 it is 2.5. Either way 2 is left when the fraction
  // is dropped, so this value does not tell which base is used.
  expect(await till.text('cartServiceFeeRow')).toBe(`${markup} 2,5%+2 ₸`);
  // The third line was the only one without a price. `||` yields `true` while the button is still
  // locked and its title afterwards, so both the lock and the reason have to go.
  await till.run('cart[2].price = 50; renderCart()');
  expect(await till.run('payBtn.disabled || payBtn.title')).toBe('');
});

test.each([1024, 1920])('long names and large sums fit into the selected line, %d px wide', async (width) => {
  // The height follows from the width at 16:9: 1024 × 576 and 1920 × 1080.
  const till = await tills.open('online', {
    size: { width, height: (width * 9) / 16 },
    data: { storeSettings: { pos_allow_price_edit: true } },
  });
  const name = 'Шоколад молочный «Наурыз» с фундуком, 180 г';
  const promo = { percent: 15, name: 'Акция' };
  // Chosen to be wide: 104,828 × 12.345 is about 1.29 million, and about 1.10 million after the 15
  // % promotion, next to a quantity with three decimals.
  await setCart(till, [line(1, { name, price: 104_828, quantity: 12.345, unit: 'кг', promo })]);
  // Until the fonts are loaded, the browser may measure the text in a fallback font with other
  // widths.
  await till.run('document.fonts.ready');
  const measureToggledRow = () =>
    till.run(`{
      selectedIndex = selectedIndex === 0 ? -1 : 0; renderCart();
      const [name, quantity, sum] = ['name', 'quantity', 'sum'].map((part) => document.querySelector('.cart-' + part));
      const written = document.createRange();
      written.selectNodeContents(sum);
      const { left, right } = written.getBoundingClientRect();
      const key = quantity.getBoundingClientRect();
      ({
        height: cartItems.firstChild.offsetHeight,
        // Letters may be a pixel higher than their line. A hidden second line would be much higher.
        isWhole: name.scrollHeight < 1.2 * name.clientHeight,
        isClear: key.right <= left && right <= sum.getBoundingClientRect().right + 1,
      });
    }`);
  const selected = await measureToggledRow();
  expect(selected).toMatchObject({ isWhole: true, isClear: true });
  // This second call removes the selection. `isWhole` is not required now, so the name may be cut
  // off, but the height must be the same, or the rows below would jump whenever a line is
  // selected.
  expect(await measureToggledRow()).toMatchObject({
    height: (selected as { height: number }).height,
    isClear: true,
  });
});

test('a scan redraws only its own line', async () => {
  const till = await openTill();
  await setCart(
    till,
    Array.from({ length: 100 }, (_, at) => line(at + 1)),
  );
  // The mark is a plain property of the row's element, so it is lost when a row is replaced by a
  // new element. With `selectedIndex` at -1 there is no selected row that would have to be redrawn
  // to lose its highlight.
  await till.run('[...cartItems.children].forEach((row) => (row.drawnBefore = true)); selectedIndex = -1');
  await addProduct(till, product(7));
  // Lists the positions of rows without the mark. Product 7 is the seventh line, so its index is
  // 6.
  expect(
    await till.run('[...cartItems.children].flatMap((row, at) => (row.drawnBefore ? [] : [at]))'),
  ).toEqual([6]);
  expect((await rowTexts(till))[6]).toContain('2 шт.');
});

test('a touch on a line selects it, and its buttons open their windows', async () => {
  const till = await openTill({ pos_allow_discount: true, pos_allow_price_edit: true });
  await setCart(till, [line(1), line(2)]);
  // Takes the first match in the document and clicks it by script, without moving the mouse. The
  // selector stands between single quotes and so must not contain any.
  const clickElement = (selector: string) => till.run(`document.querySelector('${selector}').click()`);
  await clickElement('.cart-row:nth-child(2) .cart-name');
  expect(await till.run('selectedIndex')).toBe(1);
  await clickElement('#cartItems .check');
  // The tick and the selection are two separate states: ticking the first line leaves the second
  // one selected.
  expect(await till.run('[cart[0].selected, selectedIndex]')).toEqual([true, 1]);
  for (const [key, window] of [
    ['.cart-discount', 'itemDiscountModal'],
    ['.cart-reprice', 'changePriceModal'],
    ['.cart-quantity', 'qtyModal'],
  ]) {
    await clickElement(key!);
    expect(await till.openWindows()).toEqual([window]);
    // Closing the window here is what lets the next round expect exactly one open window.
    await till.press('Escape');
  }
  await clickElement('#selectAll');
  expect(await till.run('cart.map((line) => line.selected)')).toEqual([true, true]);
});

test('the arrows scroll a long receipt while they are held down', async () => {
  const till = await openTill();
  await setCart(
    till,
    Array.from({ length: 30 }, (_, at) => line(at + 1)),
  );
  await till.pass(50);
  // Replaces the real scrolling with a record of each step, so the list doesn't move and can't
  // reach its end during the test.
  await till.run('cartItems.scrollBy = ({ top }) => spied.push(top)');
  await till.page.hover('#cartScrollDown');
  await till.page.mouse.down();
  await till.pass(310);
  await till.page.mouse.up();
  // A second after the button is released there must still be just the three steps from the 310 ms
  // before. A timer that kept running would add more.
  await till.pass(1000);
  expect(await till.run('spied')).toEqual([80, 80, 80]);
  await setCart(till, [line(1)]);
  await till.pass(50);
  expect(await till.isShown('cartScrollDown')).toBe(false);
});

test('after quick scans the newest line is visible immediately, and only this line flashes for a moment', async () => {
  const till = await openTill();
  const flashingNames = () =>
    till.run(`[...cartItems.querySelectorAll('.flash .cart-name')].map((name) => name.textContent)`);
  // Measures how many pixels of the last row lie below the lower edge of the list. The result is
  // negative while the receipt is short enough to leave room. It is put on `window` so that later
  // scripts can call it.
  await till.run(`window.hiddenPart = () =>
    cartItems.lastElementChild.getBoundingClientRect().bottom - cartItems.getBoundingClientRect().bottom`);
  for (let id = 1; id <= 20; id++) {
    // Adding and measuring happen in one script, so a scroll that is delayed by a timer or an
    // animation comes too late. Less than 1 allows for fractions of a pixel.
    expect(await till.run(`addToCart(${JSON.stringify(product(id))}); hiddenPart()`)).toBeLessThan(1);
    await till.pass(100);
  }
  // Product 19 was added only 100 ms before product 20, so its flash has to be ended by the next
  // scan and not just by time.
  expect(await flashingNames()).toEqual(['Товар 20']);
  await till.pass(600);
  expect(await flashingNames()).toEqual([]);
});

test('a product is added to its line, or gets a new one', async () => {
  const till = await openTill();
  await till.run(`receivedAmount.textContent = '500'`);
  await addProduct(till, product(1));
  // Adding a product sets the received amount back to 0, because the sum to be paid has changed.
  expect(await till.text('receivedAmount')).toBe('0');
  await addProduct(till, product(1, { promo: { percent: 5, name: 'Акция' } }));
  await addProduct(till, product(1, { service_fee: 1 }));
  // One line is left after three additions. It took the promotion from the second and kept it
  // through the third, and the fee flag 1 was turned into `true`.
  expect(await till.run('cart')).toMatchObject([{ quantity: 3, promo: { percent: 5 }, service_fee: true }]);

  // Portions are added up exactly. Each bag with a weight label gets its own line, and a line with a marking
  // code is never increased.
  const cases: [string, object[], number[]][] = [
    ['portions', [product(2, { _fixed_qty: 0.1 }), product(2, { _fixed_qty: 0.2 })], [0.3]],
    [
      'stickers',
      [product(2, { weight_from_barcode: 0.25 }), product(2, { weight_from_barcode: 0.25 })],
      [0.25, 0.25],
    ],
    [
      'a plain code after a sticker',
      [product(2, { weight_from_barcode: 0.25 }), product(2), product(2)],
      [0.25, 2],
    ],
    ['forced lines', [product(2), product(2, { _force_new_line: true })], [1, 1]],
  ];
  // The comparison is exact: plain addition of 0.1 and 0.2 gives 0.30000000000000004 in JavaScript
  // and would fail the first case. In the case with a plain code after a sticker, the first plain
  // product can't join the 0.25 line and opens its own, which the second one raises to 2.
  for (const [name, products, expected] of cases) {
    await till.run('cart = []');
    for (const more of products) await addProduct(till, more);
    expect(await cartQuantities(till), name).toEqual(expected);
  }
  await till.run(`cart = [${JSON.stringify(line(3, { mark_code: 'x' }))}]`);
  await addProduct(till, product(3));
  await addProduct(till, product(3));
  // The line with the marking code stays at 1. The first scan opens a line beside it, and the
  // second scan finds that line.
  expect(await cartQuantities(till)).toEqual([1, 2]);
});

test('a product that must not be sold is not added, and the cashier is told why', async () => {
  // The ban runs over midnight, so it applies at any time except from 14:06 until 22:00, and the
  // till's clock has to be outside that gap. Here the product is named by a number, while other
  // tests name it by a string.
  const till = await openTill(
    { pos_block_sale_without_stock: true },
    { POS_RESTRICTIONS: [{ name: '', time_start: '22:00', time_end: '14:06', product_ids: [4] }] },
  );
  // The stock of 1 is used up by this first addition. The same product is refused in the first
  // case because the quantity already in the receipt counts against the stock.
  const stocked = product(1, { stock_quantity: 1 });
  await addProduct(till, stocked);
  // `null` as the refusal means that the product is accepted. A zero price is allowed for a
  // quickly added product, a universal product ignores its stock, and a stock of `null` does not
  // block the sale.
  const cases: [object, string | null][] = [
    [stocked, 'Недостаточно остатка «Товар 1»: доступно 0 шт.'],
    [
      product(2, { price: 0, name: '' }),
      'У товара ««без названия»» не задана цена. Откройте карточку и поставьте продажную цену.',
    ],
    [product(4), 'Сейчас продажа «Товар 4» запрещена (категория)'],
    [product(5, { price: 0, quick_added: true }), null],
    [product(6, { is_universal: true, stock_quantity: 0 }), null],
    [product(7, { stock_quantity: null }), null],
  ];
  for (const [more, refusal] of cases) {
    // Old notices are removed so that each case sees just its own.
    await till.run(`document.querySelectorAll('.toast').forEach((toast) => toast.remove())`);
    expect(await addProduct(till, more)).toBe(refusal ? false : undefined);
    expect(await till.toasts()).toEqual(refusal ? [refusal] : []);
  }
  const banned = JSON.stringify(product(4));
  // Products with a marking code and bundles take other ways into the receipt, and the ban has to
  // hold there too: product 4 is missing from the list checked next.
  await till.run(`addToCartWithMarkCode(${banned}, 'A'); _addBundleToCart(${banned})`);
  expect(await till.run('cart.map((line) => line.product_id)')).toEqual([1, 5, 6, 7]);
});

test('a ban on selling a product begins and ends by the clock, even if it lasts over midnight', async () => {
  const till = await openTill();
  // `Date` is replaced just for the lookup and then put back. Its constructor ignores arguments
  // and gives the wanted minute plus 30 seconds, so the end of a ban is tested within its minute.
  // `invalidatePosRestrictionSets` is called between changing the list and asking, so that the
  // answer belongs to the new list. The ban names '15' as a string and the product has the number
  // 15.
  const isBannedAt = (time: string, time_start: string, time_end: string) =>
    till.run(`{
      const RealDate = Date;
      window.Date = class extends RealDate { constructor() { super('2026-12-21T${time}:30'); } };
      window.POS_RESTRICTIONS = [{ time_start: '${time_start}', time_end: '${time_end}', product_ids: ['15'] }];
      invalidatePosRestrictionSets();
      const ban = posTimeRestrictionFor({ product_id: 15 });
      window.Date = RealDate;
      ban !== null;
    }`);
  // The start belongs to the ban and the end does not: 22:00 is banned and 06:00 is free. If the
  // start is later than the end, the ban runs over midnight, so 05:59 is still banned. If both are
  // equal, it lasts the whole day, which is why 03:00 is banned by 09:00–09:00.
  const cases: [string, string, string, boolean][] = [
    ['22:00', '22:00', '06:00', true],
    ['05:59', '22:00', '06:00', true],
    ['06:00', '22:00', '06:00', false],
    ['09:00', '09:00', '18:00', true],
    ['18:00', '09:00', '18:00', false],
    ['03:00', '09:00', '09:00', true],
    ['03:00', '', '09:00', false],
  ];
  for (const [time, start, end, banned] of cases) {
    expect(await isBannedAt(time, start, end), `${time} in ${start}–${end}`).toBe(banned);
  }
  expect(await till.run('posTimeRestrictionFor({ id: 15, is_universal: true })')).toBe(null);
});

/** What the weight window asks, for example "1.2 + Сколько добавить?". */
const weightQuestion = async (till: Till) =>
  `${await till.text('qtyPresent')} ${await till.text('qtyModalTitle')}`.trim();

// A number is typed and confirmed with Enter. "bag" has to be weighed, "label" has 0.845 kg on its label.
// biome-ignore format: a table
test.each<[name: string, steps: string[], questions: string[], quantities: number[]]>([
  ['is added to the first one', ['bag', '1.2', 'bag', '0.5'], ['Введите вес', '1.2 + Сколько добавить?'], [1.7]],
  ['is weighed after the first one', ['bag', 'bag', 'bag', '1.2', '0.5', '0.3'], ['Введите вес', '1.2 + Сколько добавить?', '1.7 + Сколько добавить?'], [2]],
  ['adds nothing if it is cancelled', ['bag', 'bag', '1.2', 'Escape'], ['Введите вес', '1.2 + Сколько добавить?'], [1.2]],
  ['counts alone if the first one was not weighed', ['bag', 'bag', 'Escape', '0.5'], ['Введите вес', 'Введите вес'], [0.5]],
  ['is still asked about after a double touch on «Отмена» for the first one', ['bag', 'bag', 'Отмена', 'Отмена', '0.5'], ['Введите вес'], [0.5]],
  ['leaves no line if both are cancelled', ['bag', 'bag', 'Escape', 'Escape'], ['Введите вес', 'Введите вес'], []],
  ['can be corrected together with the first one', ['bag', '1.2', 'bag', '0.5', 'F4', '0.7'], ['Введите вес', '1.2 + Сколько добавить?', 'вместо 1.7 Введите вес'], [0.7]],
  ['is not added to a bag with a label', ['label', 'bag', '0.6', 'label', 'bag', '0.7'], ['Введите вес', '0.6 + Сколько добавить?'], [0.845, 1.3, 0.845]],
  ['can’t exceed the stock', ['bag', '9', 'bag', '1.5', '0.5'], ['Введите вес', '9 + Сколько добавить?', '9 + Сколько добавить?'], [9.5]],
])('a second bag of weighed goods %s', async (_, steps, questions, weights) => {
  const till = await openTill({ pos_ask_weight_on_add: true, pos_block_sale_without_stock: true });
  const name = 'Яблоки «Апорт» отборные, Алматинская область, урожай этого года';
  const apples = product(1, { name, unit: 'кг', stock_quantity: 10 });
  const asked: string[] = [];
  // Every step that is not a named one is an answer to the window: Escape, or a weight that is
  // typed and confirmed. `F4` and «Отмена» record no question.
  for (const step of steps) {
    if (step === 'bag') await addProduct(till, apples);
    else if (step === 'label') await addProduct(till, { ...apples, weight_from_barcode: 0.845 });
    else if (step === 'F4') await till.press(step);
    else if (step === 'Отмена') await till.page.getByRole('button', { name: step }).last().click();
    else {
      // The question is read before the answer is given, because the answer closes the window or
      // brings up the next question.
      asked.push(await weightQuestion(till));
      if (step !== 'Escape') await till.type(step);
      await till.press(step === 'Escape' ? step : 'Enter');
    }
    // Two touches on «Отмена» are thus about 100 ms apart, and the second must not cancel the next
    // bag. Two presses of Escape at the same distance do cancel both.
    await till.pass(100);
  }
  expect([asked, await cartQuantities(till), await till.openWindows()]).toEqual([questions, weights, []]);
  const refusal = `Недостаточно остатка «${name}»: доступно 1 кг`;
  // With 9 kg in the receipt and 10 in stock, 1.5 is refused with 1 kg left, and 0.5 then makes
  // 9.5. The comparison works in both directions: cases without the 1.5 step must not show this
  // refusal.
  expect((await till.toasts()).includes(refusal)).toBe(steps.includes('1.5'));
});

test('Escape instead of a weight removes only the new bag: the member and the line before it stay, even after Delete', async () => {
  const till = await openTill({ pos_ask_weight_on_add: true });
  await till.run(`loyaltyMember = { id: 1, name: 'Роза' }`);
  // The new bag meets an empty receipt, then a line of another product, then a line of the same
  // product that it would join.
  for (const before of ['', 'шт.', 'кг']) {
    if (before)
      await till.run(
        `cart = [${JSON.stringify(line(before === 'кг' ? 1 : 2, { quantity: 2, unit: before }))}]`,
      );
    await addProduct(till, product(1, { unit: 'кг' }));
    await till.press('Escape');
    // Once the window is closed, Delete goes to the receipt. The line that was there before must
    // not be selected as a side effect and be lost.
    await till.press('Delete');
    expect(await cartQuantities(till), before).toEqual(before ? [2] : []);
    await till.run('cart = []; renderCart()');
  }
  expect((await till.toasts())[0]).toBe('Не добавлено: Товар 1');
  expect(await till.run('loyaltyMember')).toMatchObject({ id: 1 });
  const cancelledItem = { product_id: 1, reason: 'Вес не введён' };
  // Three rounds lead to two records. In the last round the bag would have joined an existing
  // line, so no line of its own was dropped.
  expect(await till.hostCalls('saveCancelledItem')).toMatchObject([[cancelledItem], [cancelledItem]]);
});

test.each([
  ['F12', '2000'],
  ['2000', 'F12'],
])('a sum that was meant for the payment is not taken for a weight (%s, %s, Enter)', async (...keys) => {
  const till = await openTill({ pos_ask_weight_on_add: true });
  await addProduct(till, product(1, { unit: 'кг' }));
  // The key and the digits come in both orders, because the cashier may press F12 before or after
  // the sum.
  for (const key of keys) await (key === 'F12' ? till.press(key) : till.type(key));
  await till.press('Enter');
  expect(await till.toasts()).toEqual(['Оплата ещё не открыта: сначала введите вес']);
  // After this notice the next number is accepted as a weight, even if it is followed by the same keys.
  await till.type('150');
  for (const key of ['F12', 'Enter']) await till.press(key);
  // The 150 became the weight, and the F12 pressed before Enter left no payment window open.
  expect([await cartQuantities(till), await till.openWindows()]).toEqual([[150], []]);
  expect((await till.toasts()).join()).not.toContain('Оплата ещё не открыта');
});

test('a quantity that may be a sum is refused once with its reason, and accepted when it is typed again', async () => {
  const till = await openTill();
  await addProduct(till, product(1));
  await till.run('openQtyModalForItem(null, 0)');
  // Pressing F12 while the quantity window is open is what makes the next number look like a sum.
  await till.press('F12');
  await till.type('144');
  await till.press('Enter');
  expect((await till.toasts()).at(-1)).toBe(
    '144 не принято: похоже на сумму, а оплата ещё не открыта. Если это количество, введите ещё раз',
  );
  // The same number a second time counts as confirmation. Without this way out, a real quantity of
  // 144 could not be entered here.
  await till.type('144');
  await till.press('Enter');
  expect([await cartQuantities(till), await till.openWindows()]).toEqual([[144], []]);
});

test('a notice names a bag that is scanned while another is weighed, and tells to scan it again if its line is gone', async () => {
  const till = await openTill({ pos_ask_weight_on_add: true });
  await addProduct(till, product(1, { unit: 'кг' }));
  await addProduct(till, product(1, { unit: 'кг' }));
  // The second scan shows a notice and waits, and it does not replace the question for the first
  // bag.
  expect(await till.toasts()).toEqual(['Потом введите: Товар 1']);
  const [notice, window] = await Promise.all(
    ['.toast', '#qtyModal .modal'].map((part) => till.page.locator(part).last().boundingBox()),
  );
  // The notice has to end to the left of the window, so that it doesn't cover what the cashier is
  // typing into.
  expect(notice!.x + notice!.width).toBeLessThan(window!.x);
  // The line can disappear because its receipt is being parked.
  await till.run('cart = []');
  await till.type('0.5');
  await till.press('Enter');
  await till.pass(100);
  expect(await till.toasts()).toContain('Товара уже нет в чеке — отсканируйте его ещё раз');
  // The second bag belonged to the same lost line, so the till must not go on and ask for its
  // weight.
  expect(await till.openWindows()).toEqual([]);
});

test.each([[[]], [['extraFunctionsModal']]])(
  'the weights of goods that are scanned quickly are asked one after the other (with these windows open: %j)',
  async (below) => {
    const till = await openTill({ pos_ask_weight_on_add: true });
    // The class is set directly to put a window underneath. The questions have to appear above it,
    // and it must still be open after the last weight.
    await till.run(
      `for (const id of ${JSON.stringify(below)}) document.getElementById(id).classList.add('show')`,
    );
    // All three scans arrive before the first weight is typed, so two of the products have to wait
    // for their turn.
    for (const id of [1, 2, 3]) await addProduct(till, product(id, { unit: 'кг' }));
    for (const weight of ['0.1', '0.2', '0.3']) {
      expect(await till.openWindows()).toEqual([...below, 'qtyModal']);
      await till.type(weight);
      await till.press('Enter');
      // A quick F12 must not open the payment yet: the next line is not weighed, and still has 1 kg.
      if (weight !== '0.3') await till.press('F12');
      await till.pass(100);
    }
    expect(await till.openWindows()).toEqual(below);
    expect(await cartQuantities(till)).toEqual([0.1, 0.2, 0.3]);
  },
);

test.each([true, false])(
  'the last 400 g of a product can be sold, although they are less than 1 kg (weights asked: %s)',
  async (asks) => {
    const till = await openTill({ pos_block_sale_without_stock: true, pos_ask_weight_on_add: asks });
    await addProduct(till, product(1, { unit: 'кг', stock_quantity: 0 }));
    await addProduct(till, product(2, { unit: 'кг', stock_quantity: 0.4, weight_from_barcode: 0.5 }));
    // Both were refused: one has no stock, and the label of the other says 0.5 kg while 0.4 are
    // left.
    expect(await cartQuantities(till)).toEqual([]);
    await addProduct(till, product(3, { unit: 'кг', stock_quantity: 0.4 }));
    // Even if the window is cancelled, the line has no more than the stock.
    expect([await till.openWindows(), await cartQuantities(till)]).toEqual([['qtyModal'], [0.4]]);
    // The refused 0.5 must leave the window open, or the 0.35 set right after it would have no
    // line to go to.
    await till.run(`setQtyValue(0.5); applyQuantity(); setQtyValue(0.35); applyQuantity()`);
    expect((await till.toasts()).at(-2)).toBe('Недостаточно остатка «Товар 3»: доступно 0.4 кг');
    const keg = product(4, { unit: 'л', stock_quantity: 0.7 });
    await till.run(`addToCartWithMarkCode(${JSON.stringify(keg)}, 'CODE')`);
    // The keg starts with the 0.7 l in stock instead of 1, so the rule also holds for litres and
    // for products with a marking code.
    expect([await till.openWindows(), await cartQuantities(till)]).toEqual([['qtyModal'], [0.35, 0.7]]);
  },
);

test.each(['online', 'offline'] as const)(
  'the weight on a label and a promotion get into the line (%s)',
  async (edition) => {
    // The scanned code below starts with this barcode, and the 00250 after it stands for 0.25 kg.
    // 4000 × 0.25 is 1000, and 10 % off leaves 900.
    const cheese = product(1, {
      barcode: '2760357',
      price: 4000,
      unit: 'кг',
      promo: { percent: 10, name: 'Сыры' },
    });
    // Online, the till's own list answers with no product, so the expected sum can be reached only
    // through the server's answer.
    const till = await tills.open(edition, {
      host: {
        getOnlineStatus: { online: edition === 'online' },
        getProductByBarcodeOffline: { success: true, product: edition === 'online' ? null : cheese },
      },
      server: { '/api/pos/product/2760357': { body: cheese } },
    });
    await till.scan('2760357002507');
    await expect.poll(() => till.text('totalAmount')).toBe('900 ₸');
    const pack = product(2, { promo: { percent: 20, name: '' } });
    await till.run(
      `addToCartWithMarkCode(${JSON.stringify(pack)}, 'CODE'); _addBundleToCart(${JSON.stringify(pack)})`,
    );
    // The two packs enter by different ways and each costs 100 − 20 % = 80. 900 + 160 = 1060 shows
    // that both ways keep the promotion.
    expect(await till.text('totalAmount')).toBe('1 060 ₸');
  },
);

test("without the server the till's own list of products decides whether a typed price gets the service fee", async () => {
  // The fee flag comes only from the product in the till's own list. The typed 500 plus 10 % makes
  // 550, and without the flag the sum would stay at 500.
  const till = await tills.open('offline', {
    host: {
      getOnlineStatus: { online: false },
      getStoreSettings: { universal_product_id: 99, service_fee_enabled: true, service_fee_percent: 10 },
      getProductByIdOffline: { success: true, product: product(99, { is_universal: 1, service_fee: 1 }) },
    },
  });
  await till.run(
    `openUniversalProductModal(); for (const key of '500') universalNumpadPress(key); addUniversalProduct()`,
  );
  await expect.poll(() => till.text('totalAmount')).toBe('550 ₸');
});

test('a disabled button tells the reason when it is touched, and F12 selects the line without a price', async () => {
  const shift = { id: 5, register_id: 3, opened_at: '2026-12-21T08:00:00' };
  const till = await tills.open('online', {
    data: { storeSettings: { pos_allow_discount: true } },
    server: { '/api/shift/current': { body: { shift } } },
  });
  // The wait lets the notices of the previous check disappear. The touch is made twice, so the
  // expected single notice also shows that repeating it doesn't pile up copies. `force` is needed
  // because Playwright would otherwise wait for a disabled button to become enabled.
  const noticesAfterTouch = async (touched: string) => {
    await till.pass(4000);
    for (let presses = 0; presses < 2; presses++) {
      if (touched === 'F12') await till.press('F12');
      else await till.page.locator(touched).click({ force: true });
    }
    return till.toasts();
  };
  for (const key of ['#payBtn', 'F12'])
    expect(await noticesAfterTouch(key)).toEqual(['Чек пуст — сначала добавьте товар']);
  expect(await noticesAfterTouch('#universalProductBtn')).toEqual(['Универсальный продукт не настроен']);
  await setCart(till, [line(1, { promo: { percent: 5 } }), line(2, { price: 0 }), line(3)]);
  expect(await noticesAfterTouch('#discountBtn')).toEqual(['В чеке есть акционные товары']);
  for (const key of ['#payBtn', 'F12']) {
    // The selection is first moved to the third line, so index 1 afterwards proves that the touch
    // itself jumped to the line without a price.
    await till.run('selectItem(2)');
    expect(await noticesAfterTouch(key)).toEqual([expect.stringContaining('товары без цены')]);
    expect([await till.run('selectedIndex'), await till.openWindows()]).toEqual([1, []]);
  }
  // The line without a price is still selected from the check before, so this deletes it and the
  // payment can open. 95 + 100 = 195 is due, and only 5 is entered.
  await till.run('deleteSelected(); openPaymentModal(); paymentNumpadPress("5")');
  expect(await noticesAfterTouch('#paymentPayBtn')).toEqual(['Сумма недостаточна для оплаты покупки']);
});

test('"ОПЛАТА" shows that it waits while a scanned code is being looked up', async () => {
  const till = await tills.open('offline', { host: { getOnlineStatus: { online: false } } });
  // The lookup stays unfinished until the test calls `found`. The closing 0 gives the script a
  // plain value as its result instead of the assigned function.
  await till.run(
    'DesktopBridge.getProductByBarcodeOffline = () => new Promise((found) => (window.found = found)); 0',
  );
  const isPayButtonSpinning = () => till.run(`getComputedStyle(payBtn, '::after').animationName === 'spin'`);
  await till.scan('4870000000001');
  await till.page.locator('#payBtn').click({ force: true });
  // The receipt is still empty, yet there is no notice about it: the touch is kept until the
  // lookup has ended.
  expect([await isPayButtonSpinning(), await till.toasts()]).toEqual([true, []]);
  await till.run(`found({ success: true, product: ${JSON.stringify(product(1))} })`);
  // No second touch is made. The payment opens because of the one made while the lookup was
  // running.
  await expect.poll(() => till.openWindows()).toEqual(['paymentModal']);
  expect(await isPayButtonSpinning()).toBe(false);
});

test('the parts of a bundle are chosen first, and each bundle gets its own line', async () => {
  const till = await openTill();
  // Replaces the choice window and keeps its callback, so the test can answer in place of the
  // cashier.
  await till.run(`
    let answer;
    window.openBundleChoiceModal = (product, done) => (answer = done);
    window.choose = (chosen) => answer(chosen);`);
  const bundle = product(1, { is_bundle: true, bundle_choices: [{ name: 'Напиток' }] });
  // `null` stands for a cancelled choice and adds nothing. An empty list is a real answer and adds
  // a bundle without parts, so three rounds give two lines.
  for (const chosen of [null, [{ product_id: 2, name: 'Чай', quantity: 1 }], []]) {
    await addProduct(till, bundle);
    await till.run(`choose(${JSON.stringify(chosen)})`);
  }
  expect(await till.run('cart.map((line) => [line.is_bundle, line.chosen_components.length])')).toEqual([
    [true, 1],
    [true, 0],
  ]);
});

test('a universal product costs what the cashier types', async () => {
  const till = await openTill({ universal_product_id: 99 });
  const addUniversalProduct = (keys: string) =>
    till.run(
      `openUniversalProductModal(); for (const key of '${keys}') universalNumpadPress(key); addUniversalProduct()`,
    );
  // A point alone is no price, so it is refused with a notice and adds no line.
  await addUniversalProduct('.');
  expect(await till.toasts()).toEqual(['Введите цену']);
  // The second point and the third decimal are ignored: the keys 1 2 . 3 . 4 5 give 12.34.
  await addUniversalProduct('12.3.45');
  await addUniversalProduct('5');
  // Both lines have product 99 but stay separate, because each has its own typed price.
  expect(await till.run('cart.map((line) => [line.product_id, line.price, line.name])')).toEqual([
    [99, 12.34, 'Универсальный товар'],
    [99, 5, 'Универсальный товар'],
  ]);
  expect(await till.openWindows()).toEqual([]);
});

const universalProduct = product(99, { name: 'Универсальный товар', price: 0 });

test.each([
  ['by the server', 'online', { is_universal: true }],
  ['only by the shop’s settings', 'online', {}],
  ['by the till’s own list of products, while a weight is asked', 'offline', { is_universal: 1 }],
] as const)(
  'the code of a universal product, recognised %s, makes the till ask for its price',
  async (_, edition, flag) => {
    // In the case without a flag, the product can be recognised only by comparing its id with
    // `universal_product_id`.
    const found = { ...universalProduct, ...flag };
    const till = await tills.open(edition, {
      data: { storeSettings: { universal_product_id: 99 } },
      server: { [`/api/pos/product/${found.barcode}`]: { body: found } },
      host: {
        getOnlineStatus: { online: edition === 'online' },
        getProductByBarcodeOffline: { success: true, product: found },
      },
    });
    await setCart(till, [line(1, { unit: 'кг' })]);
    // The price window then has to open above a weight question, and the digits must go to the
    // price and not to the weight.
    if (edition === 'offline') await till.run('openQtyModalForItem(null, 0)');
    const scanByCable = async () => {
      await till.push('scanner:code', { code: found.barcode });
      await till.pass(1000);
    };
    await scanByCable();
    await till.type('30');
    // A second universal product has to wait until the cashier has typed the first price. Otherwise it would
    // get that price.
    await scanByCable();
    expect(await till.toasts()).toContainEqual(expect.stringContaining('Сначала введите цену'));
    // The refused scan must not have cleared the 30, which this digit completes to 300.
    await till.type('0');
    await till.press('Enter');
    await scanByCable();
    await till.press('Escape');
    await scanByCable();
    await till.type('300');
    await till.press('Enter');
    // Of the scans, the first and the last led to a sale, the second was refused and the third was
    // cancelled with Escape. The first line still has quantity 1, so no typed digit reached its
    // weight.
    expect(await till.run('cart.map((line) => [line.product_id, line.price, line.quantity])')).toEqual([
      [1, 100, 1],
      [99, 300, 1],
      [99, 300, 1],
    ]);
    // In the offline case the interrupted weight question is still waiting after both sales.
    expect(await till.openWindows()).toEqual(edition === 'offline' ? ['qtyModal'] : []);
  },
);

test('each pack with a marking code is sold once, with its own code', async () => {
  const till = await openTill({ pos_block_sale_without_stock: true });
  // The code is pasted into a script between single quotes. `\\x1d` thus reaches the page as an
  // escape, which the page turns into one control character.
  const addMarkedPack = (pack: object, code: string) =>
    till.run(`addToCartWithMarkCode(${JSON.stringify(pack)}, '${code}')`);
  const pack = product(1, { stock_quantity: 2 });
  await addMarkedPack(pack, 'A');
  expect(await till.toasts()).toEqual(['Маркировка: OFD не настроен']);
  expect(await addMarkedPack(pack, 'A')).toBe(false);
  // The separator is left out when codes are compared. Otherwise the same pack could be sold twice
  // through two different scanners.
  expect(await addMarkedPack(pack, '\\x1dA'), 'the same pack by a scanner that sends separators').toBe(false);
  await addMarkedPack(pack, 'B');
  // The packs A and B have used up the stock of 2, so a new code alone is not enough to sell a
  // third pack.
  expect(await addMarkedPack(pack, 'C')).toBe(false);
  expect(await till.toasts()).toEqual(
    expect.arrayContaining([
      '«Товар 1»: эта пачка уже в чеке',
      'Недостаточно остатка «Товар 1»: доступно 0 шт.',
    ]),
  );
  // A keg has one marking code for many portions.
  const beer = product(2, { unit: 'л' });
  await addMarkedPack(beer, 'K');
  await addMarkedPack(beer, 'K');
  // The code K appears twice because its product is sold by the litre. Each portion has its own
  // line, since lines with a marking code are not increased.
  expect(await till.run('cart.map((line) => line.mark_code)')).toEqual(['A', 'B', 'K', 'K']);
});
