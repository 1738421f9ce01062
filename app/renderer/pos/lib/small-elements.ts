/** Small pieces of what scripts draw. */
import { makeElement } from '../../lib/elements.ts';
import { findById } from './dom.ts';

export const icon = (name: string) => makeElement('span', { className: `icon icon-${name}` });

/** As high as the letters of a line. */
export const smallIcon = (name: string) => makeElement('span', { className: `icon icon-small icon-${name}` });

export function makeButton(
  className: string,
  onclick: (click: MouseEvent) => unknown,
  ...content: (Node | string)[]
): HTMLButtonElement {
  return makeElement('button', { type: 'button', className, onclick }, ...content);
}

/** A key that shows a sign alone; its title says what it does. */
export function makeIconButton(iconName: string, title: string, onclick: () => unknown): HTMLButtonElement {
  // A row that goes puts the next row's key under the finger.
  const handleClick = (click: MouseEvent) => (iconName === 'x' && window.isSecondTouch?.(click)) || onclick();
  return Object.assign(makeButton('sign-key', handleClick, icon(iconName)), { title, ariaLabel: title });
}

/** Marks those of a row of choices that are chosen, and unmarks the others. */
export function markActive(selector: string, isChosen: (choice: HTMLElement) => boolean): void {
  for (const choice of document.querySelectorAll<HTMLElement>(selector)) {
    choice.classList.toggle('active', isChosen(choice));
  }
}

/** A line of text in place of an area's rows. */
export function showAreaNote(id: string, text: string, isError = false): void {
  findById(id)?.replaceChildren(makeElement('p', { className: `area-note${isError ? ' bad' : ''}` }, text));
}
