/** The on-screen keyboard for touch screens. */
import { expect, test } from 'vitest';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

/**
 * Taps one key after the other, because a key such as ⇧ changes what the next one types. The exact
 * name keeps "О" apart from "о" and from longer names that contain the letter; first() prevents an
 * error if several buttons share a name.
 */
async function tapKeys(till: Till, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    await till.page
      .locator('#virtualKeyboard')
      .getByRole('button', { name: key, exact: true })
      .first()
      .click();
  }
}

/**
 * Each row comes back as the joined labels of its keys, so a row of digits reads "1234567890".
 */
const keyboardRows = (till: Till) =>
  till.run(`[...document.querySelectorAll('.vk-row')].map((row) => row.textContent)`) as Promise<string[]>;

test('the product search starts after a pause in typing, and the search field keeps the focus', async () => {
  const till = await tills.open('offline');
  await till.spy('handleSearch');
  await till.page.locator('.receipt').getByTitle('Виртуальная клавиатура').click();
  // ⇧ holds for one letter: the "О" is a capital, and the key for "л" is small again.
  await tapKeys(till, 'м', '⇧', 'О', 'л');
  expect(await till.spied()).toEqual([]);
  await till.pass(200);
  // One search with the whole text, not one for each key.
  expect(await till.spied()).toEqual([['handleSearch', 'мОл']]);
  expect(await till.run('document.activeElement.id')).toBe('searchInput');

  // The real keyboard types into the same field. The next touched key is added at the end.
  await till.type('48');
  await tapKeys(till, '7', 'пробел');
  expect(await till.run('keyboardValue')).toBe('мОл487 ');
  // ⌫ removes the space at the end, and "Найти" closes the keyboard but leaves the text.
  await tapKeys(till, '⌫', 'Найти');
  expect([await till.value('searchInput'), await till.isShown('virtualKeyboard')]).toEqual(['мОл487', false]);
});

test('the search field gets Kazakh letters, other fields get digits and an input event for each key', async () => {
  const till = await tills.open('offline');
  // The handler records the value at each input event. A keyboard that only set the value would
  // leave the list empty.
  await till.run(`document.body.insertAdjacentHTML('beforeend', '<input id="phone" inputmode="numeric">');
    phone.oninput = () => spied.push(['phone', phone.value]); openVirtualKeyboard()`);
  await tapKeys(till, 'ҚАЗ');
  expect((await keyboardRows(till))[0]).toBe('әіңғүұқөһ⌫');
  await till.run(`openVirtualKeyboardFor('phone')`);
  expect((await keyboardRows(till))[0]).toBe('1234567890');
  // For a digit field the Kazakh button disappears. The inputMode "none" keeps the device's own
  // keyboard from opening as well.
  expect(
    await till.run(`[langBtnRu.className, getComputedStyle(langBtnKz).display, phone.inputMode]`),
  ).toEqual(['vk-lang active', 'none', 'none']);
  await tapKeys(till, '7', '0');
  expect(await till.spied('phone')).toEqual([
    ['phone', '7'],
    ['phone', '70'],
  ]);
  await till.run('openVirtualKeyboard()');
  // The Kazakh layout chosen before comes back with the search field, and the other field gets its
  // own inputMode back.
  expect((await keyboardRows(till))[0]).toBe('әіңғүұқөһ⌫');
  expect(await till.run('phone.inputMode')).toBe('numeric');
  // An id without an element must not become the target, or the keys would type into nothing.
  await till.run(`openVirtualKeyboardFor('nothing')`);
  expect(await till.run('_vkTargetInputId')).toBe('searchInput');
});

test('quotes and "<" are typed as ordinary text, and a narrow page gets the small layout', async () => {
  const till = await tills.open('offline');
  await till.run(`openVirtualKeyboard()`);
  // The key "123" switches to the page with digits and signs, where the quotes are found.
  await tapKeys(till, '123', '"', "'", '<');
  expect(await till.run('keyboardValue')).toBe(`"'<`);
  expect(await till.run(`document.querySelector('.vkp-line').textContent`)).toBe(`"'<`);
  await till.page.setViewportSize({ width: 600, height: 768 });
  // Draws the keyboard again explicitly, so the test does not depend on what a resize event does.
  await till.run('renderKeyboard()');
  expect((await keyboardRows(till))[0]).toBe('1234567890');
});

test('the size of the keyboard is remembered, and an unknown size becomes the large one', async () => {
  const till = await tills.open('offline', { before: `localStorage.setItem('pos_keyboard_size', 'huge')` });
  await till.run('openVirtualKeyboard()');
  const sizes = [];
  // The label is read before each click: large, medium, small and large again. The fourth click
  // then moves on to medium, which is the stored size checked at the end.
  for (let press = 0; press < 4; press += 1) {
    sizes.push(await till.text('keyboardSizeLabel'));
    await till.page.getByTitle('Размер клавиатуры').click();
  }
  expect(sizes).toEqual(['Большая', 'Средняя', 'Малая', 'Большая']);
  expect(await till.run(`localStorage.getItem('pos_keyboard_size')`)).toBe('medium');
});
