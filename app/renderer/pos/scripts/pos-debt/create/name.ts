/** The new customer's name, and the keys that type it. */
import { make } from '../../../../lib/elements.ts';
import { find } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { isCharacter } from '../../../lib/keys.ts';
import { markActive } from '../../../lib/parts.ts';
import { scheduleHint } from './duplicates.ts';

const SHIFT = '⇧';
const ERASE = '⌫';
/**
 * The two special signs sit inside the rows like letters, and `key` gives them their own action. A
 * new row needs no other change, as long as each key is one character.
 */
const ccLayouts = {
  ru: ['йцукенгшщзх', 'фывапролджэ', `${SHIFT}ячсмитьбю${ERASE}`],
  en: ['qwertyuiop', 'asdfghjkl', `${SHIFT}zxcvbnm${ERASE}`],
  num: ['1234567890', `-+().,${ERASE}`],
};

/**
 * The untrimmed text. Trimming it here would lose the space in "Иван П" as soon as it was typed.
 */
let ccNameValue = '';
let ccLang: keyof typeof ccLayouts = 'ru';
/**
 * True means that only the next character is a capital; `ccPress` switches it off after use.
 */
let ccShift = true;

export const typedName = () => ccNameValue.trim();

/**
 * Brings back the Russian layout with a capital first letter. Emptying the name also passes an
 * empty text to `scheduleHint`.
 */
export function startName(): void {
  ccLang = 'ru';
  ccShift = true;
  setName('');
  drawKeys();
}

/**
 * Does not change the case itself: both callers pass the character through `faceOf` first, while
 * shift is still on.
 */
export function ccPress(char: string): void {
  setName(ccNameValue + char);
  if (ccShift) ccToggleShift();
}

export function ccBackspace(): void {
  setName(ccNameValue.slice(0, -1));
}

export function ccToggleShift(): void {
  ccShift = !ccShift;
  drawKeys();
}

/**
 * Switches shift off, so letters typed after a change of layout are small unless the cashier
 * presses shift.
 */
export function ccSetLang(lang: typeof ccLang): void {
  ccLang = lang;
  ccShift = false;
  drawKeys();
}

/** A real keyboard has the Kazakh letters too. Digits are left to the scanner's trap: its codes begin with them. */
export function typeName(event: KeyboardEvent): boolean {
  // Backspace is checked by name because it is no character. Letters of any alphabet, the space,
  // the dot and the hyphen are taken; for other keys the result is false and the name stays as it
  // is.
  if (event.key === 'Backspace') ccBackspace();
  else if (isCharacter(event) && /[\p{L} .-]/u.test(event.key)) ccPress(faceOf(event.key));
  else return false;
  return true;
}

const faceOf = (char: string) => (ccShift ? char.toUpperCase() : char);

/**
 * The one place that changes the name, so that the value, the line with its caret and the hint
 * stay in step. An empty name shows the prompt without a caret.
 */
function setName(name: string): void {
  ccNameValue = name;
  const caret = make('span', { className: 'vkp-caret' });
  const text = name ? [name, caret] : [make('span', { className: 'muted' }, 'Введите имя клиента')];
  find('ccName')?.replaceChildren(make('div', { className: 'vkp-line' }, ...text));
  scheduleHint(typedName());
}

/**
 * Has to run after each change of `ccLang` or `ccShift`, because the buttons hold their characters
 * from the time they were made.
 */
function drawKeys(): void {
  dropFocus();
  find('ccKeys')?.replaceChildren(
    ...ccLayouts[ccLang].map((row) => make('div', { className: 'vk-row' }, ...[...row].map(key))),
  );
  markActive('#createCustomerModal [data-lang]', (button) => button.dataset.lang === ccLang);
}

/**
 * The special signs are recognised by `char`, and other keys type `face`, so a key types exactly
 * what it shows: with shift on, "й" shows and types "Й".
 */
function key(char: string): HTMLElement {
  const face = faceOf(char);
  const button = (more: string, onclick: () => void) =>
    make('button', { type: 'button', className: `vk-key ${more}`, tabIndex: -1, onclick }, face);
  if (char === SHIFT) return button(ccShift ? 'vk-wide active' : 'vk-wide', ccToggleShift);
  return char === ERASE ? button('vk-wide', ccBackspace) : button('', () => ccPress(face));
}
