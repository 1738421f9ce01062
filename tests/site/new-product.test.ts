import { beforeEach, expect, test } from 'vitest';
import { worldGoods } from '../../practice-shop/goods/world.ts';
import { soon, useSite } from './site.ts';

const site = useSite();
const apricots = worldGoods.find(({ unit }) => unit === 'кг')!;

async function openWindow(): Promise<void> {
  await site.page.click('#new-product');
  await site.page.locator('#new-product-barcode:focus').waitFor();
}
beforeEach(async () => {
  await site.open('/products');
  await openWindow();
});

const field = (name: string) => site.page.locator(`#new-product-${name}`);
const codes = () =>
  Promise.all(['barcode', 'scales-number', 'additional-code'].map((name) => field(name).inputValue()));
const toasts = () => site.texts('.toast-message');
const made = () =>
  site.shop.db
    .prepare(
      `SELECT name, barcode, price, unit, category_id, is_quick,
         (SELECT group_concat(code) FROM product_codes WHERE product_id = products.id) AS codes
       FROM products WHERE name LIKE 'Проба%' OR name = ?`,
    )
    .all(apricots.name);

/** Holds the answers to a request back; each is let go by its place in the order of asking. */
async function holdBack(address: string) {
  const held: (() => Promise<void>)[] = [];
  await site.page.route(address, (route) => {
    held.push(async () => {
      await route.continue();
      await (await route.request().response())?.finished();
      // The page has read that answer by the time it has got another.
      await site.run("fetch('/api/health').then((answer) => answer.json())");
    });
  });
  return async (place: number) => {
    await soon(() => held.length).toBeGreaterThan(place);
    await held[place]!();
  };
}

test('a scanned barcode brings its suggestion, weighed goods their own barcode, and Enter saves', async () => {
  await site.page.keyboard.type(`${apricots.barcode}\n`);
  await site.page.getByText('Курага отборная (Овощи и фрукты)').click();
  await soon(codes).toEqual(['2760001', '1', apricots.barcode]);
  expect(await toasts()).toEqual([
    'Данные подставлены из глобальной базы',
    'ШК поставщика сохранён в доп. коды. Весовой ШК: 2760001',
  ]);
  await site.page.keyboard.type('2001\n');
  await site.page.locator('tbody tr:first-child', { hasText: 'Курага' }).waitFor();
  expect(made()).toEqual([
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

  // The next window starts afresh.
  await openWindow();
  await field('unit').selectOption('кг');
  await soon(codes).toEqual(['2760002', '2', '']);
  await field('unit').selectOption('шт.');
  expect(await codes()).toEqual(['2760002', '2', '']);
});

test('the sale price is exact, and stays without both of its numbers', async () => {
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
    await field('markup').fill('');
    await field('purchase-price').fill(purchase);
    await field('markup').fill(markup);
    expect([purchase, markup, await field('sale-price').inputValue()]).toEqual([purchase, markup, price]);
  }
});

test("back from kilograms the supplier's barcode returns, and a late scales number doesn't take its place", async () => {
  const letGo = await holdBack('**/next-scales-number');
  await field('barcode').fill('27000001');
  await field('unit').selectOption('кг');
  await letGo(0);
  await soon(codes).toEqual(['2760001', '1', '27000001']);
  await field('unit').selectOption('шт.');
  expect(await codes()).toEqual(['27000001', '', '']);

  await field('unit').selectOption('кг');
  await field('unit').selectOption('л');
  await letGo(1);
  expect(await codes()).toEqual(['27000001', '', '']);

  await field('barcode').fill('2710101');
  await field('unit').selectOption('кг');
  expect(await codes()).toEqual(['2710101', '', '']);
});

test('the answer about an earlier barcode does not replace that about the last', async () => {
  const letGo = await holdBack('**/global-suggest/*');
  for (const barcode of ['1234567', '12345678', apricots.barcode]) await field('barcode').fill(barcode);
  await letGo(1);
  await letGo(0);
  expect(await site.page.locator('#global-suggestion-banner').isVisible()).toBe(true);
});

test('without the server the window makes up a scales number, and says that nothing was saved', async () => {
  await site.run("generateScalesNumber('new-product-scales-number')");
  expect(await toasts()).toEqual(['PLU: 1']);
  await site.shop.unplug();
  await site.run("generateScalesNumber('new-product-scales-number')");
  expect(await field('scales-number').inputValue()).toMatch(/^\d{4}$/);
  await site.run("document.getElementById('new-product-scales-number').value = ''");
  await field('unit').selectOption('кг');
  await soon(() => field('barcode').inputValue()).toMatch(/^276[1-9]\d{3}$/);
  await site.page.click('#save-product');
  await site.page.getByText('Магазин не отвечает').waitFor();
});

test('extra codes stand once, and a code of another product is refused at its field', async () => {
  await site.page.getByText('Создать код').click();
  await field('name').fill('Проба <b>');
  await field('sale-price').fill('300');
  await site.page.getByText('Коды и быстрый товар').click();
  await field('additional-code-input').focus();
  await site.page.keyboard.type('4870004110250\n 5550001\n5550001\n');
  expect([await field('additional-code').inputValue(), await toasts(), made()]).toEqual([
    '4870004110250; 5550001',
    ['Этот код уже добавлен'],
    [],
  ]);
  await site.page.check('[name=is_quick]');
  await field('quick-category-id').selectOption('2');
  await site.page.getByText('Основное').click();
  await site.page.click('#save-product');
  await site.page.getByText('Код 4870004110250 уже есть у товара «Молоко 2,5%, 1 л»').waitFor();

  await site.page.click('.code-tag-remove');
  await site.page.click('#save-product');
  await site.page.locator('tbody tr:first-child', { hasText: 'Проба <b>' }).waitFor();
  expect(made()).toMatchObject([
    { barcode: expect.stringMatching(/^22\d{11}$/), codes: '5550001', is_quick: 1, category_id: 2 },
  ]);
});

test('Enter on "Отмена" saves nothing, and a lost answer makes no second product', async () => {
  async function fillIn(): Promise<void> {
    await field('barcode').fill('5550002');
    await field('name').fill('Проба');
    await field('sale-price').fill('300');
  }
  await fillIn();
  await site.page.getByText('Отмена').press('Enter');
  await openWindow();
  expect(made()).toEqual([]);

  await fillIn();
  site.shop.misbehave({ path: '/api/products', fault: 'lost-answer' });
  await site.page.keyboard.press('Enter');
  await site.page.getByText('Магазин не отвечает').waitFor();
  site.shop.behave();
  await field('sale-price').fill('350');
  await site.page.keyboard.press('Enter');
  await site.page.getByText('Код 5550002 уже есть у товара «Проба»').waitFor();
  await field('sale-price').fill('300');
  await site.page.keyboard.press('Enter');
  await site.page.getByText('Товар создан: Проба').waitFor();
  expect(made()).toHaveLength(1);
});
