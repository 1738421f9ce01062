/** The one window of updates: whoever speaks in it replaces its title, its body and its keys. */
import { makeElement } from '../../../../lib/elements.ts';
import { findById } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { isWindowOpen, listOpenWindows, showWindow } from '../../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';

export const TILE_PATH = '"Доп. функции" → "Обновление"';

/** The installer is being opened: the program ends in a moment, and nothing new may begin. */
let isProgramEnding = false;

defineWindow('updateModal', {
  close: closeUpdateModal,
  isLocked: () => isProgramEnding,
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
  showWindow('updateModal');
}

/** An answer that comes after the cashier has closed the window must not open it: she may be taking money. */
export const isUpdateWindowOpen = () => isWindowOpen('updateModal');

export function closeUpdateModal(): void {
  dropFocus();
  showWindow('updateModal', false);
}

export function _updateUiBusy(): boolean {
  return listOpenWindows().length > 0 || cart.length > 0;
}

/** Waits for a quiet moment, and gives up after so many further looks. */
export function runWhenFree(show: () => void, everyMs: number, retries: number): void {
  if (!_updateUiBusy()) show();
  else if (retries > 0) setTimeout(() => runWhenFree(show, everyMs, retries - 1), everyMs);
}

export function windowButton(text: string, onPress: () => unknown, className = ''): HTMLButtonElement {
  // The first touch of two has put this key under the finger.
  const onclick = (click: MouseEvent) => void (isSecondTouch(click) || onPress());
  return makeElement('button', { type: 'button', className: `btn ${className}`, onclick }, text);
}

export const mainWindowButton = (text: string, press: () => unknown) =>
  windowButton(text, press, 'btn-main btn-wide');

export const paragraph = (text: string, className = '') => makeElement('p', { className }, text);

/** A large sign with words under it. */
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
