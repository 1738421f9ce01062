/**
 * A delivery order from its creation to its payment, with its papers, and a request to a supplier. Both in
 * the real window.
 */
import { expect, test } from 'vitest';
import { shiftSums } from '../../practice-shop/shift-sums.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';

const workplace = useWorkplace({ counter: true, till: 'signed in' });

/**
 * Reads the stock from the shop's database, not from what the till shows.
 */
const milkInStock = () =>
  Number(
    workplace.shop.db.prepare('SELECT stock_quantity FROM products WHERE barcode = ?').get(MILK_BARCODE)
      ?.stock_quantity,
  );

test('a delivery order is created, sent and paid; its goods leave the stock once, its money is in the shift', async () => {
  const { page } = workplace;
  // Looks only in the last open window. Windows can lie on top of each other, and a lower one may
  // have a button with the same name.
  const pressButton = (name: string | RegExp) =>
    page.locator('.modal-overlay.show').last().getByRole('button', { name }).click();
  const stock = milkInStock();

  await page.getByRole('button', { name: 'ДОСТАВКА' }).click();
  await page.getByText('Заказов нет').waitFor();
  await pressButton('Новый заказ');
  await pressButton('Молочные продукты');
  await pressButton('Айран 2,5%');
  // Puts the cursor into the search field, so that the scanned code is typed there. The product is
  // then picked from the results.
  await page.locator('#deliveryProductSearch').click();
  await workplace.cashier.scan(MILK_BARCODE);
  await page.locator('#deliveryProductResults').getByText('Молоко 2,5%').click();
  // The milk was added after the first product, so its line is the last one. This click makes it
  // two pieces, which is why the stock must fall by 2.
  await page.locator('#deliveryCart').getByTitle('Увеличить').last().click();
  await pressButton('Кому и куда');
  await page.locator('#deliveryCustomerSearch').pressSequentially('348');
  await pressButton('Гульнара Сатпаева');
  await page.getByLabel('Курьер', { exact: true }).fill('Руслан Ким');
  // A plain string would also match part of a longer name, such as another sum that contains 500.
  await pressButton(/^500$/);
  await pressButton('Создать и готовить');
  await page.getByText('Заказ Д-0001 создан на 1 780 ₸').waitFor();
  // The goods leave the stock when the order is created. The same check after the payment shows
  // that paying doesn't take them a second time.
  expect(milkInStock()).toBe(stock - 2);

  await pressButton('Выдать курьеру');
  await pressButton('Выдать и распечатать');
  expect((await workplace.counter.printer.paper(1)).title).toBe('Чек доставки Д-0001');
  await page.locator('.dlv-status', { hasText: 'У курьера' }).waitFor();

  await pressButton('Принять оплату');
  // A double click, as from a hasty cashier. The shift must still count one sale.
  await page.locator('#deliveryPaymentSubmitBtn').dblclick();
  await page.getByText('Заказ оплачен. Чек #10001').waitFor();
  expect((await workplace.counter.printer.paper(2)).title).toContain('10001');
  await pressButton('Доставленные');
  await page.getByText('Доставлен · оплачен').waitFor();

  expect(milkInStock()).toBe(stock - 2);
  // The shift opened with 0, so the expected cash is just the 1780 of the order.
  expect(shiftSums(workplace.shop.db, { id: 1, opening_cash: 0 })).toMatchObject({
    sales: { count: 1, cash: 1780 },
    expected_cash: 1780,
  });

  // After the order, a scan adds goods to the receipt again.
  await page.keyboard.press('Escape');
  await workplace.cashier.scan(MILK_BARCODE);
  await workplace.cashier.receiptHas(1);
});

test('goods that are scanned for a supply request are not added to the receipt', async () => {
  const { page } = workplace;
  // The receipt still holds the milk from the end of the test before. Its quantities are
  // remembered here and compared at the end, so the test doesn't depend on what exactly is there.
  const lines = await page.evaluate('cart.map((line) => line.quantity)');
  await page.getByText('ДОП. ФУНКЦИИ').click();
  for (const name of ['Заявка на товар', 'Завтра', 'Жайлау'])
    await page.getByRole('button', { name }).click();
  // This scan comes before the search field is clicked. It must not reach the receipt either.
  await workplace.cashier.scan(MILK_BARCODE);
  await page.locator('#csrProductSearch').click();
  await workplace.cashier.scan(MILK_BARCODE);
  await page.locator('#csrProductsGrid .goods-tile').click();
  // The search field still contains the scanned code. The next scan must replace it.
  await page.locator('#csrProductSearch').click();
  await workplace.cashier.scan(MILK_BARCODE);
  expect(await page.locator('#csrProductSearch').inputValue()).toBe(MILK_BARCODE);
  await page.getByRole('button', { name: 'ПРОВЕРИТЬ', exact: true }).click();
  // Click beside the place of the last click. Otherwise both would count as a double click.
  await page.getByRole('button', { name: 'Создать заявку' }).click({ position: { x: 20, y: 20 } });
  await page.getByText('Заявка №1 создана').waitFor();
  // Three scans but one click on the tile: scanning only searches, and the click adds one piece.
  expect(workplace.shop.db.prepare('SELECT quantity FROM supply_request_items').all()).toEqual([
    { quantity: 1 },
  ]);
  expect(await page.evaluate('cart.map((line) => line.quantity)')).toEqual(lines);
});
