/** Small pieces of what scripts draw. */
import { make } from '../../lib/elements.ts';
import { find } from './dom.ts';

export const icon = (name: string) => make('span', { className: `icon icon-${name}` });

/** As high as the letters of a line. */
export const smallIcon = (name: string) => make('span', { className: `icon icon-small icon-${name}` });

export function key(
  className: string,
  onclick: (click: MouseEvent) => unknown,
  ...content: (Node | string)[]
): HTMLButtonElement {
  return make('button', { type: 'button', className, onclick }, ...content);
}

/** A key that shows a sign alone; its title says what it does. */
export function signKey(sign: string, title: string, onclick: () => unknown): HTMLButtonElement {
  // A row that goes puts the next row's key under the finger.
  const press = (click: MouseEvent) => (sign === 'x' && window.isSecondTouch?.(click)) || onclick();
  return Object.assign(key('sign-key', press, icon(sign)), { title, ariaLabel: title });
}

/** Marks those of a row of choices that are chosen, and unmarks the others. */
export function markActive(selector: string, isChosen: (choice: HTMLElement) => boolean): void {
  for (const choice of document.querySelectorAll<HTMLElement>(selector)) {
    choice.classList.toggle('active', isChosen(choice));
  }
}

/** A line of text in place of an area's rows. */
export function sayIn(id: string, text: string, isError = false): void {
  find(id)?.replaceChildren(make('p', { className: `area-note${isError ? ' bad' : ''}` }, text));
}
