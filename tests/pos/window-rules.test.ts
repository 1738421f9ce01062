/**
 * What the rules of a window do with keys and scans, tested on windows that exist only here. Also touches
 * beside windows.
 */
import { expect, test } from 'vitest';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

const code = '4870004110251';
/**
 * The quantity of 1 and the single line are the starting point for later checks, such as a
 * quantity of 2 or a cart with two lines.
 */
const line = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };

const tills = useTills();

async function openTill(): Promise<Till> {
  const till = await tills.open('offline');
  await till.spy('handleSearchKeydown');
  // `note(what)` makes a function that adds its name and arguments to the list that `till.spy`
  // also fills. It returns nothing, and one of the rules below relies on that.
  await till.run(
    `cart = [${JSON.stringify(line)}]; selectItem(0); window.note = (what) => (...args) => { spied.push([what, ...args]) }`,
  );
  return till;
}

/**
 * Opens the windows `w0`, `w1` … above each other, one for each of these rules. Each window notes when it is
 * closed.
 */
function openMadeUpWindows(till: Till, ...rules: string[]): Promise<unknown> {
  // The rules are source text, because functions among them have to be created in the page. Joined
  // by commas they form an array literal. `close` only notes the id and hides nothing itself, and
  // `...own` comes last so that a rule can replace it.
  return till.run(`spied.length = 0;
    for (const old of document.querySelectorAll('.made-up')) old.remove();
    [${rules}].forEach((own, at) => {
      document.body.insertAdjacentHTML('beforeend', '<div class="modal-overlay made-up show" id="w' + at + '"><input id="f' + at + '"></div>');
      defineWindow('w' + at, { close: note('w' + at), ...own });
    })`);
}

// Rules are listed from the lowest window to the highest, followed by the windows that must close,
// in that order. With `never` in the middle, w0 and w2 close and w1 stays. With `blocks` there, w0
// below it stays too. With `alone` on top, only that window closes.
test('Escape closes all open windows, as far as their rules allow it', async () => {
  const till = await openTill();
  for (const [rules, closed] of [
    [
      ['{}', '{}'],
      ['w0', 'w1'],
    ],
    [
      ['{}', `{ escape: 'never' }`, '{}'],
      ['w0', 'w2'],
    ],
    [['{}', `{ escape: 'blocks' }`, '{}'], ['w2']],
    [['{}', `{ escape: 'alone' }`], ['w1']],
    [['{ stays: () => true }', '{ stays: () => false }'], ['w1']],
    [[`{ keys: 'own' }`, '{}'], []],
  ] as [string[], string[]][]) {
    await openMadeUpWindows(till, ...rules);
    await till.press('Escape');
    expect((await till.spied()).flat(), String(rules)).toEqual(closed);
    expect(await till.openWindows()).toEqual(
      rules.map((_, at) => `w${at}`).filter((id) => !closed.includes(id)),
    );
  }
});

// The columns are the rules, the calls after typing the code and the calls after the serial port
// delivers it. In the third row the upper window sends typed scans to the search again, but the
// `serial` rule of the lower one still holds.
test('a window has one rule for typed scans and one for the serial port, and both also hold for windows above it', async () => {
  const till = await openTill();
  const searchCall = ['handleSearchKeydown', code];
  const kept = ['kept', code, true];
  for (const [rules, byKeys, byPort] of [
    [[`{ scan: note('kept'), serial: note('kept') }`, '{}'], [kept], [kept]],
    [[`{ scan: 'ignored' }`, '{}'], [], [searchCall]],
    [[`{ scan: 'ignored', serial: 'ignored' }`, `{ scan: 'goods' }`], [searchCall], []],
    [[`{ keys: 'own' }`], [], [searchCall]],
    [[`{ keys: ({ key }) => key === 'Enter' ? !note('Enter')() : true }`], [['Enter']], [searchCall]],
  ] as [string[], unknown[], unknown[]][]) {
    await openMadeUpWindows(till, ...rules);
    // The cursor is still in the product search behind the window.
    await till.run(`searchInput.value = ''; searchInput.focus()`);
    await till.scan(code, 0);
    expect(await till.spied(), String(rules)).toEqual(byKeys);
    // The list is emptied first, so that calls from the typed scan don't count for the port.
    await till.run(`spied.length = 0; posDeliverScannedCode('${code}', 'serial')`);
    expect(await till.spied(), String(rules)).toEqual(byPort);
  }

  await openMadeUpWindows(till, `{ scan: note('kept') }`);
  // The code must arrive with the same digits as from a plain scan.
  await till.scanInKazakh(code, 0);
  expect(await till.spied()).toEqual([kept]);

  // A text field of the window keeps the typed text and its Enter.
  for (const rules of [`{ keys: 'own' }`, `{ scan: 'ignored', enter: note('Enter') }`]) {
    await openMadeUpWindows(till, rules);
    await till.run('f0.focus()');
    await till.scan('a12');
    expect([await till.value('f0'), await till.spied()]).toEqual(['a12', []]);
  }
});

test('"2" and Enter, typed quickly, set the quantity: they are not taken for a scan', async () => {
  // F4 opens the quantity window, so the typed 2 has to end up in the cart line, which starts at
  // 1.
  const till = await openTill();
  await till.press('F4');
  await till.scan('2', 40);
  expect(await till.run('cart[0].quantity')).toBe(2);
});

test('opening a window closes the on-screen keyboard of the product search', async () => {
  const till = await openTill();
  await till.run(`cart[0].unit = 'кг'; openVirtualKeyboard()`);
  await till.press('F4');
  expect(await till.isShown('virtualKeyboard')).toBe(false);
  // The digits and the point must reach the quantity field, and nothing may reach the search field
  // behind it.
  for (const key of '2.5') await till.page.click(`#qtyModal [data-key="${key}"]`);
  expect([await till.value('qtyInput'), await till.value('searchInput')]).toEqual(['2.5', '']);
});

test('the second click of a double click does nothing behind a window or list that the first click closed', async () => {
  const till = await openTill();
  const { mouse } = till.page;
  await till.run(`document.addEventListener('click', note('click'))`);
  // Counts the clicks that reached the document since the last call, as `splice(0)` also empties
  // the list. The filter leaves out the spied key calls.
  const takeClickCount = () => till.run(`spied.splice(0).filter(([what]) => what === 'click').length`);

  await till.run('openHotkeysHelp()');
  await till.page.locator('#hotkeysHelpModal').getByText('Понятно').dblclick();
  expect([await till.openWindows(), await takeClickCount()]).toEqual([[], 1]);

  // Two quick touches on a list, a few pixels apart, count as one. A later touch counts again.
  await till.pass(1000);
  await till.run(`DesktopBridge.searchProductsOffline = async () => ({ success: true, products: [{ id: 2, name: 'Сок', price: 5 }] });
    handleSearch('сок')`);
  await till.pass(200);
  // The position is kept because the list is gone after the first click, and the next clicks must
  // hit the same place.
  const { x, y } = (await till.page.locator('.search-result').boundingBox())!;
  await mouse.click(x + 30, y + 20);
  await mouse.click(x + 38, y + 25);
  // The first click adds product 2 to the one line, which makes two. The second is swallowed, so
  // one click is counted.
  expect([await till.run('cart.length'), await takeClickCount()]).toEqual([2, 1]);
  await till.pass(400);
  await mouse.click(x + 38, y + 25);
  expect(await takeClickCount()).toBe(1);

  // A window that the first click has opened stays open until a touch beside it. Its own buttons can be
  // pressed twice quickly.
  await till.page.getByText('ДОП. ФУНКЦИИ').dblclick();
  expect(await till.openWindows()).toEqual(['extraFunctionsModal']);
  await mouse.click(3, 3);
  await till.press('F4');
  await mouse.click(3, 3);
  await till.page.dblclick('#qtyModal [data-key="1"]');
  expect([await till.openWindows(), await till.value('qtyInput')]).toEqual([['qtyModal'], '11']);
});

test('holding down Delete deletes only one line', async () => {
  const till = await openTill();
  await till.spy('deleteSelected');
  await till.run('selectedIndex = 0');
  // Playwright marks a second `down` without an `up` as a repeat, so this is one press with two
  // repeats. The shortcut with Control and Shift must not delete a line either, so the total stays
  // at one.
  for (let repeats = 0; repeats < 3; repeats++) await till.page.keyboard.down('Delete');
  await till.page.keyboard.up('Delete');
  await till.press('Control+Shift+Delete');
  expect(await till.spied('deleteSelected')).toHaveLength(1);
});
