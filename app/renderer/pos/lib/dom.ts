import { makeElement } from '../../lib/elements.ts';

/** An element by its id, or null if the page lacks it. */
export function findById<Type extends HTMLElement = HTMLElement>(id: string): Type | null {
  return document.getElementById(id) as Type | null;
}

export function setText(id: string, text: string | number): void {
  const element = findById(id);
  if (element) element.textContent = String(text);
}

export function setShown(id: string, shown: boolean): void {
  const element = findById(id);
  if (element) setElementShown(element, shown);
}

export function setElementShown(element: HTMLElement, shown: boolean): void {
  element.toggleAttribute('hidden', !shown);
  // The server's own page may hide an element by its attribute `style`.
  if (shown && element.style.display === 'none') element.style.display = '';
}

/** A touch on the disabled button shows `whyNot`. */
export function setEnabled(id: string, enabled: boolean, whyNot: string): void {
  const button = findById<HTMLButtonElement>(id);
  if (!button) return;
  button.disabled = !enabled;
  button.title = enabled ? '' : whyNot;
}

/** False if the element itself or an element around it is hidden. */
export function isVisible(element: Element | null): element is Element {
  return element !== null && element.getClientRects().length > 0;
}

/** `5 000 ₸` as nodes, because the sign is smaller and paler than the amount. */
export function withTengeSign(amount: string, gap = '\u00a0'): (string | HTMLElement)[] {
  return [`${amount}${gap}`, makeElement('span', { className: 'tenge' }, '₸')];
}
