import { expect, test, vi } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

const place = useWorkplace({
  settings: { conn: QUICK_LINK, service_fee_enabled: true, service_fee_percent: 10 },
});

/** Each text is one touch, on the uppermost key that bears it. */
async function touch(...texts: string[]): Promise<void> {
  for (const hasText of texts) {
    // The corner is touched several times running; any quicker, two of them would be one double touch.
    if (/ОПЛАТА|Далее|Готово/.test(hasText)) await place.page.waitForTimeout(400);
    const upper = place.page.locator('.modal-overlay.show').last();
    const keys = (await upper.count()) > 0 ? upper : place.page.locator('.till');
    await keys.locator('button:visible', { hasText }).first().click();
  }
}

async function chooseInCafe(...goods: string[]): Promise<void> {
  await touch('БЫСТРЫЕ');
  await place.page.locator('#quickProductsModal.show').waitFor();
  await touch('Кафетерий');
  await place.page.waitForTimeout(400);
  await touch(...goods, 'Добавить');
}

async function payInCash(): Promise<void> {
  await touch('ОПЛАТА');
  await place.page.locator('#paymentModal.show').waitFor();
  await place.page.keyboard.press('Enter');
  await place.page.locator('#cartItems .cart-empty').waitFor();
}

const sales = () =>
  place.shop.db.prepare('SELECT came_by, payment_method, total FROM sales ORDER BY id').all();
const stock = (...names: string[]) =>
  names.map((name) =>
    Number(
      place.shop.db.prepare('SELECT stock_quantity FROM products WHERE name = ?').get(name)!.stock_quantity,
    ),
  );

test('three quick products take seven touches and Enter, and cost the same without the server, where a bundle and a variant are sold too', {
  timeout: 120_000,
}, async () => {
  await place.cashier.pair(place.shop);
  await place.cashier.signIn();

  async function sellThree(): Promise<void> {
    await chooseInCafe('Латте', 'Эклер', 'Ватрушка');
    await payInCash();
  }
  await sellThree();
  const models = () =>
    place.page.evaluate<number>('DesktopBridge.getArticlesOffline().then(({ total }) => total)');
  await vi.waitFor(async () => expect(await models()).toBeGreaterThan(0), { timeout: 15_000 });
  await place.shop.unplug();
  await sellThree();

  const parts = ['Слойка с сыром', 'Какао', 'Печенье «Сердечко» к кофе', 'Открытка с предсказанием'];
  const before = stock(...parts, 'Футболка «Торғай» синий XL');
  await chooseInCafe('Завтрак');
  await place.page.locator('#bundleChoiceModal.show').waitFor();
  await touch('Слойка', 'Слойка', 'Слойка', 'Слойка', 'Далее', 'Какао', 'Далее', 'Не давать', 'Готово');
  await touch('ДОП. ФУНКЦИИ', 'Артикулы', 'Торғай');
  await place.page.locator('#variantChoiceModal.show').waitFor();
  await touch('синий', 'XL');
  await payInCash();

  await place.shop.plugIn();
  await vi.waitFor(() => expect(sales()).toHaveLength(3), { timeout: 60_000, interval: 500 });
  // 800 less 10 % with a fee of 72, 420, and 360 less 30 %.
  expect(sales()).toEqual([
    { came_by: 'online', payment_method: 'cash', total: 1464 },
    { came_by: 'upload', payment_method: 'cash', total: 1464 },
    { came_by: 'upload', payment_method: 'cash', total: 2990 + 3900 },
  ]);
  const taken = stock(...parts, 'Футболка «Торғай» синий XL').map((left, at) => before[at]! - left);
  expect(taken).toEqual([4, 1, 0, 1, 1]);
});
