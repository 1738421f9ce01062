/** The window for updates. `fillUpdateWindow` replaces its title, text and buttons for every message. */
import { makeElement } from '../../../../lib/elements.ts';
import { findById } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { isWindowOpen, listOpenWindows, setWindowOpen } from '../../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';

export const TILE_PATH = '"Доп. функции" → "Обновление"';

/** True while the installer is being opened. The program ends in a moment, so nothing new may start. */
let isProgramEnding = false;

defineWindow('updateModal', {
  close: closeUpdateModal,
  stays: () => isProgramEnding,
  get scan() {
    return isProgramEnding ? 'ignored' : undefined;
  },
  get serial() {
    return isProgramEnding ? 'ignored' : undefined;
  },
});

export function setProgramEnding(ending: boolean): void {
  isProgramEnding = ending;
}

export function fillUpdateWindow(
  body: (Node | false)[],
  buttons: Node[],
  title = 'Обновление приложения',
): void {
  const [bodyElement, buttonRow] = [findById('updateModalBody'), findById('updateModalButtons')];
  if (!bodyElement || !buttonRow) {
    console.error('На странице нет окна обновления');
    return;
  }
  findById('updateModal')?.querySelector('h2, h3, .modal-title')?.replaceChildren(title);
  bodyElement.replaceChildren(...body.filter((part) => part !== false));
  buttonRow.replaceChildren(...buttons);
  setWindowOpen('updateModal');
}

/**
 * Check this before you show a late answer in the window. If the cashier has closed the window, the answer
 * must not open it again, for example during a payment.
 */
export const isUpdateWindowOpen = () => isWindowOpen('updateModal');

export function closeUpdateModal(): void {
  dropFocus();
  setWindowOpen('updateModal', false);
}

export function _updateUiBusy(): boolean {
  return listOpenWindows().length > 0 || cart.length > 0;
}

/**
 * Calls `show` when the receipt is empty and no window is open. If the till is in use, it checks again every
 * `everyMs`, and gives up after `retries` more checks.
 */
export function runWhenFree(show: () => void, everyMs: number, retries: number): void {
  if (!_updateUiBusy()) show();
  else if (retries > 0) setTimeout(() => runWhenFree(show, everyMs, retries - 1), everyMs);
}

export function makeUpdateButton(text: string, onPress: () => unknown, className = ''): HTMLButtonElement {
  // Ignore the second half of a double touch. The first half has only opened this window.
  const onclick = (click: MouseEvent) => void (isSecondTouch(click) || onPress());
  return makeElement('button', { type: 'button', className: `btn ${className}`, onclick }, text);
}

export const makeMainUpdateButton = (text: string, press: () => unknown) =>
  makeUpdateButton(text, press, 'btn-main btn-wide');

export const paragraph = (text: string, className = '') => makeElement('p', { className }, text);

/** A large icon with text below it. */
export function statusBlock(icon: 'spinner' | 'circle-check' | 'circle-x', ...words: Node[]): HTMLElement {
  const className = icon === 'spinner' ? icon : `icon icon-${icon}`;
  return makeElement('div', { className: 'update-state' }, makeElement('span', { className }), ...words);
}

export function versionLine(label: string, version: string, className = ''): HTMLElement {
  return makeElement(
    'p',
    { className: 'update-version' },
    makeElement('span', {}, label),
    makeElement('b', { className }, version),
  );
}
