/** Small elements that many scripts draw. */
import { makeElement } from '../../lib/elements.ts';
import { findById } from './dom.ts';

export const icon = (name: string) => makeElement('span', { className: `icon icon-${name}` });

/** An icon as high as the letters beside it. */
export const smallIcon = (name: string) => makeElement('span', { className: `icon icon-small icon-${name}` });

export function makeButton(
  className: string,
  onclick: (click: MouseEvent) => unknown,
  ...content: (Node | string)[]
): HTMLButtonElement {
  return makeElement('button', { type: 'button', className, onclick }, ...content);
}

/** A button with an icon and no text. The title says what the button does. */
export function makeIconButton(iconName: string, title: string, onclick: () => unknown): HTMLButtonElement {
  // The button with the icon "x" removes its row, and the next row moves under the finger. A double touch
  // must not remove both rows.
  const handleClick = (click: MouseEvent) => (iconName === 'x' && window.isSecondTouch?.(click)) || onclick();
  return Object.assign(makeButton('sign-key', handleClick, icon(iconName)), { title, ariaLabel: title });
}

/** Marks the chosen elements, and removes the mark from the others. */
export function markActive(selector: string, isChosen: (choice: HTMLElement) => boolean): void {
  for (const choice of document.querySelectorAll<HTMLElement>(selector)) {
    choice.classList.toggle('active', isChosen(choice));
  }
}

/** Replaces the content of an area by one line of text. */
export function showAreaNote(id: string, text: string, isError = false): void {
  findById(id)?.replaceChildren(makeElement('p', { className: `area-note${isError ? ' bad' : ''}` }, text));
}
