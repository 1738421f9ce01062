import { isVisible } from './dom.ts';

/** Removes the focus from the focused element, so that a scan reaches the page and not a button. */
export function dropFocus(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

const textInputTypes = ['text', 'search', 'number', 'tel', 'url', 'password', 'email'];

/** True if the browser puts typed characters into this element. */
export function isEditableTextField(element: Element | null): boolean {
  const isTextField =
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && textInputTypes.includes(element.type));
  return isTextField && !element.readOnly && isVisible(element);
}
