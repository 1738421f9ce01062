import { isVisible } from './dom.ts';

/** Takes the focus off whatever holds it, so that a scan reaches the page and not a button. */
export function dropFocus(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

const textInputTypes = ['text', 'search', 'number', 'tel', 'url', 'password', 'email'];

/** Whether typed characters go into this element by themselves. */
export function isEditableTextField(element: Element | null): boolean {
  const isTextField =
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && textInputTypes.includes(element.type));
  return isTextField && !element.readOnly && isVisible(element);
}
