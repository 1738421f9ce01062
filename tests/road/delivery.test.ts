/** One delivery order from the call to the paid door, in the real window, with its papers; and a supply request. */
import { expect, test } from 'vitest';
import { shiftSums } from '../../practice-shop/shift-sums.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';

const workplace = useWorkplace({ counter: true, till: 'signed in' });

const milkInStock = () =>
  Number(
    workplace.shop.db.prepare('SELECT stock_quantity FROM products WHERE barcode = ?').get(MILK_BARCODE)
      ?.stock_quantity,
  );

test('an order is taken, cooked, carried out and paid: its goods leave once, its money is in the shift', async () => {
  const { page } = workplace;
  const pressButton = (name: string | RegExp) =>
    page.locator('.modal-overlay.show').last().getByRole('button', { name }).click();
  const stock = milkInStock();

  await page.getByRole('button', { name: 'ДОСТАВКА' }).click();
  await page.getByText('Заказов нет').waitFor();
  await pressButton('Новый заказ');
  await pressButton('Молочные продукты');
  await pressButton('Айран 2,5%');
  await page.locator('#deliveryProductSearch').click();
  await workplace.cashier.scan(MILK_BARCODE);
  await page.locator('#deliveryProductResults').getByText('Молоко 2,5%').click();
  await page.locator('#deliveryCart').getByTitle('Увеличить').last().click();
  await pressButton('Кому и куда');
  await page.locator('#deliveryCustomerSearch').pressSequentially('348');
  await pressButton('Гульнара Сатпаева');
  await page.getByLabel('Курьер', { exact: true }).fill('Руслан Ким');
  await pressButton(/^500$/);
  await pressButton('Создать и готовить');
  await page.getByText('Заказ Д-0001 создан на 1 780 ₸').waitFor();
  expect(milkInStock()).toBe(stock - 2);

  await pressButton('Выдать курьеру');
  await pressButton('Выдать и распечатать');
  expect((await workplace.counter.printer.paper(1)).title).toBe('Чек доставки Д-0001');
  await page.locator('.dlv-status', { hasText: 'У курьера' }).waitFor();

  await pressButton('Принять оплату');
  await page.locator('#deliveryPaymentSubmitBtn').dblclick();
  await page.getByText('Заказ оплачен. Чек #10001').waitFor();
  expect((await workplace.counter.printer.paper(2)).title).toContain('10001');
  await pressButton('Доставленные');
  await page.getByText('Доставлен · оплачен').waitFor();

  expect(milkInStock()).toBe(stock - 2);
  expect(shiftSums(workplace.shop.db, { id: 1, opening_cash: 0 })).toMatchObject({
    sales: { count: 1, cash: 1780 },
    expected_cash: 1780,
  });

  // The scanner sells again.
  await page.keyboard.press('Escape');
  await workplace.cashier.scan(MILK_BARCODE);
  await workplace.cashier.receiptHas(1);
});

test('goods that are scanned for a supply request are ordered, not sold', async () => {
  const { page } = workplace;
  const lines = await page.evaluate('cart.map((line) => line.quantity)');
  await page.getByText('ДОП. ФУНКЦИИ').click();
  for (const name of ['Заявка на товар', 'Завтра', 'Жайлау'])
    await page.getByRole('button', { name }).click();
  await workplace.cashier.scan(MILK_BARCODE);
  await page.locator('#csrProductSearch').click();
  await workplace.cashier.scan(MILK_BARCODE);
  await page.locator('#csrProductsGrid .goods-tile').click();
  // The next code takes the place of this one.
  await page.locator('#csrProductSearch').click();
  await workplace.cashier.scan(MILK_BARCODE);
  expect(await page.locator('#csrProductSearch').inputValue()).toBe(MILK_BARCODE);
  await page.getByRole('button', { name: 'ПРОВЕРИТЬ', exact: true }).click();
  // Beside the spot of the last touch, or it would count as a double one.
  await page.getByRole('button', { name: 'Создать заявку' }).click({ position: { x: 20, y: 20 } });
  await page.getByText('Заявка №1 создана').waitFor();
  expect(workplace.shop.db.prepare('SELECT quantity FROM supply_request_items').all()).toEqual([
    { quantity: 1 },
  ]);
  expect(await page.evaluate('cart.map((line) => line.quantity)')).toEqual(lines);
});
