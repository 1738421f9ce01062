/*
 * Tests the window for a new product from the first scan to the saved row, against a real practice
 * shop. Each test starts with the window open and the barcode field focused, fills fields as a
 * cashier would, and compares the fields, the notices and the rows in the shop's database. Since
 * the window asks the server while the user types, holdAnswers lets a test choose the order in
 * which answers arrive. Other tests unplug the shop or lose an answer to see what the window does
 * then.
 */
import { beforeEach, expect, test } from 'vitest';
import { suggestedGoods } from '../../practice-shop/goods/suggested-goods.ts';
import { expectSoon, useSite } from './site.ts';

const site = useSite();
const apricots = suggestedGoods.find(({ unit }) => unit === 'кг')!;

async function openNewProduct(): Promise<void> {
  await site.page.click('#new-product');
  // Typed keys go to whatever has the focus, so a test that starts by typing must wait for this
  // field.
  await site.page.locator('#new-product-barcode:focus').waitFor();
}
// useSite has already registered its own hook above, and that one runs first, so the shop and the
// page exist here.
beforeEach(async () => {
  await site.open('/products');
  await openNewProduct();
});

const productField = (name: string) => site.page.locator(`#new-product-${name}`);
const enteredCodes = () =>
  Promise.all(['barcode', 'scales-number', 'additional-code'].map((name) => productField(name).inputValue()));
const noticeTexts = () => site.texts('.toast-message');
/**
 * Reads the database directly, limited to names used by these tests, so the shop's other goods
 * don't appear. `codes` is null for a product without additional codes.
 */
const createdProducts = () =>
  site.shop.db
    .prepare(
      `SELECT name, barcode, price, unit, category_id, is_quick,
         (SELECT group_concat(code) FROM product_codes WHERE product_id = products.id) AS codes
       FROM products WHERE name LIKE 'Проба%' OR name = ?`,
    )
    .all(apricots.name);

/**
 * Holds back the answers to all requests for this address. The returned function releases the answer to one
 * request. The first request has the number 0.
 */
async function holdAnswers(address: string) {
  const heldAnswers: (() => Promise<void>)[] = [];
  await site.page.route(address, (route) => {
    // The request itself waits here too. The shop sees it only on release, so a scales number is
    // also given out only then.
    heldAnswers.push(async () => {
      await route.continue();
      await (await route.request().response())?.finished();
      // Wait until the page has read the answer to another request. By then it has also read the released
      // answer.
      await site.run("fetch('/api/health').then((answer) => answer.text())");
    });
  });
  return async (place: number) => {
    // The request may not have been made yet, so wait until it has its place in the list.
    await expectSoon(() => heldAnswers.length).toBeGreaterThan(place);
    await heldAnswers[place]!();
  };
}

test('a scanned barcode brings a suggestion, weighed goods get their own barcode, and Enter saves', async () => {
  // "\n" presses Enter, which ends the code like a scanner does.
  await site.page.keyboard.type(`${apricots.barcode}\n`);
  await site.page.getByText('Курага отборная (Овощи и фрукты)').click();
  // The weighed barcode is 276 followed by the scales number in four digits: number 1 gives
  // 2760001. The scanned code moves to the additional codes.
  await expectSoon(enteredCodes).toEqual(['2760001', '1', apricots.barcode]);
  expect(await noticeTexts()).toEqual([
    'Данные подставлены из глобальной базы',
    'ШК поставщика сохранён в доп. коды. Весовой ШК: 2760001',
  ]);
  // No field is clicked first, so this relies on the focus that the window sets after a suggestion
  // is taken.
  await site.page.keyboard.type('2001\n');
  await site.page.locator('tbody tr:first-child', { hasText: 'Курага' }).waitFor();
  expect(createdProducts()).toEqual([
    {
      name: apricots.name,
      barcode: '2760001',
      price: 2505,
      unit: 'кг',
      category_id: 4,
      is_quick: 0,
      codes: apricots.barcode,
    },
  ]);

  // The next window does not keep the additional code of the last product.
  await openNewProduct();
  await productField('unit').selectOption('кг');
  await expectSoon(enteredCodes).toEqual(['2760002', '2', '']);
  // No supplier's barcode was entered, so there is nothing to put back and the generated codes
  // stay.
  await productField('unit').selectOption('шт.');
  expect(await enteredCodes()).toEqual(['2760002', '2', '']);
});

test('the selling price is computed exactly, and stays if the purchase price or the markup is zero', async () => {
  // The price is rounded up to a multiple of 5: 333 plus 7% is 356.31, which gives 360, and 100.01
  // plus 10% is 110.011, which gives 115. 62.5 plus 12% is exactly 70 and must not become 75. The
  // last two rows expect the 70 left by the row before them, so their order matters.
  const cases = [
    ['100', '10', '110'],
    ['333', '7', '360'],
    ['1000', '0.5', '1005'],
    ['100.01', '10', '115'],
    ['62.5', '12', '70'],
    ['200', '0', '70'],
    ['0', '10', '70'],
  ] as const;
  for (const [purchase, markup, price] of cases) {
    // Emptied first, so that the new purchase price is never combined with the previous markup.
    // For the row with 200, the old 12% would give 225 and hide the 70 that must stay.
    await productField('markup').fill('');
    await productField('purchase-price').fill(purchase);
    await productField('markup').fill(markup);
    expect([purchase, markup, await productField('sale-price').inputValue()]).toEqual([
      purchase,
      markup,
      price,
    ]);
  }
});

test('the supplier’s barcode returns when the unit is no longer kg, and a late scales number does not replace it', async () => {
  const releaseAnswer = await holdAnswers('**/next-scales-number');
  await productField('barcode').fill('27000001');
  await productField('unit').selectOption('кг');
  await releaseAnswer(0);
  await expectSoon(enteredCodes).toEqual(['2760001', '1', '27000001']);
  await productField('unit').selectOption('шт.');
  expect(await enteredCodes()).toEqual(['27000001', '', '']);

  await productField('unit').selectOption('кг');
  // The unit changes again while the second request is still held, so its answer arrives when it
  // is no longer wanted.
  await productField('unit').selectOption('л');
  await releaseAnswer(1);
  expect(await enteredCodes()).toEqual(['27000001', '', '']);

  // Unlike the eight-digit 27000001 above, this seven-digit code stays in place when the unit
  // becomes kg, and no scales number is filled in.
  await productField('barcode').fill('2710101');
  await productField('unit').selectOption('кг');
  expect(await enteredCodes()).toEqual(['2710101', '', '']);
});

test('a late answer about an earlier barcode does not replace the suggestion for the last one', async () => {
  const releaseAnswer = await holdAnswers('**/global-suggest/*');
  for (const barcode of ['1234567', '12345678', apricots.barcode])
    await productField('barcode').fill(barcode);
  // The newer answer is released first and the older one after it. The banner must survive the
  // late arrival.
  await releaseAnswer(1);
  await releaseAnswer(0);
  expect(await site.page.locator('#global-suggestion-banner').isVisible()).toBe(true);
});

test('without the server the window makes up a scales number, and says that the shop does not answer', async () => {
  await site.run("generateScalesNumber('new-product-scales-number')");
  expect(await noticeTexts()).toEqual(['PLU: 1']);
  await site.shop.unplug();
  await site.run("generateScalesNumber('new-product-scales-number')");
  expect(await productField('scales-number').inputValue()).toMatch(/^\d{4}$/);
  // Emptied so that the number from the direct call can't be taken for the one that choosing kg
  // must produce.
  await site.run("document.getElementById('new-product-scales-number').value = ''");
  await productField('unit').selectOption('кг');
  // The made-up number has four digits and doesn't start with zero, so the barcode is 276 and
  // those four digits.
  await expectSoon(() => productField('barcode').inputValue()).toMatch(/^276[1-9]\d{3}$/);
  await site.page.click('#save-product');
  await site.page.getByText('Магазин не отвечает').waitFor();
});

test('an additional code is added only once, and the code of another product is refused at its field', async () => {
  await site.page.getByText('Создать код').click();
  await productField('name').fill('Проба <b>');
  await productField('sale-price').fill('300');
  await site.page.getByText('Коды и быстрый товар').click();
  await productField('additional-code-input').focus();
  // Enter in this field adds a code and doesn't save the product, which is why the database must
  // still be empty. The space before 5550001 is dropped, and its second entry only brings a
  // notice.
  await site.page.keyboard.type('4870004110250\n 5550001\n5550001\n');
  expect([
    await productField('additional-code').inputValue(),
    await noticeTexts(),
    createdProducts(),
  ]).toEqual(['4870004110250; 5550001', ['Этот код уже добавлен'], []]);
  await site.page.check('[name=is_quick]');
  await productField('quick-category-id').selectOption('2');
  await site.page.getByText('Основное').click();
  await site.page.click('#save-product');
  await site.page.getByText('Код 4870004110250 уже есть у товара «Молоко 2,5%, 1 л»').waitFor();

  // Clicks the first of the two tags, which is the refused code. 5550001 stays and is saved.
  await site.page.click('.code-tag-remove');
  await site.page.click('#save-product');
  await site.page.locator('tbody tr:first-child', { hasText: 'Проба <b>' }).waitFor();
  // A created code has 13 digits and begins with 22. The category is the one chosen for quick
  // goods.
  expect(createdProducts()).toMatchObject([
    { barcode: expect.stringMatching(/^22\d{11}$/), codes: '5550001', is_quick: 1, category_id: 2 },
  ]);
});

test('Enter on "Отмена" saves nothing, and repeating the request after a lost answer makes no second product', async () => {
  async function fillProductForm(): Promise<void> {
    await productField('barcode').fill('5550002');
    await productField('name').fill('Проба');
    await productField('sale-price').fill('300');
  }
  await fillProductForm();
  await site.page.getByText('Отмена').press('Enter');
  await openNewProduct();
  expect(createdProducts()).toEqual([]);

  await fillProductForm();
  // The shop saves the product but its answer never arrives, so the window can't know that it
  // succeeded.
  site.shop.misbehave({ path: '/api/products', fault: 'lost-answer' });
  await site.page.keyboard.press('Enter');
  await site.page.getByText('Магазин не отвечает').waitFor();
  site.shop.behave();
  // With another price this is no longer the same request, so the shop treats it as a second
  // product and refuses the code. With 300 again it is recognised as a repeat and reported as
  // created, and there is still one row.
  await productField('sale-price').fill('350');
  await site.page.keyboard.press('Enter');
  await site.page.getByText('Код 5550002 уже есть у товара «Проба»').waitFor();
  await productField('sale-price').fill('300');
  await site.page.keyboard.press('Enter');
  await site.page.getByText('Товар создан: Проба').waitFor();
  expect(createdProducts()).toHaveLength(1);
});
