/** A scan always reaches the right place, whatever window is open and whatever has the focus. */
import { describe, expect, test } from 'vitest';
import { product } from './goods.ts';
import type { Edition, Till } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * `MILK_BARCODE` further down differs from this code only in the last digit, 0 instead of 1, so
 * the two are easily mixed up when an expectation is changed.
 */
const code = '4870004110251';
/**
 * Several expectations rest on these numbers: an untouched line keeps the quantity 1, and the two
 * lines that `openTill` puts into the cart cost 200 together, from which the mixed payment test
 * gets its 170.
 */
const line = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };

const tills = useTills();

/** The product search of this till only notes its calls. */
async function openTill(edition: 'offline' | 'online' | 'browser' = 'offline'): Promise<Till> {
  const till = await tills.open(edition);
  // From here on a scan ends at the noted call, so it looks up no product and adds no line. Tests
  // that need the real search, with its host calls and cart lines, start from `tills.open`
  // instead.
  await till.spy('handleSearchKeydown', 'handleSearch', 'posScannerHwNote', 'renderCart');
  // Two lines are needed to see which one gets a quantity. They share product and price and differ
  // in the name alone.
  await till.run(`cart = [${JSON.stringify(line)}, ${JSON.stringify({ ...line, name: 'Сок' })}]`);
  return till;
}

/**
 * A noted call is a row with the function's name first and what it was given after it. Compared
 * with `toEqual` inside a list, one such row also proves that the search was called once and not
 * once for each part of a code.
 */
const searchCall = (text: string) => ['handleSearchKeydown', text];

test('without a focused field a scan reaches the search complete, and replaces the text there', async () => {
  const till = await openTill();
  // The focus is on an element that takes no text, and the search still holds an old word. If the
  // scan were added to that word, the expected row would begin with 'чай'.
  await till.run(`searchInput.value = 'чай'; selectAll.focus()`);
  await till.scan(code);
  expect(await till.spied('handleSearchKeydown')).toEqual([searchCall(code)]);
  expect(await till.spied('posScannerHwNote')).toEqual([['posScannerHwNote', code, 'keyboard+enter']]);
  expect(await till.run('document.activeElement.id')).toBe('searchInput');

  // Slow scanners make pauses. A code without Enter is searched like typed text.
  await till.run(`spied.length = 0; searchInput.blur()`);
  // The second argument is the pause between keys in milliseconds. `type` sends no Enter, unlike
  // `scan`, so these four digits arrive through `handleSearch` and not through
  // `handleSearchKeydown`.
  await till.type('4870', 250);
  await till.pass(50);
  expect(await till.spied('handleSearch')).toEqual([['handleSearch', '4870']]);
});

test('a code is read correctly in the Kazakh layout, where the digit keys type letters', async () => {
  // The search must really run here, because the codes are checked where the host receives them,
  // after the letters were turned back into digits.
  const till = await tills.open('offline');
  const codes = [code, '4839765432108', '1600000000007'];
  await till.run('searchInput.focus()');
  await till.scanInKazakh(codes[0]!);
  await till.run('searchInput.blur()');
  await till.scanInKazakh(codes[1]!);
  await till.run(`cart = [${JSON.stringify(line)}]; openQtyModalForItem(null, 0)`);
  await till.scanInKazakh(codes[2]!);
  // The three codes cover three situations: the cursor in the search, no focused field, and an
  // open quantity window. The host must be asked once for each, in this order, so neither a lost
  // nor a doubled code passes.
  expect(await till.hostCalls('getProductByBarcodeOffline')).toEqual(codes.map((own) => [own]));
  // With 200 ms between the keys the same layout counts as typing by hand, so 25 goes into the
  // quantity window that is still open, and Enter confirms it.
  await till.scanInKazakh('25', 200);
  expect(await till.run('cart[0].quantity')).toBe(25);
});

test('a scan is not cut in two if the main window gets the focus back in the middle of it', async () => {
  const till = await openTill();
  await till.run('searchInput.blur()');
  await till.type('48700', 20);
  // The parts '48700' and '04110251' make up `code`. The focus event and the 100 ms after it fall
  // between them; if either ended the scan, the list of calls would hold a fragment.
  await till.run(`dispatchEvent(new Event('focus'))`);
  await till.pass(100);
  await till.scan('04110251');
  expect(await till.spied('handleSearchKeydown')).toEqual([searchCall(code)]);
});

test('a browser also catches a scan without a focused field, but leaves the focus where it was', async () => {
  const till = await openTill('browser');
  await till.run('searchInput.blur()');
  await till.scan(code);
  expect(await till.spied('handleSearchKeydown')).toEqual([searchCall(code)]);
  // This is the difference from the offline till of the first test, where the same scan leaves the
  // cursor in `searchInput`.
  expect(await till.run('document.activeElement.tagName')).toBe('BODY');
});

test('a single sign is ignored, but a single digit is searched', async () => {
  const till = await openTill();
  await till.run('searchInput.blur(); selectedIndex = -1');
  await till.type('*', 300);
  // Without a name, `spied` returns the calls of all spied functions, so this also rules out a
  // scanner note and a redrawn cart, not just a search.
  expect(await till.spied()).toEqual([]);
  await till.type('7', 300);
  expect(await till.spied('handleSearch')).toEqual([['handleSearch', '7']]);
});

test('codes from a serial scanner reach the same search', async () => {
  const till = await openTill();
  await till.run(
    `posDeliverScannedCode('  ${code} ', 'serial'); posDeliverScannedCode('  '); posDeliverScannedCode()`,
  );
  // Three deliveries leave the trace of one: the blanks around the code are cut off, and a blank
  // or absent code is dropped. The full list also fixes the order, with the note before the
  // search.
  expect(await till.spied()).toEqual([['posScannerHwNote', code, 'serial'], searchCall(code)]);
});

test('with an open quantity window a scan still reaches the search, and the quantity stays with its line', async () => {
  const till = await openTill();
  await till.run('openQtyModalForItem(null, 0)');
  await till.scan(code);
  // The fast digits must pass by the window that has the keyboard, while the window itself stays
  // open for the cashier.
  expect(await till.spied('handleSearchKeydown')).toEqual([searchCall(code)]);
  expect(await till.openWindows()).toEqual(['qtyModal']);

  // Typed digits stay, even if they and the scanned digits together would form another barcode.
  await till.type('1007', 120);
  await till.pass(400);
  // Put together, 1007 and 96385074 give 100796385074. Its digits before the last, weighted 3 and
  // 1 in turn, add up to 96, so the final 4 is a correct check digit of a 12-digit code. Only the
  // pause tells the typed part from the scanned one.
  await till.scan('96385074');
  expect(await till.value('qtyInput')).toBe('1007');
  // The field must be emptied first, or the next digits would follow the 1007 that is still in it.
  await till.run(`setQtyValue('')`);

  // The scan has added a line and selected it. The quantity still belongs to the first line.
  await till.run('selectedIndex = 1');
  await till.scan('25', 200);
  expect(await till.run('cart.map((own) => own.quantity)')).toEqual([25, 1]);
});

test.each([
  ['a marking code', '010487000411025121kkk93xQ2m'],
  ['a short code', '00123457'],
])(
  '%s that begins with a zero reaches the search complete while the quantity window is open',
  async (_, zeros) => {
    // A leading zero must neither be dropped as in a number nor be left behind in the quantity
    // field, so the text is compared whole and the quantity is checked as well.
    const till = await openTill();
    await till.run('openQtyModalForItem(null, 0)');
    await till.scan(zeros);
    expect(await till.spied('handleSearchKeydown')).toEqual([searchCall(zeros)]);
    expect(await till.run('cart[0].quantity')).toBe(1);
  },
);

test('if the till asks for a weight in the middle of a scan, its digits are not taken for the weight', async () => {
  const till = await tills.open('offline', { host: { getStoreSettings: { pos_ask_weight_on_add: true } } });
  // The host's answer is held back: `answer` keeps the resolver of the first request alone,
  // because `??=` does not replace it. The second request is noted in `asked` but never answered,
  // so nothing it might bring can disturb the last checks.
  await till.run(`window.asked = []; _shiftLockActive = false; searchInput.focus();
    DesktopBridge.getProductByBarcodeOffline = (code) => {
      asked.push(code);
      return new Promise((answer) => { window.answer ??= answer });
    }`);
  await till.scan('2710125');
  await till.type(code.slice(0, 9), 5);
  // The answer arrives after '487000411' and opens the weight window in front of the remaining
  // '0251'. Those four digits and their Enter would look like a confirmed weight if the till
  // judged them on their own.
  await till.run(
    `answer({ success: true, product: { id: 1, name: 'Сыр', barcode: '2710125', price: 4900, unit: 'кг' } })`,
  );
  expect(await till.openWindows()).toEqual(['qtyModal']);
  await till.scan(code.slice(9));
  // The second request proves that both parts were joined again. The unchanged quantity and the
  // window that is still open prove that the scanner's Enter confirmed nothing.
  await expect.poll(() => till.run('asked')).toEqual(['2710125', code]);
  expect(await till.run('cart[0].quantity')).toBe(1);
  expect(await till.openWindows()).toEqual(['qtyModal']);
});

const MILK_BARCODE = '4870004110250';
const BAG_BARCODE = '96385074';

/** What can happen in the middle of a scan. None of it may change the scanned code. */
const interruptions: [string, (till: Till) => Promise<unknown>][] = [
  ['the computer stops for a moment', (till) => till.pass(1000)],
  ['a line is touched', (till) => till.page.click('.cart-name')],
  ['a quantity is touched', (till) => till.page.click('.cart-quantity')],
  ['goods are added by touch', (till) => till.run(`addToCart({ id: 7, name: 'Сок', price: 10 })`)],
  [
    'a slow answer opens the window of a bundle',
    (till) => till.run(`openBundleChoiceModal({ bundle_choices: [{}] }, () => {})`),
  ],
  ['a PIN is asked', (till) => till.run(`requireAdminAuth('delete_item')`)],
  ['the history opens', (till) => till.run('void showHistoryModal()')],
  ['the page loses the focus', (till) => till.run('void (document.hasFocus = () => false)')],
  ['a serial scanner sends another code', (till) => till.push('scanner:code', { code: BAG_BARCODE })],
  ['F12 is pressed', (till) => till.press('F12')],
  ['F4 is pressed', (till) => till.press('F4')],
  ['Escape is pressed', (till) => till.press('Escape')],
];

/** This till finds a product for every code. */
async function openTillWithGoods(): Promise<Till> {
  const till = await tills.open('offline');
  // Each product is named after its code, so the names in the cart show exactly which codes the
  // till has read, including a fragment if a scan was cut in two.
  await till.run(`_shiftLockActive = false;
    DesktopBridge.getProductByBarcodeOffline = async (code) =>
      ({ success: true, product: { id: Number(code), name: code, barcode: code, price: 5, unit: 'шт.' } })`);
  return till;
}

/**
 * One till serves all rounds of a loop, so whatever the last round left must go. Deleting
 * `document.hasFocus` removes the replacement that one interruption sets on the object, and the
 * browser's own method shows through again.
 */
const nextCustomerScript = `void delete document.hasFocus;
  for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
  clearProductSearch(); cart = [${JSON.stringify(line)}]; renderCart()`;

test.each(interruptions)('a scanned code stays complete if in the middle of it %s', async (_, interrupt) => {
  const till = await openTillWithGoods();
  // The interruption comes after each of the digits, with a fast and a slow scanner, with and without the
  // cursor in the search.
  for (let at = 1; at <= MILK_BARCODE.length; at += 1) {
    // The cursor leaves the search in rounds 2, 3, 6, 7, 10 and 11, while the pace changes with
    // every round. Four rounds in a row therefore cover each pairing of pace and cursor.
    await till.run(`${nextCustomerScript}; ${at % 4 > 1 ? 'searchInput.blur()' : ''}`);
    const pace = at % 2 ? 60 : 4;
    await till.type(MILK_BARCODE.slice(0, at), pace);
    await interrupt(till);
    // Some scanners make a pause in the middle of a code.
    if (at % 3 === 0) await till.pass(200);
    // After the last digit `slice(13)` is empty, so that round sends just the Enter after the
    // interruption.
    await till.scan(MILK_BARCODE.slice(at), pace);
    await till.pass(1000);
    // The filter drops the goods with ordinary names and the bag, which the serial interruption
    // may rightly add. What remains must be the milk once; a fragment of its code also consists of
    // digits and would show up here.
    const codes = await till.run(
      `cart.map(({ name }) => name).filter((name) => /^\\d+$/.test(name) && name !== '${BAG_BARCODE}')`,
    );
    expect([codes, await till.value('searchInput')], `after ${at} digits`).toEqual([[MILK_BARCODE], '']);
  }
});

test('F4 in the middle of a scan asks for the quantity of the scanned product, and of none if it is unknown', async () => {
  const till = await openTillWithGoods();
  // The known product comes first, because the changed host answer stays in place for the rest of
  // this till's life.
  for (const isKnown of [true, false]) {
    if (!isKnown)
      await till.run(
        'DesktopBridge.getProductByBarcodeOffline = async () => ({ success: true, product: null })',
      );
    for (let at = 1; at < MILK_BARCODE.length; at += 1) {
      await till.run(`${nextCustomerScript}; selectItem(0)`);
      const pace = at % 2 ? 60 : 4;
      await till.type(MILK_BARCODE.slice(0, at), pace);
      await till.press('F4');
      await till.scan(MILK_BARCODE.slice(at), pace);
      await till.pass(150);
      // The 150 ms between the keys mark them as typed by hand. With a known product they turn [1,
      // 1] into [1, 15]; with an unknown one no window may be open to take them, and the first
      // line keeps its 1.
      for (const key of ['1', '5', 'Enter']) {
        await till.press(key);
        await till.pass(150);
      }
      const quantities = await till.run('cart.map((line) => line.quantity)');
      expect([quantities, await till.openWindows()], `after ${at} digits`).toEqual([
        isKnown ? [1, 15] : [1],
        [],
      ]);
    }
  }
});

const askQuantityScript = 'openQtyModalForItem(null, 0)';

// The columns are the rest of the test's name, the script before the first digit, the script
// between the two parts of the code, and the pause in milliseconds that follows it.
test.each([
  ['pauses while the quantity window is open', askQuantityScript, '', 500],
  ['pauses when the quantity window opens', '', askQuantityScript, 200],
  ['ends after the quantity window was closed', askQuantityScript, 'closeQtyModal()', 200],
  ['ends after the payment window was closed', 'openPaymentModal()', 'closePaymentModal()', 200],
])(
  'a scanned code that %s stays complete, and none of its digits is taken for a quantity or sum',
  async (_, first, then, pause) => {
    const till = await openTillWithGoods();
    for (let at = 1; at < MILK_BARCODE.length; at += 1) {
      await till.run(`${nextCustomerScript}; ${first}`);
      const pace = at % 2 ? 60 : 4;
      await till.type(MILK_BARCODE.slice(0, at), pace);
      await till.run(then);
      await till.pass(pause);
      await till.scan(MILK_BARCODE.slice(at), pace);
      await till.pass(1000);
      const lines = await till.run('cart.map(({ name, quantity }) => [name, quantity])');
      // This is `false` while the window is closed and otherwise the text of its field. An open
      // but empty window therefore passes, whereas a single leftover digit, even '0', is a
      // non-empty string and fails.
      const number = await till.run(`qtyModal.matches('.show') && qtyInput.value`);
      expect([lines, Boolean(number)], `after ${at} digits`).toEqual([
        [
          ['Чай', 1],
          [MILK_BARCODE, 1],
        ],
        false,
      ]);
    }
  },
);

test('a scan into the payment window changes no amount and pays nothing', async () => {
  const till = await openTill();
  // Payments are noted as well, and the notes are not cleared within this test. Later counts are
  // totals: the single payment comes from the typed 5000, and each scan after it must leave the
  // count at 1.
  await till.spy('completeSale');
  await till.run(`paymentModal.classList.add('show'); currentPaymentInput = 'received'; receivedInput.value = '0';
    resetPaymentScanGuard(); document.activeElement.blur()`);

  await till.scan(code);
  expect(await till.value('receivedInput')).toBe('0');
  expect(await till.toasts()).toHaveLength(1);
  expect(await till.spied('completeSale')).toEqual([]);
  // A serial scan shows the same notice, but not a second time while the first one is still there.
  const told = await till.toasts();
  // The list of notices is compared whole, so a second copy of the same text would fail. Once 3000
  // ms have taken the notice away, the next serial scan has to show it again.
  await till.push('scanner:code', { code });
  expect(await till.toasts()).toEqual(told);
  await till.pass(3000);
  expect(await till.toasts()).toEqual([]);
  await till.push('scanner:code', { code });
  expect(await till.toasts()).toEqual(told);

  // Some time after the scan the cashier types a sum.
  await till.pass(800);
  // At 150 ms a key, four digits and Enter count as a person's input. This is the counterpart to
  // the scans around it: the protection must not swallow a real sum.
  await till.scan('5000', 150);
  expect(await till.value('receivedInput')).toBe('5000');
  expect(await till.spied('completeSale')).toHaveLength(1);

  // If the scanner pauses in the middle of a code, none of its digits stays in the field.
  await till.pass(400);
  await till.type(MILK_BARCODE.slice(0, 2), 60);
  await till.pass(500);
  // The first two digits, '48', come 500 ms before the rest. They must neither replace the 5000
  // nor stay behind it when the remaining eleven digits reveal the scan.
  await till.scan(MILK_BARCODE.slice(2), 60);
  expect(await till.value('receivedInput')).toBe('5000');
  await till.pass(800);

  // A slow scanner types as slowly as a person, so only the length shows that it is a scan. A letter is
  // ignored.
  await till.pass(400);
  await till.type('46002233', 100);
  expect(await till.value('receivedInput')).toBe('5000');
  // The letter must not slip into the search behind the payment window either, where it would wait
  // for the next customer.
  await till.type('q');
  expect(await till.value('searchInput')).toBe('');

  // A short code without Enter can be recognised only by its speed.
  await till.pass(800);
  await till.run(`receivedInput.value = '0'`);
  await till.type('123456', 10);
  expect(await till.value('receivedInput')).toBe('0');

  // After a short code the scanner's Enter comes faster than any person could press it, so it does not pay.
  await till.pass(800);
  await till.scan('12', 60);
  expect(await till.value('receivedInput')).toBe('0');
  expect(await till.spied('completeSale')).toHaveLength(1);
});

// The columns are the name, the scanned text, the pause between keys in milliseconds, and whether
// the field for cash is hidden.
test.each([
  ['a barcode while a card pays', code, 5, true],
  ['a slow scanner while a card pays', code, 120, true],
  ['a link', 'https://shop.example/tea', 5, false],
  ['a barcode typed in the Kazakh layout', 'ңү.қққң""қәғ"', 15, false],
  ['a marking code of a slow scanner', 'x12abcdefgh', 120, false],
])('%s, scanned into the payment window, pays nothing', async (_, scanned, pause, byCard) => {
  const till = await openTill();
  await till.spy('completeSale');
  await till.run(`paymentModal.classList.add('show'); currentPaymentInput = 'received'; receivedInput.value = '500';
    cashInputGroup.hidden = ${byCard}; resetPaymentScanGuard(); document.activeElement.blur()`);
  await till.scan(scanned, pause);
  expect(await till.spied('completeSale')).toEqual([]);
  expect(await till.value('receivedInput')).toBe('500');
  expect(await till.toasts()).toHaveLength(1);

  await till.pass(800);
  // An Enter pressed alone 800 ms later must pay. Without this check a till that ignored Enter for
  // good after a scan would pass too.
  await till.press('Enter');
  expect(await till.spied('completeSale')).toHaveLength(1);
});

test('after a scan in a mixed payment both sums are as before, and the till still knows which one was typed', async () => {
  const till = await openTill();
  await till.run(`_shiftLockActive = false; openPaymentModal(); selectPaymentMethod('mixed')`);
  await till.type('30');
  await till.run(`selectPaymentInput('mixedCard')`);
  await till.pass(400);
  await till.scan(code);
  // Both cart lines cost 200, so 30 in cash leaves 170 for the card. That sum was calculated and
  // not typed, so its flag must stay false even though the scan went into the card field.
  expect(
    await till.run('[mixedCashInput.value, mixedCardInput.value, _mixedCashManual, _mixedCardManual]'),
  ).toEqual(['30', '170', true, false]);
});

test('if the main window gets keys but has no focus, scans still work, and the host repairs the focus', async () => {
  const till = await openTill();
  await till.run(`searchInput.focus(); searchInput.value = 'stale'; document.hasFocus = () => false`);
  await till.scan(code);
  expect(await till.spied('posScannerHwNote')).toEqual([['posScannerHwNote', code, 'keyboard+nofocus']]);
  expect(await till.spied('handleSearchKeydown')).toEqual([searchCall(code)]);
  await till.scan(code);
  // Two scans came in without the focus, but the host is asked for the repair once.
  expect(await till.hostCalls('healWindowFocus')).toEqual([[{ trigger: 'keys' }]]);

  // Letters typed by a person are added at the end of the text, and can be corrected.
  await till.run(`spied.length = 0; searchInput.value = 'ча'`);
  await till.type('sc', 100);
  await till.press('Backspace');
  await till.type('d', 300);
  // Of 'sc' Backspace removes the 'c', then 'd' follows, which gives 'чаsd'. The window still
  // reports no focus here, so the till itself has to edit the text, and at this pace none of it
  // may be noted as a scan.
  expect(await till.value('searchInput')).toBe('чаsd');
  expect(await till.spied('posScannerHwNote')).toEqual([]);
});

test('quickly typed text stays in the text field that has the focus', async () => {
  const till = await openTill();
  await till.run(`cashOpsModal.classList.add('show'); cashOpsComment.focus()`);
  // This text comes at a scanner's speed and ends with Enter, so speed alone must not be enough to
  // take it out of a field meant for text.
  await till.scan('Такси 12');
  expect(await till.value('cashOpsComment')).toBe('Такси 12');
  expect(await till.spied()).toEqual([]);
});

describe('while the page loads', () => {
  const milk = product(1, { name: 'Молоко', barcode: MILK_BARCODE });
  const bag = product(2, { name: 'Пакет', barcode: BAG_BARCODE });
  const goods = (till: Till) => till.run(`cart.map((own) => own.name + ' ' + own.quantity).join()`);

  /** Reloads the page, and uses the keyboard while this script is still on its way. */
  async function loadSlowly(
    edition: Edition,
    script: string,
    useKeyboard: (till: Till) => Promise<void>,
  ): Promise<Till> {
    // The milk and the bag are offered both by the server and by the host, so one helper serves
    // every edition. The `if` is for a page without `DesktopBridge`.
    const till = await tills.open(edition, {
      server: {
        [`/api/pos/product/${MILK_BARCODE}`]: { body: milk },
        [`/api/pos/product/${BAG_BARCODE}`]: { body: bag },
      },
      before: `if (window.DesktopBridge) DesktopBridge.getProductByBarcodeOffline = async (code) =>
        ({ success: true, product: ${JSON.stringify([milk, bag])}.find(({ barcode }) => barcode === code) })`,
    });
    // The route is set after the first opening, so it holds back the script of the reload alone.
    // The page stays half loaded until `fallback` lets the request go on, which must come after
    // the keyboard was used.
    await till.page.route(`**/${script}.js`, async (route) => {
      // The offline page hides the field until its last script has loaded.
      const firstSign = script === 'pos-keys' ? 'earlyKeys' : 'keyRun';
      const isReady =
        edition === 'offline' ? `Boolean(window.${firstSign})` : 'document.activeElement === searchInput';
      await expect.poll(() => till.run(isReady)).toBe(true);
      await useKeyboard(till);
      await route.fallback();
    });
    // Playwright's `reload` returns at the load event by default, so callers get a till whose
    // delayed script has arrived.
    await till.page.reload();
    return till;
  }

  test.each([
    ['online', 'pos-keys'],
    ['online', 'pos-search'],
    ['online', 'pos-online'],
    ['browser', 'pos-search'],
    ['offline', 'pos-keys'],
    ['offline', 'pos-search'],
  ] as const)(
    'no scan gets onto a receipt, but a notice asks to check it: %s, %s',
    async (edition, script) => {
      const till = await loadSlowly(edition, script, async (loading) => {
        for (const scanned of [MILK_BARCODE, BAG_BARCODE]) {
          await loading.scan(scanned);
          await loading.pass(500);
        }
      });
      expect(await till.toasts()).toContainEqual(expect.stringContaining('может быть неполным'));
      expect(await goods(till)).toBe('');
      // The early scans must be dropped and not merely postponed: the receipt is empty before this
      // scan, and afterwards it holds one bag and no milk.
      await till.scan(BAG_BARCODE);
      await expect.poll(() => goods(till)).toBe('Пакет 1');
      expect(await till.value('searchInput')).toBe('');
    },
  );

  test.each([
    ['online', 'in the Kazakh layout', (loading: Till) => loading.scanInKazakh(MILK_BARCODE)],
    [
      'online',
      'no Enter follows',
      (loading: Till) => loading.type(MILK_BARCODE, 5).then(() => loading.pass(500)),
    ],
    [
      'online',
      'the page gets only the last digits, and no Enter',
      (loading: Till) => loading.type(MILK_BARCODE.slice(-6), 5).then(() => loading.pass(500)),
    ],
    [
      'offline',
      'F12 comes after it',
      (loading: Till) => loading.scan(MILK_BARCODE).then(() => loading.press('F12')),
    ],
  ] as const)('a single scan brings the same notice: %s, %s', async (edition, _, useKeyboard) => {
    const till = await loadSlowly(edition, 'pos-search', useKeyboard);
    expect(await till.toasts()).toContainEqual(expect.stringContaining('может быть неполным'));
  });

  test.each(['online', 'offline'] as const)('a serial scan brings the same notice: %s', async (edition) => {
    const till = await loadSlowly(edition, 'pos-search', async (loading) => {
      // The code is pushed only when the page has a listener for it; sent earlier, it would reach
      // nobody and the test would prove nothing.
      await expect.poll(() => loading.run(`heard['scanner:code'].length`)).toBeGreaterThan(0);
      await loading.push('scanner:code', { code: MILK_BARCODE });
    });
    expect(await till.toasts()).toEqual([expect.stringContaining('может быть неполным')]);
    expect(await goods(till)).toBe('');
  });

  test.each([
    ['online', 1],
    ['online', 6],
    ['online', 12],
    ['online', 13],
    ['offline', 13],
  ] as const)(
    'a scan can begin, and gets onto the receipt when it ends: %s, %i digits',
    async (edition, begun) => {
      const till = await loadSlowly(edition, 'pos-search', (loading) =>
        loading.type(MILK_BARCODE.slice(0, begun), 5),
      );
      // With 13 digits begun, only the Enter is left for the loaded page. The keys from before and
      // after loading must then form one code, without the notice about an incomplete receipt.
      await till.scan(MILK_BARCODE.slice(begun));
      await expect.poll(() => goods(till)).toBe('Молоко 1');
      expect(await till.toasts()).toEqual([]);
    },
  );

  test('typed text is searched, and the next scan replaces it', async () => {
    const till = await loadSlowly('online', 'pos-search', async (loading) => {
      await loading.type('250');
      await loading.pass(500);
    });
    expect(await till.toasts()).toEqual([]);
    // If the scan were added to the typed text, the till would look for '2504870004110250' and
    // find no milk.
    await till.scan(MILK_BARCODE);
    await expect.poll(() => goods(till)).toBe('Молоко 1');
    expect(await till.value('searchInput')).toBe('');
  });
});
