/** The whole till with the counter's display and scanner on their cables. */
import { describe, expect, test } from 'vitest';
import { hasCables } from '../../practice-shop/counter/cable.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK = '4870004110250';
const RICH_MILK = '4870004110267';

const place = useWorkplace({
  // Else every unknown number would become a line without a price.
  settings: { quick_add_product_enabled: false },
  counter: true,
  till: 'signed in',
});

const patient = { timeout: 15_000 };
const displayShows = (text: string) => expect.poll(place.counter.display.shows, patient).toBe(text);
const sees = (text: string | RegExp) => place.page.getByText(text).first().waitFor();
const press = (name: string) =>
  place.page.getByRole('button', { name }).filter({ visible: true }).first().click();
const receipt = () => place.page.evaluate<string[]>('cart.map((line) => line.barcode)');

async function openTile(name: string): Promise<void> {
  await press('ДОП. ФУНКЦИИ');
  await press(name);
}

describe.runIf(hasCables)('devices on cables', () => {
  test('the customer sees each price, then the total, then nothing', async () => {
    place.counter.scanner.scan(MILK);
    await displayShows('480.00');
    place.counter.scanner.scan(RICH_MILK);
    await displayShows('530.00');
    await place.page.keyboard.press('F12');
    await displayShows('1010.00');
    await place.page.keyboard.press('Escape');
    await place.cashier.pay('Наличная');
    await displayShows('0.00');
  });

  test('rubbish and half a code sell nothing; two codes at once sell both', async () => {
    place.counter.scanner.send(Uint8Array.of(0xf8, 0x80, 0, 0xfe, 0xe6, 0x9e, 0x0d));
    place.counter.scanner.send(MILK.slice(0, 8));
    await sees(/не найден/);
    await place.page.keyboard.press('Escape');
    expect(await receipt()).toEqual([]);
    place.counter.scanner.send(`${MILK}\r${RICH_MILK}\r`);
    await expect.poll(async () => (await receipt()).sort(), patient).toEqual([MILK, RICH_MILK]);
    await place.cashier.pay('Наличная');
  });

  test("every thing on the counter but the unknown one is in the shop's catalogue", async () => {
    for (let at = 0; at < 8; at++) {
      place.counter.scanner.actions.scan!(String(at));
      await place.cashier.receiptHas(at + 1);
    }
    await place.cashier.pay('Наличная');
  });

  test('a scanner in another socket is found again by its window', async () => {
    place.counter.scanner.plugInto('COM4');
    await sees(/Сканер отключился от COM3/);
    await openTile('Сканер');
    await sees(/COM3 (отключился|в системе нет)/);
    await press('Найти сканер');
    const hand = setInterval(() => place.counter.scanner.scan(MILK), 400);
    await sees(/Сканер найден на COM4 @ 9600/).finally(() => clearInterval(hand));
    place.counter.scanner.scan(RICH_MILK);
    await place.page.locator('#shwReport').getByText(RICH_MILK).waitFor();
    await press('Закрыть');
    expect(await receipt()).toEqual([]);
    place.counter.scanner.scan(MILK);
    await expect.poll(receipt, patient).toEqual([MILK]);
  });

  test('so is a display', async () => {
    place.counter.display.plugInto('COM5');
    await place.page.waitForFunction(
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
    await place.till.close();
    await displayShows('0.00');
  });
});
