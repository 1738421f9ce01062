/** Selling by touch: quick products, the bundle wizard, articles with their variants. */
import { afterEach, describe, expect, test } from 'vitest';
import { line, product } from './goods.ts';
import { type Edition, finishDoubleTouch, replaceNbsp, type Till, type TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();
let till: Till;
// Runs after every test on the till which that test assigned. It also guards the names made of
// markup: if the page inserted one as HTML, its onerror would throw.
afterEach(() => expect(till.errors).toEqual([]));

const QUICK_PRODUCTS_PATH = '/api/pos/quick-products';
/**
 * Holds a tag, double quotes and a single quote, so it can break out of HTML text as well as out
 * of a quoted attribute.
 */
const MARKUP = `<img src=x onerror="throw 1">'`;

/** Waits before the touch, so that it is not the second half of a double touch. */
async function touchElement(selector: string, hasText?: string): Promise<void> {
  await till.pass(400);
  // hasText matches a part of the text, so 'img' finds the tile named MARKUP. With several matches
  // the first one is touched, and force skips Playwright's checks that the element can be clicked.
  await till.page.locator(selector, { hasText }).first().click({ force: true });
}

/**
 * allTextContents() does not wait for elements, so the whole list is polled until it matches. The
 * returned assertion must be awaited. Non-breaking spaces are replaced so that expectations can
 * use ordinary ones.
 */
const expectTexts = (selector: string) =>
  expect.poll(async () => replaceNbsp(await till.page.locator(selector).allTextContents()));
const cartLines = () => till.run(`cart.map((line) => line.product_id + ' × ' + line.quantity)`);
const requestsTo = (path: string) => till.asked.filter((request) => request.path === path);

/**
 * The second group carries markup in its name and icon, and a second CSS declaration in its
 * colour, to show whether any of them gets into the page unescaped.
 */
const groups = [
  { id: 1, name: 'Выпечка' },
  { id: 2, name: MARKUP, icon: '<b>', color: 'red; position: fixed' },
];
const localGroups = { getQuickCategoriesOffline: { success: true, categories: groups } };

/** Opens the first group of quick products. Its products come from the till's own data. */
async function openQuickGroup(items: object[], rules: object = {}, options: TillOptions = {}): Promise<void> {
  // The options are spread last and are not merged: a test that passes its own host replaces the
  // groups and the products together.
  till = await tills.open('online', {
    host: { ...localGroups, getQuickProductsOffline: { success: true, items } },
    data: { storeSettings: rules },
    ...options,
  });
  await till.run('localSearchMode = true; openQuickProductsModal()');
  await touchElement('.quick-group');
}

async function addAllQuickProducts(): Promise<void> {
  // all() returns whatever tiles exist at that moment, even none, so the first tile has to be
  // there before the loop starts.
  await till.page.locator('.quick-product').first().waitFor();
  for (const tile of await till.page.locator('.quick-product').all()) {
    // The pause keeps a touch from being taken as the second half of a double touch. The tiles are
    // touched from first to last, which fixes the order in which the products are chosen.
    await till.pass(400);
    await tile.click();
  }
  await touchElement('#quickApplyBtn');
}

describe('quick products', () => {
  test('chosen products stay chosen in other groups, and make the same lines as scanned ones', async () => {
    // These fields must survive the way into the cart, with two changes: service_fee 1 becomes
    // true, and quick_added, which comes with the product as true, must end as false.
    const own = { promo: { percent: 10, name: 'Цена дня' }, service_fee: 1, ntin: '0200', quick_added: true };
    await openQuickGroup([product(1), product(2, own), product(3, { name: MARKUP })]);
    // The second touch on 'Товар 1' takes it out again. That leaves the MARKUP product as number 1
    // and product 2 as number 2, while product 1 has an empty mark.
    for (const name of ['Товар 1', 'img', 'Товар 2', 'Товар 1']) await touchElement('.quick-product', name);
    await touchElement('#quickTabs button');
    await expectTexts('.quick-mark').toEqual(['', '2', '1']);
    // A tag is the number in the order of choosing, followed by the name, of which at most 22
    // characters are expected for the long one.
    await expectTexts('.quick-tag').toEqual([`1${MARKUP.slice(0, 22)}`, '2Товар 2']);
    expect(await till.text('quickTitle')).toBe(MARKUP);

    await touchElement('#quickApplyBtn', 'Добавить (2)');
    expect(await till.run('cart')).toMatchObject([
      { product_id: 3 },
      { product_id: 2, promo: own.promo, service_fee: true, ntin: '0200', quick_added: false },
    ]);
    // With equal prices of 100, product 3 gives 100 and product 2 gives 90 after its 10 percent
    // promo.
    expect(await till.run('getCartTotal()')).toBe(190);
  });

  const kgProduct = (id: number, more = {}) => product(id, { unit: 'кг', ...more });
  const litreProduct = (id: number, more = {}) => product(id, { unit: 'л', ...more });
  // biome-ignore format: a table
  test.each<[string, object, object[], string[], string[]]>([
    ['in the order in which the products were chosen', {}, [kgProduct(3), product(2), kgProduct(1)], ['Товар 3', 'Товар 1'], ['1 × 0.5', '2 × 1']],
    ['each weighing gets its own line', { pos_quick_weighted_separate_lines: true }, [kgProduct(1)], ['Товар 1'], ['1 × 0.5']],
    ['none for a product without a price', {}, [product(2), kgProduct(3, { price: 0 })], [], ['1 × 0.5', '2 × 1']],
    ['none for litres', {}, [litreProduct(2)], [], ['1 × 0.5', '2 × 1']],
    ['litres too, if the shop asks for weights', { pos_ask_weight_on_add: true }, [litreProduct(2)], ['Товар 2'], ['1 × 0.5']],
    ['none for a fixed portion', { pos_liter_quick_qty: 1.5, pos_ask_weight_on_add: true }, [litreProduct(1)], [], ['1 × 2']],
    ['less than a litre is left', { pos_block_sale_without_stock: true }, [litreProduct(2, { stock_quantity: 0.4 })], ['Товар 2'], ['1 × 0.5']],
  ])('the till asks for the right weights: %s', async (_, rules, goods, questions, receipt) => {
    // The goods are touched in table order. In the first row that is 3, 2, 1: weights are asked
    // for 3 and then 1, while 2, which is not weighed, goes straight into the cart.
    await openQuickGroup(goods, rules);
    // Product 1 is already in the cart with 0.5. The row with a fixed portion builds on this: 0.5
    // + 1.5 gives the expected '1 × 2' without a question.
    await till.run(`cart = [${JSON.stringify(line(1, { unit: 'кг', quantity: 0.5 }))}]`);
    await addAllQuickProducts();
    const seen = [];
    // The pause comes before every check, the first one included, because the next question may
    // open only a moment after the last one has closed. Escape skips the weight, so a skipped
    // product must not change the receipt.
    for (await till.pass(200); await till.isShown('qtyModal'); await till.pass(200)) {
      seen.push(await till.text('qtyModalProduct'));
      await till.press('Escape');
    }
    expect([seen, await cartLines()]).toEqual([questions, receipt]);
  });

  test('the payment window does not open before the till has asked for a weight', async () => {
    await openQuickGroup([kgProduct(1)]);
    // A line for the same product is already there, so the receipt is not empty when F12 is
    // pressed, and the window asks how much to add to it.
    await till.run(`cart = [${JSON.stringify(line(1, { unit: 'кг' }))}]`);
    await addAllQuickProducts();
    await till.press('F12');
    await till.pass(200);
    expect(await till.openWindows()).toEqual(['qtyModal']);
    expect(await till.text('qtyModalTitle')).toBe('Сколько добавить?');
  });

  test('a bag with a weight label keeps its weight, and the next one gets its own line', async () => {
    await openQuickGroup([kgProduct(1)]);
    // The weight comes from the label, so no question is asked here. The line must not be used for
    // a later weighing of the same product.
    await till.run(`addToCart(${JSON.stringify(product(1, { unit: 'кг', weight_from_barcode: 0.845 }))})`);
    await addAllQuickProducts();
    await till.pass(200);
    expect(await till.text('qtyModalTitle')).toBe('Введите вес');
    await till.type('0.6');
    await till.press('Enter');
    // Merging both weighings would give a single line of 1.445. Two lines keep the labelled bag as
    // it was.
    expect(await till.run('cart.map((own) => own.quantity)')).toEqual([0.845, 0.6]);
  });

  test('several bundles are put together one after the other, and weights are asked afterwards', async () => {
    // One gift is enough to make the wizard open, so each bundle needs a touch on the next button
    // before it enters the cart.
    const bundle = (id: number) => product(id, { is_bundle: 1, bonus_components: [{ product_id: 9 }] });
    await openQuickGroup([bundle(1), kgProduct(2), bundle(3), bundle(4)]);
    await addAllQuickProducts();
    await expectTexts('#bcModalTitle').toEqual(['Товар 1']);
    await touchElement('#bcNextBtn');
    await expectTexts('#bcModalTitle').toEqual(['Товар 3']);
    await till.press('Escape');
    await expectTexts('#bcModalTitle').toEqual(['Товар 4']);
    await touchElement('#bcNextBtn');
    await till.pass(200);
    // Product 2 enters the cart at once with quantity 1, ahead of the bundles that wait for their
    // wizard. Bundle 3 is missing because of Escape, which did not stop bundle 4. Only then is the
    // weight of product 2 asked.
    expect([await cartLines(), await till.openWindows()]).toEqual([
      ['2 × 1', '1 × 1', '4 × 1'],
      ['qtyModal'],
    ]);
  });

  test('weights are asked only after a bundle, even if its products load slowly', async () => {
    const bundle_choices = [{ choice_count: 0, allowed_product_ids: [9] }];
    await openQuickGroup([kgProduct(1), product(2, { is_bundle: 1, bundle_choices })]);
    // The wizard's product stays unloaded until the test calls late(). The closing 0 makes the
    // script's result a number instead of the function just assigned.
    await till.run(
      'DesktopBridge.getProductByIdOffline = () => new Promise((done) => (window.late = done)); 0',
    );
    await addAllQuickProducts();
    await till.pass(200);
    // While the bundle is still loading, the weight window must not take its turn first, although
    // product 1 was chosen earlier.
    expect(await till.openWindows()).toEqual([]);
    await expect.poll(() => till.run(`typeof late`)).toBe('function');
    await till.run('late({ success: true })');
    await expect.poll(() => till.openWindows()).toEqual(['bundleChoiceModal']);
    await touchElement('#bcNextBtn');
    await till.pass(200);
    expect(await till.openWindows()).toEqual(['qtyModal']);
  });

  test('in a browser with a slow server, the window opens before its tiles come, even if it is touched again', async () => {
    till = await tills.open('browser');
    // The handler neither answers nor passes the request on, so it hangs and the page stays in its
    // loading state.
    await till.page.route(`**${QUICK_PRODUCTS_PATH}?*`, () => {});
    for (const _ of [1, 2]) {
      // Without void the script would wait for an opening that cannot finish while the request
      // hangs.
      await till.run('void openQuickProductsModal()');
      await till.pass(650);
    }
    await expect.poll(() => till.openWindows()).toEqual(['quickProductsModal']);
    expect(await till.text('quickProductsModal')).toContain('Загрузка...');
  });

  test('a double touch on a group chooses no product, and a late answer is not shown under another tab', async () => {
    await openQuickGroup([product(1)]);
    await touchElement('#quickBackBtn');
    await till.pass(400);
    // The first touch opens the group, and the second lands where a product tile may already be.
    // The empty mark below shows that it chose nothing.
    await till.page.locator('.quick-group').first().dblclick({ delay: 100 });
    await expectTexts('.quick-mark').toEqual(['']);

    // The answer for the second group is held back until the cashier has returned to the list of
    // groups. When it arrives, the group tiles must stay.
    await till.run(`DesktopBridge.getQuickProductsOffline = () => new Promise((done) => (window.late = done));
      selectQuickCategory(2, 'Другая'); quickProductsBack()`);
    await till.run('late(hostAnswers.getQuickProductsOffline)');
    await expectTexts('#quickTiles .tile-name').toEqual(['Выпечка', MARKUP]);
  });

  test('the tab of the open group is visible, wherever it stands among the groups', async () => {
    const categories = Array.from({ length: 24 }, (_, id) => ({ id, name: `Группа номер ${id}` }));
    await openQuickGroup([], {}, { host: { getQuickCategoriesOffline: { success: true, categories } } });
    // The last, an early and a middle group, so that the row of tabs has to move in both
    // directions.
    for (const id of [23, 2, 11]) {
      await till.run(`selectQuickCategory(${id}, 'Группа номер ${id}')`);
      const { x, y } = (await till.page.locator('#quickTitle').boundingBox())!;
      // elementFromPoint() returns the topmost element at a place on the screen, so the check
      // fails if the tab is scrolled out of view or covered by another one. The 20 px lead from
      // its corner into the tab.
      expect(await till.run(`document.elementFromPoint(${x + 20}, ${y + 20}).id`)).toBe('quickTitle');
    }
  });

  test('after a failure the till does not ask the server for 30 seconds, but stays online', async () => {
    till = await tills.open('online', {
      host: localGroups,
      server: { [QUICK_PRODUCTS_PATH]: { status: 500 } },
    });
    // Each row is a wait and the total number of requests after it. The waits add up: at 29
    // seconds the count is still 1, and at 31 seconds the pause is over and a second request goes
    // out.
    for (const [wait, requests] of [
      [0, 1],
      [29_000, 1],
      [2000, 2],
    ]) {
      await till.page.clock.fastForward(wait!);
      // The flag is set before each opening, so the check below proves that the failed request did
      // not switch the till to offline.
      await till.run('closeQuickProductsModal(); isOnline = true; openQuickProductsModal()');
      await expectTexts('.quick-group .tile-name').toEqual(['Выпечка', MARKUP]);
      expect([requestsTo(QUICK_PRODUCTS_PATH).length, await till.run('isOnline')]).toEqual([requests, true]);
    }
  });

  // The first paragraph in two of the cases. The second paragraph differs: the browser points to
  // the settings, the offline till to synchronisation.
  const NO_GROUPS_TEXT = 'Нет категорий быстрых товаров.';
  // biome-ignore format: a table
  test.each<[Edition, TillOptions, string[]]>([
    ['browser', { server: { [QUICK_PRODUCTS_PATH]: 'away' } }, ['Недоступно']],
    ['browser', { server: { [QUICK_PRODUCTS_PATH]: { body: { type: 'categories', items: [] } } } }, [NO_GROUPS_TEXT, 'Настройте их в разделе Товары → Быстрые товары']],
    ['online', { host: { getQuickCategoriesOffline: 'fails' } }, ['Ошибка загрузки']],
    ['offline', {}, [NO_GROUPS_TEXT, 'Синхронизируйте данные при подключении к сети.']],
  ])('if there are no groups, the %s page says why (%#)', async (edition, options, note) => {
    till = await tills.open(edition, options);
    await till.run('openQuickProductsModal()');
    await expectTexts('#quickTiles p').toEqual(note);
  });
});

describe('the bundle wizard', () => {
  const PRODUCTS_BY_IDS_PATH = '/api/pos/products-by-ids';
  // The answer is the same whatever ids are asked for, and product 4 is not in it. This stands for
  // a product that is allowed in the bundle but can't be loaded.
  const server = {
    [PRODUCTS_BY_IDS_PATH]: { body: { products: [product(3), product(5), product(7, { name: MARKUP })] } },
  };
  // Gives three steps: exactly three products with repeats, then one or two without repeats, then
  // the gifts. Product 8 is no bonus and so is not offered as a gift, and the quantity 0 of
  // product 9 must become 1 in the result.
  const breakfast = product(1, {
    is_bundle: true,
    bundle_choices: [
      { name: 'Выпечка', choice_count: 3, allow_duplicates: true, allowed_product_ids: [7, 3, 4, 5] },
      { choice_count: 2, exact_count: false, allowed_product_ids: [3, 5] },
    ],
    components: [
      { product_id: 8, name: 'Ложка', quantity: 1, is_bonus: false },
      { product_id: 9, name: 'Печенье', quantity: 0, is_bonus: true },
      { product_id: 10, name: 'Открытка', quantity: 1, is_bonus: true },
    ],
  });
  const addBundleScript = `addToCart(${JSON.stringify(breakfast)})`;
  const isNextDisabled = () => till.page.locator('#bcNextBtn').isDisabled();

  test('allows only as many products as each step permits, and returns the chosen products and gifts', async () => {
    till = await tills.open('browser', { server });
    await till.run(addBundleScript);
    // The tiles follow the order of allowed_product_ids, 7, 3, 4, 5, and leave out product 4,
    // which the server did not return.
    await expectTexts('.bundle .tile-name').toEqual([MARKUP, 'Товар 3', 'Товар 5']);
    for (const name of ['img', 'Товар 3']) await touchElement('.bundle .tile', name);
    expect([await till.text('bcModalProgress'), await isNextDisabled()]).toEqual(['Выбрано 2 из 3', true]);
    // The first touch raises the MARKUP product to two and the total to three. The next two
    // touches exceed the limit, yet the message appears only once.
    for (const name of ['img', 'Товар 5', 'img']) await touchElement('.bundle .tile', name);
    expect(await till.toasts()).toEqual(['Достигнут максимум: 3 шт.']);
    await touchElement('#bcNextBtn');

    expect([await till.text('bcModalStep'), await isNextDisabled()]).toEqual(['Шаг 2 из 3 — Выбор', true]);
    // Repeats are not allowed in this step, so the second touch on 'Товар 3' adds nothing. The
    // touch on the count of the last tile then takes out 'Товар 5' and leaves one product.
    for (const name of ['Товар 5', 'Товар 3', 'Товар 3']) await touchElement('.bundle .tile', name);
    await touchElement('.bundle-place:last-child .bundle-count');
    expect(await till.text('bcModalProgress')).toBe('Выбрано 1 (можно от 1 до 2)');
    await touchElement('#bcBackBtn');
    // Going back must keep what was chosen in the first step: two of MARKUP and one of product 3.
    await expectTexts('.bundle-count').toEqual(['×2', '×1']);
    await touchElement('#bcNextBtn');

    // The second half of a double touch must not answer the question about the gifts.
    await till.pass(400);
    await till.page.dblclick('#bcNextBtn');
    await touchElement('.gift:last-child .btn', 'Не давать');
    await touchElement('#bcNextBtn', 'Готово');
    // Product 3 stands twice because each step reports its own choice. Within the first step it
    // comes before product 7, although 7 was touched first. The declined gift 10 is absent.
    expect(await till.run('cart.map((line) => line.chosen_components)')).toEqual([
      [
        { product_id: 3, name: 'Товар 3', quantity: 1 },
        { product_id: 7, name: MARKUP, quantity: 2 },
        { product_id: 3, name: 'Товар 3', quantity: 1 },
        { product_id: 9, name: 'Печенье', quantity: 1, bonus: true },
      ],
    ]);

    await till.run(addBundleScript);
    // For the second bundle only product 4 is requested again: 3, 5 and 7 are known by now. The
    // second step caused no request of its own, because its products belong to the first step too.
    await expect
      .poll(() => requestsTo(PRODUCTS_BY_IDS_PATH).map(({ body }) => body))
      .toEqual([{ ids: [7, 3, 4, 5] }, { ids: [4] }]);
  });

  test('gives each caller its own answer, and no answer after Escape', async () => {
    till = await tills.open('browser');
    const gifts = JSON.stringify({ bonus_components: [{ product_id: 9, quantity: 2 }] });
    const openBundleFor = (who: string, bundle = gifts) =>
      till.run(
        `openBundleChoiceModal(${bundle}, (chosen) =>
          spied.push(['${who}', chosen?.map(({ quantity }) => quantity) ?? null]))`,
      );
    // A bundle with nothing to choose answers at once with an empty list, which differs from the
    // null of a cancelled choice.
    await openBundleFor('nothing to ask', '{}');
    await openBundleFor('escaped');
    await till.press('Escape');
    // Calls the next step after the window has closed. The caller forgotten by Escape must get no
    // answer from it, not even null.
    await till.run('_bcNext()');
    await openBundleFor('cancelled');
    await touchElement('#bcBackBtn', 'Отмена');
    expect(await till.spied()).toEqual([
      ['nothing to ask', []],
      ['cancelled', null],
    ]);
  });

  test('a bundle that is scanned while another one is being chosen waits until that choice has ended', async () => {
    till = await tills.open('browser');
    const bundle = (id: number) => product(id, { is_bundle: true, bonus_components: [{ product_id: 9 }] });
    // Only the first bundle opens its wizard. The other three wait, and each is announced by a
    // message.
    for (const id of [1, 2, 3, 4]) await till.run(`addToCart(${JSON.stringify(bundle(id))})`);
    expect(await till.toasts()).toEqual([2, 3, 4].map((id) => `Следующий комплект: Товар ${id}`));
    await touchElement('#bcNextBtn');
    // The payment window does not open between two bundles.
    await till.run('openPaymentModal()');
    await expectTexts('#bcModalTitle').toEqual(['Товар 2']);
    await till.press('Escape');
    await expectTexts('#bcModalTitle').toEqual(['Товар 3']);
    await touchElement('#bcBackBtn', 'Отмена');
    await expectTexts('#bcModalTitle').toEqual(['Товар 4']);
    await touchElement('#bcNextBtn');
    await till.pass(200);
    // Bundles 2 and 3 were dropped by Escape and by the cancel button, and neither ended the
    // queue. The payment window refused earlier must not open later on its own either.
    expect([await till.openWindows(), await till.run('cart.map((own) => own.product_id)')]).toEqual([
      [],
      [1, 4],
    ]);
  });

  test('stays open when the cashier skips the weight of another product, which is asked above it', async () => {
    till = await tills.open('browser', { data: { storeSettings: { pos_ask_weight_on_add: true } }, server });
    await till.run(`addToCart(${JSON.stringify(product(2, { unit: 'кг' }))}); ${addBundleScript}`);
    await expect.poll(() => till.openWindows()).toEqual(['bundleChoiceModal', 'qtyModal']);
    // One Escape closes only the weight question. The wizard below it must keep its choice open.
    await till.press('Escape');
    expect(await till.openWindows()).toEqual(['bundleChoiceModal']);
  });

  test('a receipt is parked only after the choice for a bundle that was scanned just before', async () => {
    till = await tills.open('browser', { server: { ...server, '/api/pos/hold-receipt': { status: 500 } } });
    // Parking is requested in the same script that adds the bundle, before its products have
    // loaded. void keeps the script from waiting for a parking that itself waits for the cashier.
    await till.run(`cart = [${JSON.stringify(line(2))}]; ${addBundleScript}; void holdCurrentReceipt()`);
    await expect.poll(() => till.openWindows()).toEqual(['bundleChoiceModal']);
    await till.pass(1000);
    expect(requestsTo('/api/pos/hold-receipt')).toEqual([]);
    // The wizard is closed without a choice and another product is added at once. The parked
    // receipt must hold products 2 and 5 but not the bundle, so the cart has to be read after the
    // choice has ended, not when parking was requested.
    await till.run(`_bcCloseModal(); addToCart(${JSON.stringify(product(5))})`);
    await expect
      .poll(() => requestsTo('/api/pos/hold-receipt').map(({ body }) => (body as { items: object[] }).items))
      .toMatchObject([[{ product_id: 2 }, { product_id: 5 }]]);
  });

  test('a receipt is not parked while the weight of a chosen product is still missing', async () => {
    const bundle = (id: number) => product(id, { is_bundle: 1, bonus_components: [{ product_id: 9 }] });
    await openQuickGroup([bundle(1), product(2, { unit: 'кг' }), bundle(3)]);
    // The listener asks for parking on the very touch that adds the products, so the request meets
    // a queue of two bundles and one weight.
    await till.run(
      `holdAtOnce = () => void holdCurrentReceipt(); quickApplyBtn.addEventListener('click', holdAtOnce)`,
    );
    await addAllQuickProducts();
    for (const name of ['Товар 1', 'Товар 3']) {
      await expectTexts('#bcModalTitle').toEqual([name]);
      await touchElement('#bcNextBtn');
    }
    await till.pass(1000);
    // Product 2 stands in the cart with quantity 1 only until it is weighed. Parking now would
    // store that quantity, so the till gives up and says so.
    expect([await till.openWindows(), await cartLines()]).toEqual([
      ['qtyModal'],
      ['2 × 1', '1 × 1', '3 × 1'],
    ]);
    expect(await till.toasts()).toContainEqual(expect.stringContaining('Чек не отложен'));
  });

  test('the payment window waits for a bundle whose products are still loading', async () => {
    till = await tills.open('browser', { server });
    // All three steps run in one script, which leaves no time for the bundle's products to load
    // before payment is requested.
    await till.run(`cart = [${JSON.stringify(line(2))}]; ${addBundleScript}; openPaymentModal()`);
    await expect.poll(() => till.openWindows()).toEqual(['bundleChoiceModal']);
  });
});

describe('articles', () => {
  const ARTICLES_PATH = '/api/pos/articles';
  const articleList = {
    success: true,
    total: 1,
    items: [{ id: 1, name: MARKUP, price_min: 90, price_max: 1200, stock: 0 }],
  };
  // The stock is the id minus one, so variant 1 has none and is the sold-out one, while variants 2
  // to 4 have 1 to 3.
  const variant = (id: number, values: string, price = 100) => ({
    values: values.split(' '),
    product: product(id, { price, stock_quantity: id - 1 }),
  });
  // The values of a variant line up with the attributes that have values: 'Пустой' is skipped.
  // 'УЗ' and 'бязь' occur in no variant, so no buttons are expected for them.
  const articleCard = {
    success: true,
    article: { name: 'Штора' },
    attributes: [
      { name: 'Страна', values: ['КЗ', 'УЗ'] },
      { name: 'Пустой', values: [] },
      { name: 'Ткань (верх)', values: ['лён', 'шёлк', 'бязь'] },
      { name: 'Цвет', values: ['белый', 'синий'] },
      { name: 'Размер (окно)', values: ['S', 'M'] },
    ],
    variants: [
      variant(1, 'КЗ лён белый S'),
      variant(2, 'КЗ лён синий S'),
      variant(3, 'КЗ шёлк синий S', 1200),
      variant(4, 'КЗ шёлк синий M', 900),
    ],
  };

  async function openArticles(edition: Edition, options: TillOptions): Promise<void> {
    till = await tills.open(edition, options);
    await till.run('openArticlesModal()');
  }

  test('a variant is chosen row by row, and a new choice clears the rows below it', async () => {
    await openArticles('browser', {
      server: { [ARTICLES_PATH]: { body: articleList }, [`${ARTICLES_PATH}/1`]: { body: articleCard } },
    });
    await expectTexts('.article').toEqual([`${MARKUP}90–1 200 ₸нет в наличии`]);
    await touchElement('.article');
    // The price is shown with "от" where variants differ: 'шёлк' costs 1200 or 900, so 900 is
    // shown. The country has one usable value and needs no touch, so the prompt goes straight to
    // the fabric.
    await expectTexts('.variant-row .btn').toEqual(['КЗ', 'лён100 ₸', 'шёлкот 900 ₸']);
    expect(await till.text('variantPrompt')).toBe('Выберите ткань');
    for (const value of ['лён', 'белый']) await touchElement('.variant-row .btn', value);
    await expectTexts('.variant.sold-out').toEqual(['S100 ₸нет']);

    // The new fabric drops the colour chosen under the old one, so the sizes disappear until a
    // colour is touched again.
    await touchElement('.variant-row .btn', 'шёлк');
    expect(await till.text('variantTiles')).toBe('Нажмите цвет выше');
    await touchElement('.variant-row .btn', 'синий');
    expect(await till.text('variantPrompt')).toBe('КЗ, шёлк, синий — выберите размер');
    await touchElement('.variant', 'M');
    expect([await cartLines(), await till.openWindows()]).toEqual([['4 × 1'], []]);
  });

  test('with a slow server, impatient touches on an article do not begin the wait anew', async () => {
    await openArticles('browser', { server: { [ARTICLES_PATH]: { body: articleList } } });
    let requests = 0;
    // Counts the requests and leaves them unanswered, so the article is still loading at the
    // second and third touch.
    await till.page.route(`**${ARTICLES_PATH}/1`, () => void requests++);
    for (const _ of [1, 2, 3]) await touchElement('.article');
    expect(await till.toasts()).toEqual(['Варианты ещё загружаются']);
    expect(requests).toBe(1);
  });

  test('without the server the till uses its own data; a single product is added immediately, but not after "Закрыть"', async () => {
    // No variants and exactly one other product: with nothing to choose between, the till adds it
    // without opening a choice.
    const lone = { ...articleCard, variants: [], others: [product(6)] };
    await openArticles('online', {
      server: { [ARTICLES_PATH]: { status: 500 }, [`${ARTICLES_PATH}/1`]: { status: 500 } },
      host: { getArticlesOffline: articleList, getArticleVariantsOffline: lone },
    });
    await finishDoubleTouch(till.page.locator('.article'));
    await touchElement('.article');
    await expect.poll(cartLines).toEqual(['6 × 1']);
    expect([await till.openWindows(), requestsTo(`${ARTICLES_PATH}/1`).length]).toEqual([[], 1]);

    await till.run('localSearchMode = true; openArticlesModal()');
    // Touching and closing in one script lets the window close before the answer is handled. A
    // late answer must not add the product, or the line would become '6 × 2'.
    await till.run(`document.querySelector('.article').click(); closeArticlesModal()`);
    expect(await cartLines()).toEqual(['6 × 1']);
  });

  test('the search sends the typed text once, and the on-screen keyboard closes with the window', async () => {
    await openArticles('offline', { host: { getArticlesOffline: { success: true, items: [] } } });
    await touchElement('#articlesModal .search-button');
    await till.type(' ab');
    // Gives the search time to send its request after the last key. One call for the whole text is
    // expected, without the leading space.
    await till.pass(300);
    await expectTexts('#articlesTiles').toEqual(['Ничего не найдено']);
    // The filter drops calls with an empty query, such as the one that fills the list when the
    // window opens.
    expect((await till.hostCalls('getArticlesOffline')).filter(([, query]) => query)).toEqual([[1, 'ab']]);
    await till.run('closeArticlesModal()');
    expect(await till.isShown('virtualKeyboard')).toBe(false);
  });

  test('without the server a browser tells that the tag on the goods can still be scanned', async () => {
    await openArticles('browser', { server: { [ARTICLES_PATH]: 'away' } });
    await till.run('isOnline = false; articlesPage(1)');
    await expectTexts('#articlesTiles p:last-child').toEqual(['Бирку можно отсканировать как обычно.']);
  });

  const universal = { universal_product_enabled: true, universal_product_id: 5 };
  // Each row gives the number of articles, the shop's settings and the entries that must be
  // visible. Without articles no entry for them appears. The last row shows the card taking over
  // when the universal product keeps its button.
  test.each<[number, object, string[]]>([
    [0, {}, ['universalProductBtn']],
    [1, {}, ['ownBtn', 'universalProductBtn']],
    [1, { pos_allow_discount: true }, ['ownBtn']],
    [1, { pos_allow_discount: true, ...universal }, ['ownCard', 'universalProductBtn']],
  ])(
    'the button for articles takes a free place on the screen: %i articles, %o',
    async (total, storeSettings, shown) => {
      const server = { '/api/health': {}, [ARTICLES_PATH]: { body: { total } } };
      // The server's own page may have other ids.
      const markup = (html: string) => html.replace(/id="articles(Btn|Card)"/g, 'id="own$1"');
      till = await tills.open('browser', { data: { storeSettings }, server, markup });
      await till.run('initArticlesButton()');
      // Elements with an id can be reached in the page as global names, so the list works without
      // queries. Its order also fixes the order of the ids in the expected result.
      const entries = '[ownBtn, ownCard, universalProductBtn]';
      expect(await till.run(`${entries}.filter(({ hidden }) => !hidden).map(({ id }) => id)`)).toEqual(shown);
    },
  );
});
