/** The whole till with the counter's display and scanner on their cables. */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { hasCables } from '../../practice-shop/counter/cable.ts';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { cashierAt } from '../road/cashier.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';

const MILK = '4870004110250';
const RICH_MILK = '4870004110267';

let shop: Shop;
let counter: Counter;
let machine: Machine;
let till: Till;

const patient = { timeout: 15_000 };
const displayShows = (text: string) => expect.poll(counter.display.shows, patient).toBe(text);
const sees = (text: string | RegExp) => till.page.getByText(text).first().waitFor();
const press = (name: string) =>
  till.page.getByRole('button', { name }).filter({ visible: true }).first().click();
const receipt = () => till.page.evaluate<string[]>('cart.map((line) => line.barcode)');

async function openTile(name: string): Promise<void> {
  await press('ДОП. ФУНКЦИИ');
  await press(name);
}

describe.runIf(hasCables)('devices on cables', () => {
  beforeAll(async () => {
    shop = await createShop();
    // Else every unknown number would become a line without a price.
    shop.change({ quick_add_product_enabled: false });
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

  test('the customer sees each price, then the total, then nothing', async () => {
    counter.scanner.scan(MILK);
    await displayShows('480.00');
    counter.scanner.scan(RICH_MILK);
    await displayShows('530.00');
    await till.page.keyboard.press('F12');
    await displayShows('1010.00');
    await till.page.keyboard.press('Escape');
    await cashierAt(till.page).pay('Наличная');
    await displayShows('0.00');
  });

  test('rubbish and half a code sell nothing; two codes at once sell both', async () => {
    counter.scanner.send(Uint8Array.of(0xf8, 0x80, 0, 0xfe, 0xe6, 0x9e, 0x0d));
    counter.scanner.send(MILK.slice(0, 8));
    await sees(/не найден/);
    await till.page.keyboard.press('Escape');
    expect(await receipt()).toEqual([]);
    counter.scanner.send(`${MILK}\r${RICH_MILK}\r`);
    await expect.poll(async () => (await receipt()).sort(), patient).toEqual([MILK, RICH_MILK]);
    await cashierAt(till.page).pay('Наличная');
  });

  test("every thing on the counter but the unknown one is in the shop's catalogue", async () => {
    for (let place = 0; place < 8; place++) {
      counter.scanner.actions.scan!(String(place));
      await cashierAt(till.page).receiptHas(place + 1);
    }
    await cashierAt(till.page).pay('Наличная');
  });

  test('a scanner in another socket is found again by its window', async () => {
    counter.scanner.plugInto('COM4');
    await sees(/Сканер отключился от COM3/);
    await openTile('Сканер');
    await sees(/COM3 (отключился|в системе нет)/);
    await press('Найти сканер');
    const hand = setInterval(() => counter.scanner.scan(MILK), 400);
    await sees(/Сканер найден на COM4 @ 9600/).finally(() => clearInterval(hand));
    counter.scanner.scan(RICH_MILK);
    await till.page.locator('#shwReport').getByText(RICH_MILK).waitFor();
    await press('Закрыть');
    expect(await receipt()).toEqual([]);
    counter.scanner.scan(MILK);
    await expect.poll(receipt, patient).toEqual([MILK]);
  });

  test('so is a display', async () => {
    counter.display.plugInto('COM5');
    await till.page.waitForFunction(
      'DesktopBridge.customerDisplay.status().then((status) => !status.is_open)',
    );
    await openTile('Дисплей');
    await sees(/Порт COM2 не открыт/);
    await press('Найти дисплей');
    await sees('COM5: на табло горит «12345.00»?');
    await displayShows('12345.00');
    await press('Да, горит');
    await sees('Дисплей найден на COM5 и сохранён');
  });

  test('the end of the program leaves no amount lit', async () => {
    await displayShows('12345.00');
    await till.close();
    await displayShows('0.00');
  });
});
