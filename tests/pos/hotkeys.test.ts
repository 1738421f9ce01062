/** Hotkeys, Escape and the quantity window. */
import { expect, test } from 'vitest';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * The units matter to the quantity checks: a line in "шт." drops decimals and a line in "кг" keeps
 * them, so a typed 1.5 becomes 1 for the tea and stays 1.5 for the apples.
 */
const tea = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };
const apples = { product_id: 2, name: 'Яблоки', barcode: '2', price: 890, quantity: 1, unit: 'кг' };
/**
 * Has the same mark_code as the marked tea in the quantity test. There the litre line opens the
 * window and the piece line is refused, so a mark code alone must not block the window.
 */
const kvass = {
  product_id: 3,
  name: 'Квас',
  barcode: '3',
  price: 700,
  quantity: 1,
  unit: 'л',
  mark_code: '0104',
};

const tills = useTills();

/**
 * Puts the cart into the page as a JSON literal, so the page holds its own copies and a test can
 * reuse the constants above. No line is selected afterwards; tests that need a selection set
 * selectedIndex themselves.
 */
async function openTill(
  edition: 'offline' | 'online' = 'offline',
  cart: object[] = [tea, apples],
): Promise<Till> {
  const till = await tills.open(edition);
  await till.spy('handleSearch', 'handleSearchKeydown', 'renderCart', 'increaseQuantity', 'decreaseQuantity');
  await till.spy('deleteSelected', 'openPaymentModal', 'completeSale', 'reloadPosInterface');
  // The list of recorded calls is emptied last, so calls made while the page opened do not count.
  // The focus goes to the search field because the first hotkeys have to work from there.
  await till.run(`cart = ${JSON.stringify(cart)}; searchInput.focus(); spied.length = 0`);
  return till;
}

test('"+" and "-" change the selected line, but are ordinary characters while the search contains text', async () => {
  const till = await openTill();
  // Nothing is selected yet. The two keys together may leave one message, but no window and no "+"
  // in the search field.
  for (const key of ['+', 'F4']) await till.press(key);
  expect([await till.value('searchInput'), await till.openWindows()]).toEqual(['', []]);
  expect(await till.toasts()).toEqual(['Сначала выберите товар в чеке']);
  // Clears the recorded calls as well, so the counts below cover just the next two keys.
  await till.run(`selectedIndex = 1; spied.length = 0`);
  await till.press('+');
  await till.press('-');
  expect(await till.spied('increaseQuantity')).toHaveLength(1);
  expect(await till.spied('decreaseQuantity')).toHaveLength(1);
  await till.run(`searchInput.value = 'сок'`);
  await till.type('-');
  expect(await till.value('searchInput')).toBe('сок-');
  // Still the one call from before: the "-" typed after "сок" went into the text and not to the
  // receipt.
  expect(await till.spied('decreaseQuantity')).toHaveLength(1);
});

test('a typed weight goes to its own line, even if the line above is deleted meanwhile', async () => {
  // The second tea makes a wrong index visible. Once the first line is gone, index 1 is a real
  // line that could take the weight by mistake.
  const till = await openTill('offline', [tea, apples, tea]);
  // The window is opened for the apples at index 1, and then the slice moves them to index 0. The
  // window must therefore remember the line itself; a remembered index would give 0.3 to the tea.
  await till.run('openQtyModalForItem(null, 1); cart = cart.slice(1)');
  await till.type('0.3');
  await till.press('Enter');
  expect(await till.run('cart.map(({ quantity }) => quantity)')).toEqual([0.3, 1]);
});

test('Enter does not press the last touched button again', async () => {
  const till = await tills.open('browser');
  await till.run(`cart = ${JSON.stringify([tea])}; selectedIndex = 0; renderCart()`);
  // A clicked button normally keeps the focus, and a browser turns Enter on a focused button into
  // another click. That would make the quantity 3 instead of 2.
  await till.page.click('[onclick="increaseQuantity()"]');
  await till.press('Enter');
  expect(await till.run('cart[0].quantity')).toBe(2);
});

test('arrows, Delete, F2, F4 and F12 act on the receipt only while no window is open', async () => {
  const till = await openTill();
  // Three presses for two lines: the selection goes to 0, then 1, and stays at 1. If it wrapped
  // around, it would end at 0.
  await till.press('ArrowDown');
  await till.press('ArrowDown');
  await till.press('ArrowDown');
  expect(await till.run('selectedIndex')).toBe(1);
  await till.press('ArrowUp');
  await till.press('ArrowUp');
  expect(await till.run('selectedIndex')).toBe(0);
  // Without Num Lock the number block sends arrows. They work here as usual, but its point key must not
  // delete a line.
  await till.press('Numpad2');
  // Numpad2 has moved the selection down, and this key moves it back to index 0, which the last
  // check of selectedIndex relies on.
  await till.press('Numpad8');
  await till.press('NumpadDecimal');
  await till.press('Delete');
  // In a search with text, Delete deletes a letter and not a line.
  await till.type('чай');
  // Home puts the caret before the first letter, so Delete has a letter to remove: "чай" becomes
  // "ай".
  for (const key of ['Home', 'Delete']) await till.press(key);
  expect(await till.value('searchInput')).toBe('ай');
  await till.press('F12');
  // Without the blur the search field could still have the focus, and the check of F2 would prove
  // nothing.
  await till.run('searchInput.blur()');
  await till.press('F2');
  expect(await till.run('document.activeElement.id')).toBe('searchInput');
  // Opens the quantity window. The four keys after it are the ones that must not reach the receipt
  // now.
  await till.press('F4');
  for (const key of ['F12', 'F4', 'Delete', 'ArrowDown']) await till.press(key);
  // One call in total, from the Delete pressed with an empty search. The point key, the Delete
  // inside the text and the Delete under the open window add none.
  expect(await till.spied('deleteSelected')).toHaveLength(1);
  expect(await till.spied('openPaymentModal')).toHaveLength(1);
  expect(await till.run('selectedIndex')).toBe(0);

  // The help opens above any window.
  await till.press('F1');
  expect(await till.openWindows()).toContain('hotkeysHelpModal');
  // The second F1 closes the help again, and the quantity window below it must survive that.
  await till.press('F1');
  expect(await till.openWindows()).toEqual(['qtyModal']);
});

test('Escape closes all windows except those that wait for an answer', async () => {
  const till = await openTill();
  // The windows get their "show" class directly, so none of them needs the conditions under which
  // the till would open it. The added window is registered with the rule that Escape must not
  // close it.
  await till.run(`document.body.insertAdjacentHTML('beforeend', '<div class="modal-overlay" id="terminalWaitModal">');
    defineWindow('terminalWaitModal', { escape: 'never' });
    for (const id of ['cashOpsModal', 'shiftReceiptModal', 'reopenShiftModal', 'terminalWaitModal', 'qtyModal', 'xReportModal'])
      document.getElementById(id).classList.add('show')`);
  await till.press('Escape');
  // Sorted, because the test is about which windows stay and not about their order.
  expect((await till.openWindows()).sort()).toEqual([
    'reopenShiftModal',
    'shiftReceiptModal',
    'terminalWaitModal',
  ]);
});

test('Enter pays only if no other window is open and no card terminal is busy', async () => {
  const till = await openTill();
  // The two obstacles are tested one after the other: first the busy terminal alone, then the help
  // window alone. If both were set together, one working check would hide a broken one.
  await till.run(`paymentModal.classList.add('show'); _posTerminalBusy = true`);
  await till.press('Enter');
  await till.run(`_posTerminalBusy = false; hotkeysHelpModal.classList.add('show')`);
  await till.press('Enter');
  expect(await till.spied('completeSale')).toEqual([]);
  await till.run(`hotkeysHelpModal.classList.remove('show')`);
  await till.press('Enter');
  expect(await till.spied('completeSale')).toHaveLength(1);
});

test('F5 never reloads the page directly, and not at all offline or during a terminal operation', async () => {
  const offline = await openTill('offline');
  await offline.press('F5');
  expect(await offline.toasts()).toEqual(['Обновление недоступно — перезапустите приложение кассы']);

  // The online edition passes F5 on to reloadPosInterface, but first asks terminalOperationAlive,
  // which the test replaces to give both answers.
  const online = await openTill('online');
  await online.run('terminalOperationAlive = () => true');
  await online.press('F5');
  expect(await online.toasts()).toEqual(['Идёт операция на терминале — дождитесь её завершения']);
  await online.run('terminalOperationAlive = () => false');
  await online.press('F5');
  // One call for two presses: the press during the terminal operation must not be made up for
  // later.
  expect(await online.spied('reloadPosInterface')).toHaveLength(1);
});

test('Escape, F1 and F5 do nothing while a supply request is open', async () => {
  const till = await openTill('online');
  // An existing window with this id is removed first, because getElementById would find the old
  // element instead of the new one.
  await till.run(`document.getElementById('supplyRequestModal')?.remove();
    document.body.insertAdjacentHTML('beforeend', '<div class="modal-overlay show" id="supplyRequestModal">');
    defineWindow('supplyRequestModal', { keys: 'own' })`);
  for (const key of ['Escape', 'F1', 'F5']) await till.press(key);
  expect(await till.openWindows()).toEqual(['supplyRequestModal']);
  expect(await till.spied('reloadPosInterface')).toEqual([]);
});

test('the quantity of a line is typed, checked and applied', async () => {
  // The indexes below refer to this order: 0 tea, 1 apples, 2 kvass, 3 tea with a mark code.
  const till = await openTill('offline', [tea, apples, kvass, { ...tea, mark_code: '0104' }]);
  // Returns the newest message, which may be an old one if the till says nothing. A new case
  // therefore needs a different message from the case before it.
  const typeQuantity = async (index: number, typed: string) => {
    await till.run(`openQtyModalForItem(null, ${index})`);
    await till.scan(typed, 100);
    return (await till.toasts()).at(-1);
  };

  expect(await typeQuantity(1, '1.5')).toBe('Количество изменено: 1.5 кг');
  // Products sold by the piece have no decimals, and a wrong key is ignored.
  expect(await typeQuantity(0, '1.5')).toBe('Количество изменено: 1 шт.');
  // The "+" and the space are dropped and the digits join to 12. The "+" must not raise the
  // quantity while the window is open.
  expect(await typeQuantity(0, '1+ 2')).toBe('Количество изменено: 12 шт.');
  expect(await typeQuantity(1, '0.0005')).toBe('Минимальное количество: 0.001');
  // A refused quantity leaves the window open, so the cashier can correct it.
  expect(await till.openWindows()).toEqual(['qtyModal']);
  expect(await typeQuantity(0, '0')).toBe('Введите количество');

  await till.run('storeSettings.pos_block_sale_without_stock = true; cart[0].stock_quantity = 3');
  expect(await typeQuantity(0, '4')).toBe('Недостаточно остатка «Чай»: доступно 3 шт.');
  await till.run(`posTimeRestrictionFor = () => 'Алкоголь'`);
  expect(await typeQuantity(1, '2')).toBe('Сейчас продажа «Яблоки» запрещена (Алкоголь)');
  // The refused entries have changed nothing: 12 comes from "1+ 2" and 1.5 from the first case.
  expect(await till.run('cart.map((line) => line.quantity)')).toEqual([12, 1.5, 1, 1]);

  // The last refusal has left the window open. It must be closed first, or the empty list of
  // windows below could not show that the marked pack opens none.
  await till.press('Escape');
  await till.run('openQtyModalForItem(null, 3)');
  expect((await till.toasts()).at(-1)).toContain('одна пачка — один скан');
  expect(await till.openWindows()).toEqual([]);

  // A drink from a marked keg can be sold in any amount.
  await till.run('storeSettings.pos_liter_quick_qty = 0.5; openQtyModalForItem(null, 2)');
  expect(await till.text('qtyModalTitle')).toBe('Введите объём');
  // The quick quantity from the settings must be the highlighted button.
  expect(await till.run(`document.querySelector('#qtyQuickBtns .active').textContent`)).toBe('0.5');
});

test('F4 changes the selected line, and a letter shows that the digits before it belong to a scan', async () => {
  const till = await openTill();
  await till.run('selectedIndex = 1');
  await till.press('F4');
  expect(await till.text('qtyModalProduct')).toBe('Яблоки');
  await till.type('12', 100);
  // The "12" went to the quantity window like a typed number. The letter reveals a scan, so the
  // digits must leave the field and arrive in front of the rest as "12Ab7".
  await till.scan('Ab7');
  expect(await till.spied('handleSearchKeydown')).toEqual([['handleSearchKeydown', '12Ab7']]);
  expect(await till.value('qtyInput')).toBe('');
  // An empty receipt has its own message, different from the one for a receipt without a selected
  // line.
  await till.run('closeQtyModal(); cart = []');
  await till.press('F4');
  expect((await till.toasts()).at(-1)).toBe('Чек пуст — сначала добавьте товар');
});
