import { isVisible } from './dom.ts';

/** Takes the focus off whatever holds it, so that a scan reaches the page and not a button. */
export function dropFocus(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

const textTypes = ['text', 'search', 'number', 'tel', 'url', 'password', 'email'];

/** Whether typed characters go into this element by themselves. */
export function takesText(element: Element | null): boolean {
  const typed =
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && textTypes.includes(element.type));
  return typed && !element.readOnly && isVisible(element);
}
