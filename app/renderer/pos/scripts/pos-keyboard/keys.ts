import { makeElement } from '../../../lib/elements.ts';
import { findById, setText } from '../../lib/dom.ts';
import { continueOrRestartNumber } from '../../lib/number-origin.ts';
import { readStoredText, writeStoredText } from '../../lib/storage.ts';
import { keyboardLayouts, keyboardLayoutsPc, keyboardNumpad, type Language } from './layouts.ts';

const SIZE_KEY = 'pos_keyboard_size';
const VK_SIZE_ORDER = ['large', 'medium', 'small'];
const VK_SIZE_LABELS: Record<string, string> = { large: 'Большая', medium: 'Средняя', small: 'Малая' };
/** The cashier types a lot into these fields. So they get a layout like the one of a computer's keyboard. */
const _VK_PC_LAYOUT_INPUTS = ['searchInput', 'loySearchInput', 'loyNewName', 'loyNewPhone'];
/** The product search starts after this pause in typing. `handleSearch` then waits a little longer. */
const SEARCH_DELAY_MS = 200;

Object.assign(globalThis, { keyboardValue: '', _vkTargetInputId: 'searchInput' } satisfies Partial<
  typeof globalThis
>);

let currentLang: Language = 'ru';
let isShift = false;
let liveSearchTimeout: ReturnType<typeof setTimeout> | undefined;
const storedSize = readStoredText(SIZE_KEY) ?? '';
let _vkSize = VK_SIZE_ORDER.includes(storedSize) ? storedSize : 'large';

export function targetField(): HTMLInputElement | null {
  return findById<HTMLInputElement>(_vkTargetInputId);
}

function usesPcLayout(): boolean {
  return _VK_PC_LAYOUT_INPUTS.includes(_vkTargetInputId) && window.innerWidth > 600;
}

/** Draws the keyboard for the current field, language and Shift state. */
export function renderKeyboard(): void {
  const isPcLayout = usesPcLayout();
  // Kazakh letters exist only in the computer's layout. A field with the other layout shows Russian letters,
  // but the choice of Kazakh is kept for later fields.
  const lang = !isPcLayout && currentLang === 'kz' ? 'ru' : currentLang;
  findById('virtualKeyboard')?.classList.toggle('vk-pc', isPcLayout);
  for (const [id, own] of [
    ['langBtnRu', 'ru'],
    ['langBtnEn', 'en'],
    ['langBtnKz', 'kz'],
    ['langBtnNum', 'num'],
  ]) {
    findById(id!)?.classList.toggle('active', own === lang);
  }
  const rows = (isPcLayout ? keyboardLayoutsPc[lang] : keyboardLayouts[lang]) ?? keyboardLayoutsPc.ru;
  const letters = makeElement('div', { className: 'vk-letters' }, ...rows.map(keyRow));
  const block = makeElement('div', { className: 'vk-numpad' }, ...keyboardNumpad.split(' ').map(keyButton));
  findById('keyboardKeys')?.replaceChildren(letters, ...(isPcLayout ? [block] : []));
}

function keyRow(keys: string): HTMLElement {
  return makeElement('div', { className: 'vk-row' }, ...keys.split(' ').map(keyButton));
}

function keyButton(name: string): HTMLElement {
  const character = isShift && currentLang !== 'num' ? name.toUpperCase() : name;
  const [face, press, className] = {
    SHIFT: ['⇧', toggleShift, isShift ? 'vk-wide active' : 'vk-wide'],
    BACKSPACE: ['⌫', keyboardBackspace, 'vk-wide'],
    SPACE: ['пробел', () => keyboardPress(' '), 'vk-space'],
    ENTER: ['Найти', keyboardEnter, 'vk-enter'],
  }[name] ?? [character, () => keyboardPress(character), ''];
  return makeElement('button', {
    type: 'button',
    className: `vk-key ${className}`,
    tabIndex: -1,
    textContent: face as string,
    onclick: press as () => void,
  });
}

export function keyboardPress(char: string): void {
  keyboardValue = continueOrRestartNumber(_vkTargetInputId, keyboardValue, char) + char;
  updateKeyboardPreview();
  liveSearch();
  // Shift applies to one letter.
  if (isShift && currentLang !== 'num') toggleShift();
}

export function keyboardBackspace(): void {
  keyboardValue = continueOrRestartNumber(_vkTargetInputId, keyboardValue, 'back').slice(0, -1);
  updateKeyboardPreview();
  liveSearch();
}

export function keyboardEnter(): void {
  window.closeVirtualKeyboard?.();
}

export function toggleShift(): void {
  isShift = !isShift;
  renderKeyboard();
}

export function setKeyboardLang(lang: Language): void {
  currentLang = lang;
  isShift = false;
  renderKeyboard();
}

/**
 * Copies the typed text into its field. Most fields react to every key, because they format or check the
 * text. The product search waits for a pause.
 */
export function liveSearch(): void {
  const field = targetField();
  if (!field) return;
  field.value = keyboardValue;
  if (_vkTargetInputId !== 'searchInput') {
    field.dispatchEvent(new Event('input', { bubbles: true }));
    return;
  }
  clearTimeout(liveSearchTimeout);
  liveSearchTimeout = setTimeout(() => window.handleSearch?.(keyboardValue), SEARCH_DELAY_MS);
}

export function updateKeyboardPreview(): void {
  const preview = findById('keyboardPreview');
  // Every scan empties this text. Don't redraw it without a change, because that would delay the scanned
  // product's line on the screen.
  if (!preview || preview.firstElementChild?.textContent === keyboardValue) return;
  const caret = makeElement('span', { className: 'vkp-caret' });
  preview.replaceChildren(makeElement('div', { className: 'vkp-line' }, keyboardValue, caret));
}

export function setKeyboardSize(size: string): void {
  if (!VK_SIZE_ORDER.includes(size)) return;
  _vkSize = size;
  writeStoredText(SIZE_KEY, size);
  applyKeyboardSize();
}

export function cycleKeyboardSize(): void {
  setKeyboardSize(VK_SIZE_ORDER[(VK_SIZE_ORDER.indexOf(_vkSize) + 1) % VK_SIZE_ORDER.length]!);
}

export function applyKeyboardSize(): void {
  for (const size of VK_SIZE_ORDER) {
    findById('virtualKeyboard')?.classList.toggle(`vk-size-${size}`, size === _vkSize);
  }
  setText('keyboardSizeLabel', VK_SIZE_LABELS[_vkSize]!);
}
