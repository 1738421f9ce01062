/** The one window of updates: whoever speaks in it replaces its title, its body and its keys. */
import { make } from '../../../../lib/elements.ts';
import { find } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { isOpen, openWindows, showWindow } from '../../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';

export const TILE_PATH = '"Доп. функции" → "Обновление"';

/** The installer is being opened: the program ends in a moment, and nothing new may begin. */
let isEnding = false;

defineWindow('updateModal', {
  close: closeUpdateModal,
  stays: () => isEnding,
  get scan() {
    return isEnding ? 'ignored' : undefined;
  },
  get serial() {
    return isEnding ? 'ignored' : undefined;
  },
});

export function setEnding(ending: boolean): void {
  isEnding = ending;
}

export function fillUpdateWindow(
  body: (Node | false)[],
  keys: Node[],
  title = 'Обновление приложения',
): void {
  const [place, row] = [find('updateModalBody'), find('updateModalButtons')];
  if (!place || !row) {
    console.error('На странице нет окна обновления');
    return;
  }
  find('updateModal')?.querySelector('h2, h3, .modal-title')?.replaceChildren(title);
  place.replaceChildren(...body.filter((part) => part !== false));
  row.replaceChildren(...keys);
  showWindow('updateModal');
}

/** An answer that comes after the cashier has closed the window must not open it: she may be taking money. */
export const isUpdateWindowOpen = () => isOpen('updateModal');

export function closeUpdateModal(): void {
  dropFocus();
  showWindow('updateModal', false);
}

export function _updateUiBusy(): boolean {
  return openWindows().length > 0 || cart.length > 0;
}

/** Waits for a quiet moment, and gives up after so many further looks. */
export function whenFree(show: () => void, everyMs: number, retries: number): void {
  if (!_updateUiBusy()) show();
  else if (retries > 0) setTimeout(() => whenFree(show, everyMs, retries - 1), everyMs);
}

export function key(text: string, press: () => unknown, look = ''): HTMLButtonElement {
  // The first touch of two has put this key under the finger.
  const onclick = (click: MouseEvent) => void (isSecondTouch(click) || press());
  return make('button', { type: 'button', className: `btn ${look}`, onclick }, text);
}

export const mainKey = (text: string, press: () => unknown) => key(text, press, 'btn-main btn-wide');

export const line = (text: string, className = '') => make('p', { className }, text);

/** A large sign with words under it. */
export function state(sign: 'spinner' | 'circle-check' | 'circle-x', ...words: Node[]): HTMLElement {
  const className = sign === 'spinner' ? sign : `icon icon-${sign}`;
  return make('div', { className: 'update-state' }, make('span', { className }), ...words);
}

export function versionLine(label: string, version: string, className = ''): HTMLElement {
  return make(
    'p',
    { className: 'update-version' },
    make('span', {}, label),
    make('b', { className }, version),
  );
}
