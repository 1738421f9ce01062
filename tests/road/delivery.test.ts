/** One delivery order from the call to the paid door, in the real window, with its papers; and a supply request. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { shiftSums } from '../../practice-shop/shift-sums.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';
import { cashierAt } from './cashier.ts';

const MILK = '4870004110250';

let shop: Shop;
let counter: Counter;
let machine: Machine;
let till: Till;

beforeAll(async () => {
  shop = await createShop();
  counter = await openCounter(shop);
  machine = await newMachine(shop, counter);
  till = await startTill(machine);
  await cashierAt(till.page).pair(shop);
  await cashierAt(till.page).signIn('Айгерим Сулейменова', '1111');
});
afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

const milkInStock = () =>
  Number(shop.db.prepare('SELECT stock_quantity FROM products WHERE barcode = ?').get(MILK)?.stock_quantity);

test('an order is taken, cooked, carried out and paid: its goods leave once, its money is in the shift', async () => {
  const { page } = till;
  const press = (name: string | RegExp) =>
    page.locator('.modal-overlay.show').last().getByRole('button', { name }).click();
  const stock = milkInStock();

  await page.getByRole('button', { name: 'ДОСТАВКА' }).click();
  await page.getByText('Заказов нет').waitFor();
  await press('Новый заказ');
  await press('Молочные продукты');
  await press('Айран 2,5%');
  await page.locator('#deliveryProductSearch').click();
  await cashierAt(page).scan(MILK);
  await page.locator('#deliveryProductResults').getByText('Молоко 2,5%').click();
  await page.locator('#deliveryCart').getByTitle('Увеличить').last().click();
  await press('Кому и куда');
  await page.locator('#deliveryCustomerSearch').pressSequentially('348');
  await press('Гульнара Сатпаева');
  await page.getByLabel('Курьер', { exact: true }).fill('Руслан Ким');
  await press(/^500$/);
  await press('Создать и готовить');
  await page.getByText('Заказ Д-0001 создан на 1 780 ₸').waitFor();
  expect(milkInStock()).toBe(stock - 2);

  await press('Выдать курьеру');
  await press('Выдать и распечатать');
  expect((await counter.printer.paper(1)).title).toBe('Чек доставки Д-0001');
  await page.locator('.dlv-status', { hasText: 'У курьера' }).waitFor();

  await press('Принять оплату');
  await page.locator('#deliveryPaymentSubmitBtn').dblclick();
  await page.getByText('Заказ оплачен. Чек #10001').waitFor();
  expect((await counter.printer.paper(2)).title).toContain('10001');
  await press('Доставленные');
  await page.getByText('Доставлен · оплачен').waitFor();

  expect(milkInStock()).toBe(stock - 2);
  expect(shiftSums(shop.db, { id: 1, opening_cash: 0 })).toMatchObject({
    sales: { count: 1, cash: 1780 },
    expected_cash: 1780,
  });

  // The scanner sells again.
  await page.keyboard.press('Escape');
  await cashierAt(page).scan(MILK);
  await cashierAt(page).receiptHas(1);
});

test('goods that are scanned for a supply request are ordered, not sold', async () => {
  const { page } = till;
  const lines = await page.evaluate('cart.map((line) => line.quantity)');
  await page.getByText('ДОП. ФУНКЦИИ').click();
  for (const name of ['Заявка на товар', 'Завтра', 'Жайлау'])
    await page.getByRole('button', { name }).click();
  await cashierAt(page).scan(MILK);
  await page.locator('#csrProductSearch').click();
  await cashierAt(page).scan(MILK);
  await page.locator('#csrProductsGrid .goods-tile').click();
  await page.getByRole('button', { name: 'ПРОВЕРИТЬ', exact: true }).click();
  // Beside the spot of the last touch, or it would count as a double one.
  await page.getByRole('button', { name: 'Создать заявку' }).click({ position: { x: 20, y: 20 } });
  await page.getByText('Заявка №1 создана').waitFor();
  expect(shop.db.prepare('SELECT quantity FROM supply_request_items').all()).toEqual([{ quantity: 1 }]);
  expect(await page.evaluate('cart.map((line) => line.quantity)')).toEqual(lines);
});
