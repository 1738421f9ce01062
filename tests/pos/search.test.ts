/** How the till finds products by a code or a name, even with a bad connection and a slow scanner. */
import { expect, test } from 'vitest';
import { line, product } from './goods.ts';
import { replaceNbsp, type ServerAnswer, type Till, type TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

/**
 * The last digit is deliberately worth knowing: the EAN-13 sum of the first twelve is 18 + 3 × 14
 * = 60, which asks for 0, not 1. So this code does not have the form of a complete barcode, unlike
 * 4870004110250 in the test of lookups before Enter. Changing the digit could add early lookups to
 * the tests that count or queue database calls.
 */
const code = '4870004110251';
const tea = product(1, { name: 'Чай', barcode: code });
/**
 * The price tells where an answer came from: 90 means the local database, while the server's `tea`
 * costs 100 or the price that a test gives it. The extra fields have the form of a database row,
 * with 0 for false, so that the conversion to a product can be tested.
 */
const localAnswer = {
  success: true,
  product: { ...tea, price: 90, cost_price: 40, name_lower: 'чай', is_universal: 0 },
};
/**
 * The database works and answers that it has no such product. That is different from a lookup that
 * is still waiting or has failed.
 */
const nothingFound = { success: true, product: null };
const SKIPPED_LABEL_NOTICE = 'Повтор этикетки пропущен — если пакета нет в чеке, отсканируйте его ещё раз';
const serverWithProduct = (answer: ServerAnswer) => ({ [`/api/pos/product/${code}`]: answer });

/** The local database answers only when the test says so: `answerLocal(product)`. */
const slowDatabaseScript = `
  window.waiting = [];
  window.answerLocal = (product) => waiting.shift()({ success: true, product });
  DesktopBridge.getProductByBarcodeOffline = () => new Promise((resolve) => waiting.push(resolve));`;

/**
 * The host answers are merged, and `host` stands after `...options`, because otherwise the answers
 * of a test would replace the whole object and the till would no longer be told that it is
 * offline.
 */
const openOffline = (options: TillOptions = {}) =>
  tills.open('offline', { ...options, host: { getOnlineStatus: { online: false }, ...options.host } });
/**
 * Calls the lookup directly, without the search field, Enter or the receipt. The text is put
 * between single quotes in a script, so it must not contain a quote or a backslash.
 */
const lookUpProduct = (till: Till, text = code) =>
  till.run<{ price: number } | null>(`getProductByBarcode('${text}')`);
const cartLines = (till: Till) => till.run('cart.map((line) => [line.name, line.quantity])');
/**
 * Counts by the beginning of the path, so '/api/pos/product' covers the lookup of any code. The
 * count covers the whole life of the till; a test that needs the requests of one step has to
 * subtract.
 */
const countRequests = (till: Till, path: string) =>
  till.asked.filter((request) => request.path.startsWith(path)).length;

// A clear "no" from the server is final, whether it comes as a status or in words: the result is
// null although the local database has the tea for 90. Only a failure or silence makes the till
// use the local row.
test.each([
  ['the server knows it', { body: { ...tea, price: 110 } }, 110],
  ['the server does not have it', { status: 404 }, null],
  ['the server answers in words that it does not have it', { body: { error: 'Товар не найден' } }, null],
  ['the server fails', { status: 500, body: { error: 'Internal error' } }, 90],
  ['the server is away', 'away' as const, 90],
])('a barcode is looked up while %s', async (_, answer, price) => {
  const till = await tills.open('online', {
    server: serverWithProduct(answer),
    host: { getProductByBarcodeOffline: localAnswer },
  });
  expect((await lookUpProduct(till))?.price ?? null).toBe(price);
});

// The failures at 0 s and 31 s are too far apart to count as a row. Those at 31 s and 36 s are
// close enough, so the next lookup makes no request. After 179 s more the till still asks only the
// local database, and after 181 s it tries the server again.
test('two failures in a row send lookups to the local database for three minutes', async () => {
  const till = await tills.open('online', {
    server: serverWithProduct('away'),
    host: { getProductByBarcodeOffline: localAnswer },
  });
  // Compares the number of requests before and after one lookup. The price must be 90 each time,
  // because the local database has to give the answer whether the server was tried or not.
  const expectRequests = async (requests: number) => {
    const before = countRequests(till, '/api/pos/product');
    expect((await lookUpProduct(till))?.price).toBe(90);
    expect(countRequests(till, '/api/pos/product') - before).toBe(requests);
  };
  await expectRequests(1);
  await till.pass(31_000);
  await expectRequests(1);
  await till.pass(5000);
  await expectRequests(1);
  await expectRequests(0);
  await till.pass(179_000);
  await expectRequests(0);
  await till.pass(2000);
  await expectRequests(1);
  // One report for each failed request: at 0 s, 31 s, 36 s and after the three minutes. The two
  // lookups that went straight to the local database report nothing.
  expect(await till.hostCalls('connDoubt')).toHaveLength(4);
});

test('a product that the local database lacks is requested from the server, and then stored in the database', async () => {
  const till = await tills.open('online', {
    server: {
      ...serverWithProduct({ body: tea }),
      '/api/pos/search': { body: { products: [tea, product(2)] } },
    },
    host: { getProductByBarcodeOffline: nothingFound },
  });
  // In this mode the local database is asked first even though the till is online. The mode is
  // also kept in `localStorage`, where values are strings, hence 'true'.
  await till.run('toggleLocalSearch()');
  expect(await till.run('localStorage.localSearchMode')).toBe('true');
  expect((await lookUpProduct(till))?.price).toBe(100);
  // The outer list holds the calls, the next one the arguments of a call, and the inner one the
  // products. So there was one call, and it stored just the tea.
  expect(await till.hostCalls('upsertProductsOffline')).toEqual([[[tea]]]);
  expect(await till.run(`searchProducts('чай')`)).toHaveLength(2);
  // The host still answers that it has no such product, so the offline lookup gives null. The
  // count below stays at 1, which shows that no request was tried without a connection.
  await till.run('setOnlineStatus(false)');
  expect(await lookUpProduct(till)).toBeNull();
  expect(countRequests(till, '/api/pos/product')).toBe(1);
});

test('rows of the local database become products without purchase costs', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  // The row has 0 in `is_universal`, and the product must have a real false. A plain barcode
  // carries no weight, which is null and not 0.
  expect(await lookUpProduct(till)).toMatchObject({
    name: 'Чай',
    is_universal: false,
    weight_from_barcode: null,
  });
  expect(await lookUpProduct(till)).not.toHaveProperty('cost_price');
  // A label of a weighed bag consists of the product's code 2760357, the weight 00250 in grams and
  // a last digit. That gives 0.25 kg, and the database is asked for the seven digits only, not for
  // the whole label.
  expect(await lookUpProduct(till, '2760357002507')).toMatchObject({ weight_from_barcode: 0.25 });
  expect(await till.hostCalls('getProductByBarcodeOffline')).toContainEqual(['2760357']);
});

test('if the server does not answer, a browser finds no product', async () => {
  const till = await tills.open('browser', {
    server: { ...serverWithProduct('away'), '/api/pos/search': 'away' },
  });
  // Neither the server nor a local database can help here, so the lookup must still come to an
  // end: with a notice and an empty field that is ready for the next scan.
  await till.run(`searchInput.value = '${code}'; searchInput.focus()`);
  await till.press('Enter');
  await expect.poll(() => till.toasts()).toEqual(['Товар не найден']);
  expect(await till.value('searchInput')).toBe('');
});

// Eight digits at 12 ms each take about 100 ms, but a lookup takes 130 ms. So the next code is
// already arriving when the answer to the last one comes, and lookups overlap throughout the test.
test('of ten scans in a second none is lost, none counts twice, and none changes the next one', async () => {
  const till = await openOffline();
  await till.run(`DesktopBridge.getProductByBarcodeOffline = async (code) => {
    await new Promise((resolve) => setTimeout(resolve, 130));
    return { success: true, product: { id: Number(code), name: code, barcode: code, price: 5, unit: 'шт.' } };
  }`);
  const codes = Array.from({ length: 20 }, (_, at) => String(10_000_000 + at * 7));
  for (const next of codes) await till.scan(next, 12);
  // Gives the last lookups, of 130 ms each, time to end before the receipt is read. The receipt
  // must have the codes in the order of the scans.
  await till.pass(500);
  expect(await cartLines(till)).toEqual(codes.map((name) => [name, 1]));
  expect(await till.value('searchInput')).toBe('');
  expect(await till.toasts()).toEqual([]);
});

// For a product that is counted by the piece, a repeat after 50 ms is the same scan and one after
// 300 ms is a new one. For the label of a weighed bag, 500 ms is still too soon, because the same
// label stays in front of a scanner for longer.
test('a repeated code counts if the cashier has scanned it twice, but not if one scan has arrived in two ways', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  await till.spy('posScanNoteRepeat');
  const scanAgain = async (pause: number, text = code) => {
    await till.pass(pause);
    await till.run(`posDeliverScannedCode('${text}', 'serial')`);
    // Waits until the host has answered which product it is.
    await till.pass(0);
  };
  await scanAgain(0);
  await scanAgain(50);
  expect(await cartLines(till)).toEqual([['Чай', 1]]);
  await scanAgain(300);
  expect(await cartLines(till)).toEqual([['Чай', 2]]);
  // The first delivery of a code is not noted as a repeat. The one after 50 ms is noted with true
  // and is left out, the one after 300 ms with false and is counted.
  expect(await till.spied()).toEqual([
    ['posScanNoteRepeat', true],
    ['posScanNoteRepeat', false],
  ]);
  const sticker = '2760357002507';
  await scanAgain(0, sticker);
  await scanAgain(500, sticker);
  // Each weighed bag has a line of its own, so bags are counted by the length of the cart and not
  // by a quantity: the tea and one bag make 2.
  expect(await till.run('cart.length')).toBe(2);
  await scanAgain(1001, sticker);
  expect(await till.run('cart.length')).toBe(3);

  await till.run(slowDatabaseScript);
  // The database now holds its answers back. The second scan comes after 300 ms, which would
  // normally count, but the first one is still being looked up, so the cashier is told that the
  // repeat was skipped.
  await scanAgain(2000);
  await scanAgain(300);
  expect(await till.toasts()).toContain('Товар ещё ищется — повторный скан пропущен');
});

// At 700 ms, the readings at 0 and 1400 ms count, and those at 700 and 2100 ms do not. Three
// readings thus end with a counted bag and need no notice, while four end with a skipped one. At
// 550 ms even the reading at 1100 ms is skipped, so the time since the last counted bag does not
// decide alone: the pause between readings matters too.
test.each([
  ['a scanner that has the same bag in front of it', 300, 12, 1, [SKIPPED_LABEL_NOTICE]],
  ['a cashier who is as quick as such a scanner', 550, 4, 1, [SKIPPED_LABEL_NOTICE]],
  ['a quick cashier', 700, 4, 2, [SKIPPED_LABEL_NOTICE]],
  ['a quick cashier whose last bag was counted', 700, 3, 2, []],
  ['a cashier of usual speed', 900, 4, 2, [SKIPPED_LABEL_NOTICE]],
  ['a slow cashier', 1200, 4, 4, []],
])(
  'equal labels, read by %s every %i ms, give the right number of bags',
  async (_, pause, readings, bags, told) => {
    const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
    const label = '2760357002507';
    for (let reading = 0; reading < readings; reading += 1) {
      // Each label arrives twice within 10 ms. This repeat alone must not cause a notice.
      await till.run(`posDeliverScannedCode('${label}', 'serial')`);
      await till.pass(10);
      await till.run(`posDeliverScannedCode('${label}', 'serial')`);
      // The 10 ms between the two deliveries are taken off, so that labels follow each other at
      // exactly the pause of the table.
      await till.pass(pause - 10);
    }
    expect([await till.run('cart.length'), await till.toasts()]).toEqual([bags, told]);
    // The notice about one bag must not appear for another one.
    await till.pass(2000);
    // This label has another product code, 2760358, so it is no repeat of the bags above, and a
    // notice about them would be misleading here.
    await till.run(`posDeliverScannedCode('2760358002506', 'serial')`);
    expect(await till.toasts()).toEqual([]);
  },
);

// The barcode of the tea ("Чай") is scanned before these steps. Each case runs with one juice ("Сок") on the
// receipt and, if possible, again with an empty receipt.
// biome-ignore format: a table
test.each<[name: string, steps: string[], receipt: [string, number][]]>([
  ['change the scanned product', ['+', '+', '-', 'found'], [['Сок', 1], ['Чай', 2]]],
  ['do not change the product that is scanned next', ['+', 'next code', 'found', 'found'], [['Сок', 1], ['Чай', 2], ['Чай 2', 1]]],
  ['change nothing else if the product is not found', ['+', 'next code', 'not found', 'found'], [['Сок', 1], ['Чай 2', 1]]],
  ['change the line that is touched meanwhile', ['touch', '+', 'found'], [['Сок', 2], ['Чай', 1]]],
  ['do not wait for ever for the scanned product', ['8 s', 'touch', '+'], [['Сок', 2]]],
  ['do not wait for the lookup of a customer’s card', ['found', 'card', '+'], [['Сок', 1], ['Чай', 2]]],
  ['take effect before the payment opens', ['+', 'F12', 'found'], [['Сок', 1], ['Чай', 2]]],
  ['set the quantity of the scanned product', ['F4', '1', '5', 'Enter', 'found'], [['Сок', 1], ['Чай', 15]]],
  ['set its quantity, even if it is found while the cashier types', ['F4', '1', 'found', '5', 'Enter'], [['Сок', 1], ['Чай', 15]]],
  ['set its quantity, and not that of the next product', ['F4', '3', 'Enter', 'next code', 'found', 'found'], [['Сок', 1], ['Чай', 3], ['Чай 2', 1]]],
  ['set the quantities of two scanned products', ['F4', '5', 'Enter', 'next code', 'F4', '3', 'Enter', 'found', 'found'], [['Сок', 1], ['Чай', 5], ['Чай 2', 3]]],
  ['set no other quantity if the product is not found', ['F4', '5', 'Enter', 'not found', 'F4'], [['Сок', 1]]],
  ['can be cancelled with Escape', ['F4', '5', 'Escape', 'found'], [['Сок', 1], ['Чай', 1]]],
  ['start a price check only for the next product', ['price check', 'found'], [['Сок', 1], ['Чай', 1]]],
])('keys right after a scan %s', async (_, steps, receipt) => {
  // With an empty receipt, a key has no older line that it could change by mistake. With the juice
  // on it, a key that does not wait for the scanned product would show up as a wrong quantity of
  // juice.
  for (const before of [[], [line(2, { name: 'Сок' })]]) {
    // These steps touch a line of the receipt before anything was found, so they need the juice.
    if (before.length === 0 && /touch|8 s/.test(steps.join())) continue;
    // The slow database is installed while the page loads, so the answers are held back from the
    // first scan on. They are given in the order of the lookups, the oldest first.
    const till = await openOffline({ before: `addEventListener('DOMContentLoaded', () => { ${slowDatabaseScript} })` });
    await till.run(`cart = ${JSON.stringify(before)}; selectedIndex = cart.length - 1; renderCart()`);
    await till.scan(code);
    const answerLookup = (found: object | null) => till.run(`answerLocal(${JSON.stringify(found)})`);
    // The product that the next answer will contain. It starts with the scanned tea and must keep
    // step with the queue of waiting lookups.
    let next = tea;
    for (const step of steps) {
      // A pause between the steps, as a person makes it, so that the keys are not taken for a part
      // of the scanned code.
      await till.pass(100);
      // Names of steps are handled first, and anything else is pressed as a key. The step 'card'
      // hands over a promise that never settles, and `void` drops the result so that the test
      // itself does not wait for it.
      if (step === 'found') await answerLookup(next);
      else if (step === 'not found') await answerLookup(null);
      else if (step === 'next code') await till.scan('4870004110268');
      else if (step === 'touch') await till.page.click('.cart-name');
      else if (step === '8 s') await till.pass(8000);
      else if (step === 'price check') await till.run('togglePriceCheckMode()');
      else if (step === 'card') await till.run('void awaitBeforePayment(new Promise(() => {}))');
      else await till.press(step);
      // 'not found' matches too, because either answer uses up one waiting lookup. For '+', 'next
      // code', 'not found', 'found', the first answer ends the tea and its '+', and the second
      // adds 'Чай 2' with the quantity 1.
      if (/found/.test(step)) next = { ...tea, id: 3, name: 'Чай 2', barcode: '4870004110268' };
    }
    await till.pass(100);
    // The table lists the juice first. With an empty start, `slice(1)` drops it; with the juice,
    // `slice(0)` keeps the whole list.
    expect(await cartLines(till)).toEqual(receipt.slice(1 - before.length));
    expect([await till.value('searchInput'), await till.openWindows()]).toEqual([
      '',
      steps.includes('F12') ? ['paymentModal'] : [],
    ]);
  }
});

// In the second case the answer comes between '0.' and '5', and the digits must still form one
// weight. In the third, the product is already on the receipt with 2 kg: the typed 0.5 neither
// replaces nor increases it, and the window stays open for the cashier to decide.
test.each([
  [['F4', '0.5', 'Enter', 'found'], ['Чай 0.5']],
  [['F4', '0.', 'found', '5', 'Enter'], ['Чай 0.5']],
  [['F4', '0.5', 'Enter', 'found again'], ['Чай 2']],
])('a weight can be typed before its product was found: %j', async (steps, receipt) => {
  const host = { getStoreSettings: { pos_ask_weight_on_add: true } };
  const till = await openOffline({
    host,
    before: `addEventListener('DOMContentLoaded', () => { ${slowDatabaseScript} })`,
  });
  const bag = { ...tea, unit: 'кг' };
  if (steps.includes('found again'))
    await till.run(`cart = [${JSON.stringify({ ...line(1), quantity: 2, name: 'Чай', unit: 'кг' })}]`);
  await till.scan(code);
  // A step that starts with 0 is typed character by character, 120 ms apart, which is too slow for
  // a scanner. The others are single keys or answers of the database.
  for (const step of steps) {
    await till.pass(100);
    if (/found/.test(step)) await till.run(`answerLocal(${JSON.stringify(bag)})`);
    else if (step.startsWith('0')) await till.type(step, 120);
    else await till.press(step);
  }
  await till.pass(200);
  expect(await till.run('cart.map((line) => line.name + " " + line.quantity)')).toEqual(receipt);
  expect(await till.openWindows()).toEqual(steps.includes('found again') ? ['qtyModal'] : []);
});

// The scan itself adds one piece, 5 + 1 = 6, and then the typed 3 replaces the sum, which is why
// the notice says 6 and not 5. The weight 0.25 comes from the label, so a typed 3 is refused, and
// the cashier is told so.
test.each([
  [
    'replaces the quantity of a product that is already on the receipt, and says so',
    code,
    5,
    ['Чай 3', 'Количество изменено: 3 шт. (было 6)'],
  ],
  [
    'does not change the weight of a bag with a label',
    '2760357002507',
    0,
    ['Чай 0.25', 'Количество не записано'],
  ],
])('a quantity that is typed before its product was found %s', async (_, scanned, present, outcome) => {
  const till = await openOffline({
    before: `addEventListener('DOMContentLoaded', () => { ${slowDatabaseScript} })`,
  });
  if (present) await till.run(`cart = [${JSON.stringify({ ...line(1), quantity: present, name: 'Чай' })}]`);
  await till.scan(scanned);
  for (const key of ['F4', '3', 'Enter']) {
    await till.pass(100);
    await till.press(key);
  }
  // `present` also chooses the unit: the case with a quantity on the receipt is about pieces, the
  // one with a label about kilograms.
  await till.run(`answerLocal(${JSON.stringify({ ...tea, unit: present ? 'шт.' : 'кг' })})`);
  await till.pass(100);
  const lines = await till.run<string[]>('cart.map((line) => line.name + " " + line.quantity)');
  expect([...lines, ...(await till.toasts())]).toEqual(outcome);
});

test('"+" changes the product that was scanned last, whichever answer comes last', async () => {
  const till = await openOffline({
    before: `addEventListener('DOMContentLoaded', () => { ${slowDatabaseScript} })`,
  });
  await till.scan(code);
  await till.scan('4870004110268');
  // The queue is turned round, so the second code gets its answer first. The juice therefore
  // stands first on the receipt, and the tea is the line that was added last. "+" must go by the
  // order of the scans, though, and raise the juice to 2.
  await till.run(`waiting.reverse(); answerLocal(${JSON.stringify({ ...tea, id: 3, name: 'Сок' })})`);
  await till.run(`answerLocal(${JSON.stringify(tea)})`);
  await till.pass(100);
  await till.press('+');
  expect(await cartLines(till)).toEqual([
    ['Сок', 2],
    ['Чай', 1],
  ]);
});

test('if the typed quantity is too large for the product that was found, the till asks for it again', async () => {
  const settings = { pos_block_sale_without_stock: true };
  const host = { getStoreSettings: settings };
  const till = await openOffline({
    host,
    before: `addEventListener('DOMContentLoaded', () => { ${slowDatabaseScript} })`,
  });
  await till.scan(code);
  for (const key of ['F4', '5', 'Enter']) await till.press(key);
  // Only the answer tells that three pieces are in stock, so the typed 5 cannot be refused any
  // earlier. The till must neither sell 5 nor silently take another number.
  await till.run(`answerLocal(${JSON.stringify({ ...tea, stock_quantity: 3 })})`);
  await till.pass(100);
  expect([await till.text('qtyModalProduct'), await till.value('qtyInput')]).toEqual(['Чай', '5']);
  // The 3 replaces the 5 that the window shows. If it were added to the old text, the quantity
  // would be 53 and would be refused again.
  for (const key of ['3', 'Enter']) await till.press(key);
  expect(await cartLines(till)).toEqual([['Чай', 3]]);
});

test('a notice names goods that were scanned while a window hides the receipt', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  await till.scan(code);
  // `addToCart` is called directly here, without a scan, and shows no notice even though a window
  // is open. The notice belongs to scans, whose result the cashier cannot see.
  await till.run(`extraFunctionsModal.classList.add('show'); addToCart(${JSON.stringify(product(2))})`);
  expect(await till.toasts()).toEqual([]);
  // Without this pause, the second scan of the same code could be taken for a repeat of the first
  // one and be left out.
  await till.pass(300);
  await till.scan(code);
  expect(await cartLines(till)).toEqual([
    ['Чай', 2],
    ['Товар 2', 1],
  ]);
  expect(await till.toasts()).toEqual(['Добавлено: Чай']);
});

test('the next code can be scanned while the last one is being looked up, and stays complete', async () => {
  const till = await openOffline();
  await till.run(slowDatabaseScript);
  await till.scan(code);
  // Four digits of the next code arrive, and then the answer to the last code comes. Adding the
  // tea must not clear the field, or the next code would be looked up as 004110268.
  await till.type('4870', 5);
  await till.run(`answerLocal(${JSON.stringify(tea)})`);
  expect(await cartLines(till)).toEqual([['Чай', 1]]);
  await till.pass(100);
  expect(await till.value('searchInput')).toBe('4870');
  await till.scan('004110268');
  await till.run('answerLocal(null)');
  await expect.poll(() => till.toasts()).toEqual(['Товар не найден']);
  // If the barcode lookup finds nothing, the till searches the products by the same text. The
  // whole code in this call proves that its two halves were joined.
  expect(await till.hostCalls('searchProductsOffline')).toContainEqual(['4870004110268']);
});

// Characters that arrive 5 ms apart may be held back for a moment before they are put into the
// field. Whatever comes next has to find them there: Backspace must delete the 2 of 'Ab-12', and
// Home must go to the beginning of the whole text.
test('quickly typed keys reach the search field complete and in order, whatever comes after them', async () => {
  const till = await openOffline();
  const endings: [string, () => Promise<unknown>, string][] = [
    ['a pause', () => till.pass(100), 'Ab-12'],
    ['Backspace', () => till.press('Backspace'), 'Ab-1'],
    ['the cursor’s key', () => till.press('Home').then(() => till.type('xy', 5)), 'xyAb-12'],
    [
      'a character without a key',
      () =>
        till.page.keyboard
          .insertText('\u001d')
          .then(() => till.type('93', 20))
          .then(() => till.pass(100)),
      'Ab-12\u001d93',
    ],
    ['the focus leaving', () => till.run('searchInput.blur()'), 'Ab-12'],
  ];
  for (const [ending, end, text] of endings) {
    // An empty field and a second of silence separate the cases, so that the keys of one are not
    // joined to those of the next.
    await till.run('clearProductSearch()');
    await till.pass(1000);
    await till.type('Ab-12', 5);
    await end();
    expect(await till.value('searchInput'), ending).toBe(text);
  }
});

// The code has 10 × 10 = 100 characters. Fewer than ten input events mean more than ten characters
// in each on average.
test('a long code gets into the search field in a few parts, not key by key, and its beginning is not searched', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: nothingFound } });
  await till.run(`window.inputs = 0; searchInput.addEventListener('input', () => inputs++)`);
  const long = 'Long-Code/'.repeat(10);
  await till.scan(long);
  const searchedTexts = async () => (await till.hostCalls('searchProductsOffline')).flat() as string[];
  // Keeps each searched text that the long code starts with, so a search for only its first part
  // would stay in the list and fail the comparison.
  await expect
    .poll(async () => (await searchedTexts()).filter((text) => long.startsWith(text)))
    .toEqual([long]);
  expect(await till.run('inputs')).toBeLessThan(10);
});

test('a complete barcode is looked up before its Enter, and the result is used only for this code, if Enter follows immediately', async () => {
  const till = await openOffline();
  // Writes down each lookup and gives the product the code as its name. The receipt thus shows
  // which lookup a line came from.
  await till.run(`DesktopBridge.getProductByBarcodeOffline = async (code) => {
    spied.push(code);
    return { success: true, product: { id: spied.length, name: code, barcode: code, price: 5, unit: 'шт.' } };
  }`);
  // Both codes end with the right check digit: 4870004110250 as EAN-13 and 96385074 as EAN-8. That
  // lets the till recognise them as complete before Enter.
  const [milk, short] = ['4870004110250', '96385074'];
  await till.type(milk, 5);
  expect(await till.spied()).toEqual([milk]);
  await till.press('Enter');
  // The first eight digits of this code are a barcode, too.
  await till.scan(`${short}55`);
  await till.type(short, 5);
  await till.pass(150);
  await till.press('Enter');
  // The milk is looked up once, because Enter uses the early result. The code that ends with 55
  // causes an early lookup of its first eight digits, which is thrown away, and then its own. The
  // last code waits 150 ms for its Enter, so the early result is too old and the code is looked up
  // again.
  expect(await till.spied()).toEqual([milk, short, `${short}55`, short, short]);
  expect(await cartLines(till)).toEqual([milk, `${short}55`, short].map((name) => [name, 1]));
});

test.each([
  ['is lost', true, false],
  ['comes back', false, true],
])("a scanned code stays complete if the page's focus %s in the middle of it", async (_, before, after) => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  // `void` keeps the new function from becoming the result of the script; only the assignment is
  // wanted.
  await till.run(`void (document.hasFocus = () => ${before})`);
  await till.type(code.slice(0, 5), 5);
  await till.run(`void (document.hasFocus = () => ${after})`);
  await till.scan(code.slice(5));
  // One lookup with all 13 digits: neither the first five nor the other eight were searched alone
  // when the focus changed.
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual([[code]]);
  expect(await till.value('searchInput')).toBe('');
});

// Text that was typed before a scan is dropped, even digits: '500' and 2710404 must not become one
// code. But digits that came as quickly as from a scanner are kept over a pause of a second,
// because they are the beginning of the code.
test('a scan after typed text searches only the scanned code', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  const bag = '2710404';
  for (const [typed, scanned] of [
    ['milk', code],
    ['500', bag],
  ] as const) {
    await till.type(typed);
    await till.pass(1000);
    await till.scan(scanned);
  }
  // Here the computer stops for a moment in the middle of a code.
  await till.type(code.slice(0, 4), 5);
  await till.pass(1000);
  await till.scan(code.slice(4));
  // As if the payment window had received the first digit of this code, and the page had moved it to the
  // search field.
  await till.pass(1000);
  // The field holds one digit that was not typed there. With the twelve scanned ones it makes the
  // complete code of 13 digits, so here the old text must be kept.
  await till.run(`searchInput.value = '${code[0]}'`);
  await till.scan(code.slice(1));
  await expect
    .poll(() => till.hostCalls('getProductByBarcodeOffline'))
    .toEqual([code, bag, code, code].map((own) => [own]));
  expect(await till.value('searchInput')).toBe('');
});

test('the payment window also waits until a typed code has been looked up', async () => {
  const till = await openOffline();
  // The product is already on the receipt, so the payment could open at once. Only the waiting
  // lookup holds it back.
  await till.run(
    `cart = [${JSON.stringify(product(2))}]; renderCart(); _shiftLockActive = false; ${slowDatabaseScript}`,
  );
  await till.type('251');
  await till.press('Enter');
  await till.press('F12');
  expect(await till.openWindows()).toEqual([]);
  // The cashier thinks that the payment window is open, and types the received sum.
  await till.scan('12000', 150);
  // The digits of the sum and their Enter were neither left in the field nor searched: the one
  // waiting lookup is still that of 251.
  expect([await till.value('searchInput'), await till.run('waiting.length')]).toEqual(['', 1]);
  // The answer comes while the cashier types a sum. If the window opened now, it would get only the last
  // digits.
  await till.type('2', 150);
  await till.run(`answerLocal(${JSON.stringify(tea)})`);
  await till.type('5000', 150);
  expect(await till.openWindows()).toEqual([]);
  // The window opens once the cashier has stopped typing for a while. The receipt then has two
  // lines, so the looked-up tea is part of the sum to be paid.
  await till.pass(1000);
  await expect.poll(() => till.openWindows()).toEqual(['paymentModal']);
  expect(await till.run('cart.length')).toBe(2);
});

test('while the quantity window is open, each scan still adds its product', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  await till.scan(code);
  await till.press('F4');
  for (let scans = 0; scans < 3; scans += 1) {
    // 400 ms are enough for the same code to count as a new scan. The scans must not end up as
    // digits in the quantity window either, which stays open until the end.
    await till.pass(400);
    await till.scan(code);
  }
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual(Array(4).fill([code]));
  expect(await cartLines(till)).toEqual([['Чай', 4]]);
  expect(await till.openWindows()).toEqual(['qtyModal']);
});

test('a bag without a label counts once if its code is read twice, and the next bag counts again', async () => {
  const loose = { ...localAnswer.product, unit: 'кг' };
  const till = await openOffline({ host: { getProductByBarcodeOffline: { success: true, product: loose } } });
  await till.run('storeSettings.pos_ask_weight_on_add = true');
  // The second scan, 350 ms after the first, is the same bag read twice. The third one, after 900
  // ms more, is another bag. A piece would count again after 350 ms, but goods sold by weight need
  // a longer pause.
  for (const pause of [0, 350, 900]) {
    await till.pass(pause);
    await till.scan(code);
  }
  const questions: string[] = [];
  // The questions for the bags come one after another, so the test answers until no window is
  // open. Two questions are expected: the first shows nothing on the receipt, the second shows the
  // 0.5 kg that will be added to. Both bags end up on one line with 1 kg.
  while ((await till.openWindows()).length > 0) {
    questions.push(await till.text('qtyPresent'));
    await till.type('0.5');
    await till.press('Enter');
    await till.pass(300);
  }
  expect([questions.map(replaceNbsp), await cartLines(till)]).toEqual([['', '0.5 +'], [['Чай', 1]]]);
});

test('typing shows the products that match, and a choice or Enter ends the search', async () => {
  // The name contains markup and must appear as text. If it were put into the page as HTML, the
  // list would show a picture instead of the name.
  const markup = '<img src=x>';
  const milk = [product(1, { name: markup }), product(2, { price: 12890 })];
  const till = await openOffline({ host: { searchProductsOffline: { success: true, products: milk } } });
  await till.type('моло');
  await till.pass(200);
  // Name, barcode and price follow each other without spaces: '4870000000001' and '100 ₸' for the
  // first product, '4870000000002' and '12 890 ₸' for the second.
  expect(await till.text('searchResults')).toBe(`${markup}4870000000001100 ₸Товар 2487000000000212 890 ₸`);
  await till.run(`document.querySelector('.search-result:nth-child(2)').click()`);
  expect(await cartLines(till)).toEqual([['Товар 2', 1]]);
  expect(await till.isShown('searchResults')).toBe(false);
  expect(await till.isShown('searchClearBtn')).toBe(false);

  // An answer that comes after the text was deleted must not open the list over the receipt.
  await till.run(
    `DesktopBridge.searchProductsOffline = () => new Promise((resolve) => (window.late = resolve))`,
  );
  await till.type('чай');
  await till.pass(200);
  await till.run(`clearProductSearch(); late({ success: true, products: ${JSON.stringify(milk)} })`);
  expect(await till.isShown('searchResults')).toBe(false);

  await till.run(
    `DesktopBridge.searchProductsOffline = async () => ({ success: true, products: ${JSON.stringify(milk)} })`,
  );
  // Two products match, so Enter cannot choose one. The list opens, and the text stays in the
  // field so that the cashier can go on typing.
  await till.type('сок');
  await till.press('Enter');
  await expect.poll(() => till.isShown('searchResults')).toBe(true);
  expect(await till.value('searchInput')).toBe('сок');

  // Enter starts a slow lookup. It closes the list of found products immediately, so that an impatient touch
  // there adds nothing. A second Enter only shows a notice.
  await till.run(`clearProductSearch(); cart = []; renderCart(); ${slowDatabaseScript}
    DesktopBridge.searchProductsOffline = async () => (${JSON.stringify({ success: true, products: [tea] })})`);
  await till.type('чай');
  await till.pass(200);
  expect(await till.isShown('searchResults')).toBe(true);
  await till.press('Enter');
  expect(await till.isShown('searchResults')).toBe(false);
  await till.pass(1000);
  await till.press('Enter');
  // Still one waiting lookup: the second Enter started no other. When the database then finds no
  // such code, the search by name gives one product, and that one is added without a touch.
  expect([await till.run('waiting.length'), await till.toasts()]).toEqual([1, ['Товар ещё ищется']]);
  await till.run('answerLocal(null)');
  await expect.poll(() => cartLines(till)).toEqual([['Чай', 1]]);
});

test('Enter in the payment window does not start a search', async () => {
  const till = await openOffline();
  await till.run(`searchInput.value = '${code}'; paymentModal.classList.add('show')`);
  // The handler is called directly with a simple object as the event, so the test does not depend
  // on which field the page gives the focus to.
  await till.run(`handleSearchKeydown({ key: 'Enter', target: searchInput, preventDefault() {} })`);
  expect(await till.value('searchInput')).toBe(code);
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual([]);
});

test('an unknown barcode becomes a new product, if the shop allows it', async () => {
  const till = await tills.open('online', {
    data: { storeSettings: { quick_add_product_enabled: true } },
    server: {
      '/api/pos/quick-add/4870': { body: product(8, { name: 'Короткий', price: 0, quick_added: true }) },
      '/api/pos/quick-add/4607046290011': { body: product(7, { name: 'Порванный', quick_added: true }) },
      '/api/pos/quick-add/12345678': { body: product(9, { name: 'Новый', price: 0, quick_added: true }) },
    },
  });
  const submitSearch = async (text: string) => {
    await till.run(`searchInput.value = '${text}'; searchInput.focus()`);
    await till.press('Enter');
  };
  await submitSearch('12345678');
  await expect.poll(() => till.toasts()).toEqual(['Товар создан: Новый']);
  expect(await cartLines(till)).toEqual([['Новый', 1]]);
  // Fourteen digits are too many for a barcode of a new product. The count of requests below shows
  // that this code was not sent to the server for that purpose.
  await submitSearch('12345678901234');
  await expect.poll(() => till.toasts()).toContain('Товар не найден');
  // The cashier types a sum into the search, because no payment window is open. It must not become a product.
  await till.pass(3000);
  await till.type('2500');
  await till.press('Enter');
  await expect.poll(() => till.toasts()).toContain('Товар не найден');
  expect(countRequests(till, '/api/pos/quick-add')).toBe(1);
  // Four digits again, like the sum above, but 60 ms apart and thus from a scanner. The speed
  // decides whether so short a number may become a product.
  await till.scan('4870', 60);
  await expect.poll(() => till.toasts()).toContain('Товар создан: Короткий');
  const typeGroups = async (...groups: string[]) => {
    for (const group of groups) {
      await till.type(group);
      await till.pass(600);
    }
    await till.press('Enter');
  };
  // A barcode from a torn label, typed in groups as it is printed.
  await typeGroups('4', '607046', '290011');
  await expect.poll(() => till.toasts()).toContain('Товар создан: Порванный');
  // A sum that is typed twice must not become a product either.
  await till.pass(3000);
  // Together this is 50005000, eight digits whose check digit also fits: 15 + 15 = 30 gives 0. So
  // the check digit alone is not enough to tell a sum from a barcode.
  await typeGroups('5000', '5000');
  await expect.poll(() => till.toasts()).toContain('Товар не найден');
  // This is the label of a weighed bag. A new product would have the price of this one bag for every weight.
  await till.pass(3000);
  await submitSearch('2799999012345');
  await expect.poll(() => till.toasts()).toContain('Товар не найден');
  // The three requests are for 12345678, 4870 and 4607046290011. Neither the sums nor the label of
  // the bag have added one.
  expect(countRequests(till, '/api/pos/quick-add')).toBe(3);
});

// A product list may store the code of weighed goods, 2760357, with a weight of zero after it or
// with zeros before it. In the last case the same digits only stand in the middle of another
// barcode, so the product is a different one.
test.each([
  ['2760357000008', 1],
  ['0000002760357', 1],
  ['4827603571234', 0],
])('the label of a weighed bag finds the product with barcode %s: %i', async (barcode, found) => {
  const products = [product(3, { barcode, unit: 'кг' })];
  const till = await openOffline({
    host: { getProductByBarcodeOffline: nothingFound, searchProductsOffline: { success: true, products } },
  });
  // The barcode lookup finds nothing, so the product has to come from the search, and the till
  // itself must check that its barcode belongs to the label.
  await till.scan('2760357002507');
  await till.pass(100);
  expect(await till.run('cart.map(({ quantity }) => quantity)')).toEqual(Array(found).fill(0.25));
});

test('a sum that is typed into the search does not add a product whose barcode only contains these digits', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: nothingFound } });
  const setSearchResult = (name: string, barcode: string) =>
    till.run(`DesktopBridge.searchProductsOffline = async () =>
      (${JSON.stringify({ success: true, products: [product(3, { name, barcode })] })})`);
  const submitSearch = async (text: string) => {
    await till.run('clearProductSearch()');
    await till.type(text);
    await till.press('Enter');
    await till.pass(100);
  };
  await setSearchResult('Кофе', '5012500123405');
  // Both sums occur inside 5012500123405. The product is shown in the list, where the cashier can
  // still choose it, but Enter does not add it.
  for (const sum of ['250012', '2500']) {
    await submitSearch(sum);
    expect([await cartLines(till), await till.page.locator('.search-result:visible').count()]).toEqual([
      [],
      1,
    ]);
  }
  // The cashier types the sum again. Both together, 25002500, would look like a barcode.
  await till.type('2500');
  // The second sum replaces the first one, which was already searched, instead of being added to
  // its end.
  expect(await till.value('searchInput')).toBe('2500');
  await till.press('Enter');
  await till.pass(100);
  await till.page.click('.search-result');
  expect(await cartLines(till)).toEqual([['Кофе', 1]]);
  // A product is found by the end of its barcode, by another of its codes, and by a number in its name.
  await submitSearch('3405');
  // This barcode does not contain 2500 at all, so the database must have matched another code of
  // the product. The till cannot see that code, and trusts the match.
  await setSearchResult('Кофе', '4870004110251');
  await submitSearch('2500');
  await setSearchResult('Кофе 2500', '5012500123405');
  await submitSearch('2500');
  // One touch and three searches make 4. The products have the same id, so they share a line,
  // which keeps the name with which it was first added.
  expect(await cartLines(till)).toEqual([['Кофе', 4]]);
});

// 700 is still being looked up when 20 is typed, and 00 follows after the answer. Two products
// match, so none is added and the text is not cleared: the parts must join to 7002000, even though
// F12 was pressed in between.
test('digits that are typed while a number is being looked up stay complete', async () => {
  const till = await openOffline();
  await till.run(`cart = [${JSON.stringify(line(2))}]; _shiftLockActive = false; renderCart(); ${slowDatabaseScript}
    DesktopBridge.searchProductsOffline = async () =>
      (${JSON.stringify({ success: true, products: [tea, product(3)] })})`);
  await till.type('700');
  for (const key of ['Enter', 'F12']) await till.press(key);
  await till.type('20');
  await till.run('answerLocal(null)');
  await till.type('00');
  expect(await till.value('searchInput')).toBe('7002000');
});

test('a scanned code does not add a product whose barcode only contains it', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: nothingFound } });
  const setSearchResult = (barcode: string) =>
    till.run(`DesktopBridge.searchProductsOffline = async () =>
      (${JSON.stringify({ success: true, products: [product(3, { barcode })] })})`);
  // The scanned 48700201 is the beginning of this barcode. A scanner reads a code completely, so a
  // longer barcode belongs to another product, and the only search result must not be added.
  await setSearchResult('4870020112345');
  await till.scan('48700201');
  await expect.poll(() => till.toasts()).toEqual(['Товар не найден']);
  expect(await cartLines(till)).toEqual([]);
  // A cashier may type only the last digits, and some product lists put zeros before a short code.
  await till.type('2345');
  await till.press('Enter');
  await expect.poll(() => cartLines(till)).toEqual([['Товар 3', 1]]);
  // Without its leading zeros this is exactly the scanned code, so here the product is the right
  // one, and its quantity rises to 2.
  await setSearchResult('0000048700201');
  await till.scan('48700201');
  await expect.poll(() => cartLines(till)).toEqual([['Товар 3', 2]]);
});

test('a marking code is stored with its product, and an unreadable one is reported', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  const scanByCable = async (text: string) => {
    await till.run(`posDeliverScannedCode(${JSON.stringify(text)}, 'serial')`);
    // Waits until the host has answered which product it is.
    await till.pass(0);
  };
  // The code starts with 14 digits: a zero and the 13 digits of the tea's barcode. The till looks
  // the product up without that zero, as the host calls below show.
  const markCode = '04870004110251abcdefgA0B1xQ2m';
  await scanByCable(markCode);
  // One Latin letter becomes a Kazakh one, as with a wrong keyboard layout. The barcode is still
  // readable, so the product is sold, but its line is marked instead of storing a damaged code.
  await scanByCable(markCode.replace('abc', 'әbc'));
  expect(await till.run('cart.map((line) => line.mark_code ?? line.mark_unreadable)')).toEqual([
    markCode,
    true,
  ]);
  expect(await till.toasts()).toContain(
    'Код маркировки не распознан — товар добавлен без марки. Проверьте раскладку клавиатуры, нужна английская.',
  );
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual([[code], [code]]);

  // Several products have the same barcode. The chosen product gets the marking code.
  await till.run(`
    DesktopBridge.getProductByBarcodeOffline = async () => (${JSON.stringify(nothingFound)});
    DesktopBridge.searchProductsOffline = async () => ({
      success: true, products: ${JSON.stringify([product(2), product(3)])},
    })`);
  // Another marking code, so that this scan is not a repeat of an earlier one. The till must
  // remember it while the list is open, because the product is known only after the touch.
  await scanByCable(markCode.replace('abc', 'xyz'));
  await till.run(`document.querySelector('.search-result').click()`);
  expect(await till.run('cart[2].mark_code')).toBe(markCode.replace('abc', 'xyz'));
});

test('a link from a QR code on a pack is not looked up as a product', async () => {
  const till = await openOffline();
  await till.run(`posDeliverScannedCode('https://promo.example.kz/win?x=1', 'serial')`);
  expect(await till.toasts()).toEqual([expect.stringContaining('рекламный QR-код (promo.example.kz)')]);
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual([]);
});

test('the price check shows the price, logs it and adds nothing to the receipt', async () => {
  const till = await openOffline({ host: { getProductByBarcodeOffline: localAnswer } });
  await till.run(
    `cart = [${JSON.stringify(line(2, { name: 'Сок' }))}]; selectItem(0); togglePriceCheckMode()`,
  );
  await till.scan(code);
  await till.pass(3000);
  // The window closes after 5 s. The second scan starts this time anew, so 4.9 s later the window
  // is still open, although almost 8 s have passed since the first scan.
  expect(await till.text('priceCheckCountdown')).toBe('Закроется через 2 сек');
  await till.scan(code);
  expect(await till.text('priceCheckPrice')).toBe('90 ₸');
  await till.pass(4900);
  expect(await till.openWindows()).toEqual(['priceCheckModal']);
  await till.pass(200);
  expect(await till.openWindows()).toEqual([]);
  // The line that was selected before the price check is still selected, so the next "+" would
  // change the juice as before.
  expect([await cartLines(till), await till.run('selectedIndex')]).toEqual([[['Сок', 1]], 0]);
  // The cashier ends the price check before the answer comes. The answer still only shows the price.
  await till.run(slowDatabaseScript);
  await till.scan(code);
  // The purpose of a scan is fixed when the code is read, not when its answer comes. Otherwise the
  // tea would land on the receipt here.
  await till.run(`togglePriceCheckMode(); answerLocal(${JSON.stringify(tea)})`);
  await expect.poll(() => till.openWindows()).toEqual(['priceCheckModal']);
  expect(await cartLines(till)).toEqual([['Сок', 1]]);
  const checks = await till.hostCalls('savePriceCheck');
  expect(checks).toHaveLength(3);
  expect(checks[0]).toMatchObject([{ product_id: 1, product_name: 'Чай', price: 90, cashier_id: 7 }]);
});

test('the price check shows the price that the customer will pay', async () => {
  const till = await openOffline({
    host: { getStoreSettings: { ofd_provider: 'none', pos_rounding_mode: '5up' } },
  });
  const promo = { percent: 15, name: 'Неделя чая' };
  // A discount of 15% gives 1490 × 0.85 = 1266.5, shown as 1267. Goods sold by weight are rounded
  // up to a multiple of five: 452 becomes 455 for a kilogram, and 0.845 × 450 = 380.25 becomes
  // 385.
  const cases: [more: object, price: string, note: string][] = [
    [{ price: 1490 }, '1 490 ₸', ''],
    [{ price: 1490, promo }, '1 267 ₸', 'Акция −15%, без неё 1 490 ₸'],
    [{ price: 452, unit: 'кг.' }, '455 ₸ за кг', ''],
    [{ price: 450, unit: 'кг', weight_from_barcode: 0.845 }, '385 ₸', '0.845 кг по 450 ₸'],
  ];
  // A product without a price gets words instead of 0 ₸. The check is logged all the same, as the
  // first 0 in the list below.
  await till.run(`showPriceCheckResult(${JSON.stringify(product(1, { price: 0 }))})`);
  expect(await till.text('priceCheckPrice')).toBe('Нет цены');
  for (const [more, price, note] of cases) {
    const checked = product(1, more);
    await till.run(`showPriceCheckResult(${JSON.stringify(checked)})`);
    expect(replaceNbsp([await till.text('priceCheckPrice'), await till.text('priceCheckNote')])).toEqual([
      price,
      note,
    ]);
    // The receipt must show the same price.
    await till.run(`cart = []; addToCart(${JSON.stringify(checked)})`);
    // The total has no words about the unit, so it is compared as a part of the shown price: '455
    // ₸ за кг' has to contain it.
    expect(price).toContain(await till.text('totalAmount'));
  }
  // The log keeps the product's own price, not the one on the screen: 1490 for the discounted
  // 1267, and 450 for the bag of 385.
  expect(
    (await till.hostCalls('savePriceCheck')).map(([check]) => (check as { price: number }).price),
  ).toEqual([0, 1490, 1490, 452, 450]);
});
