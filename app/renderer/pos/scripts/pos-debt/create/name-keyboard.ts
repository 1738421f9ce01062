/** The new customer's name, and the on-screen keyboard that types it. */
import { makeElement } from '../../../../lib/elements.ts';
import { findById } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { isCharacterKey } from '../../../lib/keys.ts';
import { markActive } from '../../../lib/small-elements.ts';
import { scheduleDuplicateHint } from './duplicates.ts';

const SHIFT = '⇧';
const ERASE = '⌫';
/**
 * Each string is a row and each character in it a key. Rows are split by character, so the signs
 * for shift and erase must stay single characters. The `num` layout has no shift key.
 */
const ccLayouts = {
  ru: ['йцукенгшщзх', 'фывапролджэ', `${SHIFT}ячсмитьбю${ERASE}`],
  en: ['qwertyuiop', 'asdfghjkl', `${SHIFT}zxcvbnm${ERASE}`],
  num: ['1234567890', `-+().,${ERASE}`],
};

/**
 * Kept with its spaces, because a space at the end is needed before the next word is typed. Only
 * `typedName` trims it.
 */
let ccNameValue = '';
let ccLang: keyof typeof ccLayouts = 'ru';
let ccShift = true;

export const typedName = () => ccNameValue.trim();

export function resetNameKeyboard(): void {
  ccLang = 'ru';
  ccShift = true;
  setTypedName('');
  drawNameKeys();
}

/**
 * Expects the character in its final case, then switches shift off. Shift therefore lasts for one
 * character: after a reset, "а" and "л" give "Ал".
 */
export function ccPress(char: string): void {
  setTypedName(ccNameValue + char);
  if (ccShift) ccToggleShift();
}

export function ccBackspace(): void {
  // An empty name stays empty. Erasing does not switch shift on again.
  setTypedName(ccNameValue.slice(0, -1));
}

export function ccToggleShift(): void {
  ccShift = !ccShift;
  drawNameKeys();
}

export function ccSetLang(lang: typeof ccLang): void {
  ccLang = lang;
  ccShift = false;
  drawNameKeys();
}

/**
 * Handles a key of a real keyboard, which has the Kazakh letters, too. Digits are not typed into the name,
 * because scanned codes begin with them: `pos-keys` collects those.
 */
export function handleNameKey(event: KeyboardEvent): boolean {
  // Returns false for a key that it doesn't take, such as a digit, and changes nothing then. With
  // shift off, a letter keeps the case that the real keyboard gave it.
  if (event.key === 'Backspace') ccBackspace();
  else if (isCharacterKey(event) && /[\p{L} .-]/u.test(event.key)) ccPress(applyShift(event.key));
  else return false;
  return true;
}

const applyShift = (char: string) => (ccShift ? char.toUpperCase() : char);

/**
 * Each change of the name goes through here, so the shown line and the duplicate hint can't fall
 * behind the value.
 */
function setTypedName(name: string): void {
  ccNameValue = name;
  const caret = makeElement('span', { className: 'vkp-caret' });
  const text = name ? [name, caret] : [makeElement('span', { className: 'muted' }, 'Введите имя клиента')];
  findById('ccName')?.replaceChildren(makeElement('div', { className: 'vkp-line' }, ...text));
  scheduleDuplicateHint(typedName());
}

function drawNameKeys(): void {
  dropFocus();
  // The keys are built anew because each button keeps the character it had when drawn. A change of
  // shift or language without a redraw would still type the old ones.
  findById('ccKeys')?.replaceChildren(
    ...ccLayouts[ccLang].map((row) =>
      makeElement('div', { className: 'vk-row' }, ...[...row].map(nameKeyButton)),
    ),
  );
  markActive('#createCustomerModal [data-lang]', (button) => button.dataset.lang === ccLang);
}

function nameKeyButton(char: string): HTMLElement {
  const character = applyShift(char);
  const createButton = (extraClass: string, onclick: () => void) =>
    makeElement(
      'button',
      { type: 'button', className: `vk-key ${extraClass}`, tabIndex: -1, onclick },
      character,
    );
  // Compares the layout's own character, not the shown one, to find the two keys that type
  // nothing.
  if (char === SHIFT) return createButton(ccShift ? 'vk-wide active' : 'vk-wide', ccToggleShift);
  return char === ERASE ? createButton('vk-wide', ccBackspace) : createButton('', () => ccPress(character));
}
