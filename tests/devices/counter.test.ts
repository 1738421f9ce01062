/** Tests the whole till with the practice display and the practice scanner on serial cables. */
import { describe, expect, test } from 'vitest';
import { hasCables } from '../../practice-shop/counter/cable.ts';
import { useWorkplace } from '../use-workplace.ts';

const MILK_BARCODE = '4870004110250';
const RICH_MILK_BARCODE = '4870004110267';

const workplace = useWorkplace({
  // Otherwise every unknown code would become a line without a price.
  settings: { quick_add_product_enabled: false },
  counter: true,
  till: 'signed in',
});

const pollOptions = { timeout: 15_000 };
/**
 * The text crosses a serial cable after the click or scan, so the display is asked again and again
 * for up to 15 seconds until it shows exactly this text.
 */
const expectDisplay = (text: string) => expect.poll(workplace.counter.display.shows, pollOptions).toBe(text);
const waitForText = (text: string | RegExp) => workplace.page.getByText(text).first().waitFor();
const pressButton = (name: string) =>
  workplace.page.getByRole('button', { name }).filter({ visible: true }).first().click();
/**
 * The expression is a string because `cart` is a variable of the page and unknown to the test's
 * own code.
 */
const receiptBarcodes = () => workplace.page.evaluate<string[]>('cart.map((line) => line.barcode)');

async function openFunction(name: string): Promise<void> {
  await pressButton('ДОП. ФУНКЦИИ');
  await pressButton(name);
}

describe.runIf(hasCables)('devices on cables', () => {
  test('the display shows each price, then the total, then zero', async () => {
    workplace.counter.scanner.scan(MILK_BARCODE);
    await expectDisplay('480.00');
    workplace.counter.scanner.scan(RICH_MILK_BARCODE);
    await expectDisplay('530.00');
    // 480.00 and 530.00 make 1010.00. The total appears only at F12; after the second scan the
    // display still shows the price of that one product.
    await workplace.page.keyboard.press('F12');
    await expectDisplay('1010.00');
    await workplace.page.keyboard.press('Escape');
    await workplace.cashier.pay('Наличная');
    await expectDisplay('0.00');
  });

  test('wrong bytes and half a code add nothing to the receipt, but two codes in one message add both products', async () => {
    // This message ends with 0x0d, the carriage return that also ends both codes of the last
    // message. The half code after it, 48700041, has no such end.
    workplace.counter.scanner.send(Uint8Array.of(0xf8, 0x80, 0, 0xfe, 0xe6, 0x9e, 0x0d));
    workplace.counter.scanner.send(MILK_BARCODE.slice(0, 8));
    await waitForText(/не найден/);
    await workplace.page.keyboard.press('Escape');
    expect(await receiptBarcodes()).toEqual([]);
    workplace.counter.scanner.send(`${MILK_BARCODE}\r${RICH_MILK_BARCODE}\r`);
    // Both codes are sorted, so the order of the receipt lines does not matter here.
    await expect
      .poll(async () => (await receiptBarcodes()).sort(), pollOptions)
      .toEqual([MILK_BARCODE, RICH_MILK_BARCODE]);
    // All tests share one workplace. Paying empties the receipt, and the next test counts its
    // lines from 1.
    await workplace.cashier.pay('Наличная');
  });

  test('all goods on the counter are in the catalogue, except for the unknown code', async () => {
    for (let at = 0; at < 8; at++) {
      // Goods 0 to 7 are scanned one by one. Waiting for `at + 1` lines after each scan shows at
      // once which product is missing.
      workplace.counter.scanner.actions.scan!(String(at));
      await workplace.cashier.receiptHas(at + 1);
    }
    await workplace.cashier.pay('Наличная');
  });

  test('the scanner window finds a scanner that was plugged into another port', async () => {
    workplace.counter.scanner.plugInto('COM4');
    await waitForText(/Сканер отключился от COM3/);
    await openFunction('Сканер');
    await waitForText(/COM3 (отключился|в системе нет)/);
    await pressButton('Найти сканер');
    // The search needs a code to arrive while it is listening, so the scan is repeated every 400
    // ms. `finally` stops the timer even if the scanner is not found; otherwise it would go on
    // scanning into the later tests.
    const scanTimer = setInterval(() => workplace.counter.scanner.scan(MILK_BARCODE), 400);
    await waitForText(/Сканер найден на COM4 @ 9600/).finally(() => clearInterval(scanTimer));
    workplace.counter.scanner.scan(RICH_MILK_BARCODE);
    await workplace.page.locator('#shwReport').getByText(RICH_MILK_BARCODE).waitFor();
    await pressButton('Закрыть');
    // Neither the repeated scans of the search nor the one shown in the report may sell anything.
    // The same milk counts again once the window is closed.
    expect(await receiptBarcodes()).toEqual([]);
    workplace.counter.scanner.scan(MILK_BARCODE);
    await expect.poll(receiptBarcodes, pollOptions).toEqual([MILK_BARCODE]);
  });

  test('the display window finds a display that was plugged into another port', async () => {
    workplace.counter.display.plugInto('COM5');
    // The till must have noticed the lost port before the window opens, because the window is
    // expected to say that COM2 is not open.
    await workplace.page.waitForFunction(
      'DesktopBridge.customerDisplay.status().then((status) => !status.is_open)',
    );
    await openFunction('Дисплей');
    await waitForText(/Порт COM2 не открыт/);
    await pressButton('Найти дисплей');
    await waitForText('COM5: на табло горит «12345.00»?');
    await expectDisplay('12345.00');
    await pressButton('Да, горит');
    await waitForText('Дисплей найден на COM5 и сохранён');
  });

  test('the display shows no amount after the program has ended', async () => {
    // The amount is left over from the search in the test before, so this test can't run alone.
    await expectDisplay('12345.00');
    await workplace.till.close();
    await expectDisplay('0.00');
  });
});
