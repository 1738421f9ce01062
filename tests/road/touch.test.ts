/*
 * Sells quick products, a bundle and a shirt in a chosen size by touch, with the shop reachable
 * and without it. The helpers touch buttons by their text in the uppermost window, so a test reads
 * like the cashier's own steps. The same basket is sold online and offline to compare the till's
 * own prices with the shop's. After the upload, the stock shows which parts of the bundle were
 * handed out.
 */
import { expect, test, vi } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';
import { QUICK_LINK } from '../workplace.ts';

const workplace = useWorkplace({
  settings: { conn: QUICK_LINK, service_fee_enabled: true, service_fee_percent: 10 },
});

/** Touches one button for each text, in the uppermost window. */
async function touchButtons(...texts: string[]): Promise<void> {
  for (const hasText of texts) {
    // These buttons are all in the same corner. Without a pause, two touches would count as one double touch.
    if (/ОПЛАТА|Далее|Готово/.test(hasText)) await workplace.page.waitForTimeout(400);
    // Windows can lie on top of each other, and the last open one counts as the uppermost. With no
    // window open, the search falls back to the till itself.
    const upper = workplace.page.locator('.modal-overlay.show').last();
    const buttonArea = (await upper.count()) > 0 ? upper : workplace.page.locator('.till');
    await buttonArea.locator('button:visible', { hasText }).first().click();
  }
}

async function addQuickProducts(...goods: string[]): Promise<void> {
  await touchButtons('БЫСТРЫЕ');
  await workplace.page.locator('#quickProductsModal.show').waitFor();
  await touchButtons('Кафетерий');
  // The product names aren't among the texts that touchButtons pauses for, so the pause after the
  // category is made here.
  await workplace.page.waitForTimeout(400);
  await touchButtons(...goods, 'Добавить');
}

async function payInCash(): Promise<void> {
  await touchButtons('ОПЛАТА');
  await workplace.page.locator('#paymentModal.show').waitFor();
  await workplace.page.keyboard.press('Enter');
  // The cart empties when the sale is done. The next sale may not start earlier.
  await workplace.page.locator('#cartItems .cart-empty').waitFor();
}

const bookedSales = () =>
  workplace.shop.db.prepare('SELECT came_by, payment_method, total FROM sales ORDER BY id').all();
/**
 * Gives the stock in the order of the names, so two results can be compared by position. An
 * unknown name throws.
 */
const stockByName = (...names: string[]) =>
  names.map((name) =>
    Number(
      workplace.shop.db.prepare('SELECT stock_quantity FROM products WHERE name = ?').get(name)!
        .stock_quantity,
    ),
  );

test('three quick products take seven touches and Enter, and cost the same offline, where bundles and variants are sold too', {
  timeout: 120_000,
}, async () => {
  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();

  async function sellThreeProducts(): Promise<void> {
    // Seven touches: the quick products, the category, three products, the button that adds them,
    // and the payment.
    await addQuickProducts('Латте', 'Эклер', 'Ватрушка');
    await payInCash();
  }
  await sellThreeProducts();
  const countArticles = () =>
    workplace.page.evaluate<number>('DesktopBridge.getArticlesOffline().then(({ total }) => total)');
  // The shirt is sold offline later, so the articles must be on the till before the shop is
  // unplugged.
  await vi.waitFor(async () => expect(await countArticles()).toBeGreaterThan(0), { timeout: 15_000 });
  await workplace.shop.unplug();
  await sellThreeProducts();

  const parts = ['Слойка с сыром', 'Какао', 'Печенье «Сердечко» к кофе', 'Открытка с предсказанием'];
  // Read from the shop's database, which the outage does not affect. The offline sales change it
  // only after the upload.
  const before = stockByName(...parts, 'Футболка «Торғай» синий XL');
  await addQuickProducts('Завтрак');
  await workplace.page.locator('#bundleChoiceModal.show').waitFor();
  // Four touches on the same pastry take four pieces. The biscuit is declined, and the postcard
  // comes with the bundle without a touch.
  await touchButtons(
    'Слойка',
    'Слойка',
    'Слойка',
    'Слойка',
    'Далее',
    'Какао',
    'Далее',
    'Не давать',
    'Готово',
  );
  await touchButtons('ДОП. ФУНКЦИИ', 'Артикулы', 'Торғай');
  await workplace.page.locator('#variantChoiceModal.show').waitFor();
  await touchButtons('синий', 'XL');
  await payInCash();

  await workplace.shop.plugIn();
  await vi.waitFor(() => expect(bookedSales()).toHaveLength(3), { timeout: 60_000, interval: 500 });
  // 800 − 10% = 720, plus a service fee of 72; 420; and 360 − 30% = 252. Together 1464.
  expect(bookedSales()).toEqual([
    { came_by: 'online', payment_method: 'cash', total: 1464 },
    { came_by: 'upload', payment_method: 'cash', total: 1464 },
    { came_by: 'upload', payment_method: 'cash', total: 2990 + 3900 },
  ]);
  const taken = stockByName(...parts, 'Футболка «Торғай» синий XL').map((left, at) => before[at]! - left);
  // In the order of the names: four pastries, one cocoa, no biscuit, one postcard and one shirt.
  expect(taken).toEqual([4, 1, 0, 1, 1]);
});
