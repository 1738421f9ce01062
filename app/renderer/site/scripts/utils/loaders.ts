/**
 * These functions show and hide spinners. Their texts become markup, so pass only texts of the page itself.
 */

import { makeElement } from '../../../lib/elements.ts';

/** An element, or a selector. The first element that matches is used. */
type ElementOrSelector<Kind> = Kind | string | null | undefined;

function resolveElement<Kind extends HTMLElement>(target: ElementOrSelector<Kind>): Kind | null | undefined {
  return typeof target === 'string' ? document.querySelector<Kind>(target) : target;
}

export function showLoader(target: ElementOrSelector<HTMLElement>, text = 'Загрузка...'): HTMLElement | null {
  const area = resolveElement(target);
  if (!area) return null;
  if (getComputedStyle(area).position === 'static') area.style.position = 'relative';
  hideLoader(area);
  const loader = makeElement(
    'div',
    { className: 'loader-overlay' },
    makeElement('div', { className: 'spinner' }),
  );
  if (text) loader.append(makeElement('div', { className: 'loader-text', innerHTML: text }));
  area.append(loader);
  return loader;
}

export function hideLoader(target: ElementOrSelector<HTMLElement>): void {
  resolveElement(target)?.querySelector('.loader-overlay')?.remove();
}

/**
 * Returns the button's old content. Call `hideButtonLoader` before you call this function again. Otherwise
 * the spinner would be saved as the old content.
 */
export function showButtonLoader(target: ElementOrSelector<HTMLButtonElement>, text = ''): string {
  const button = resolveElement(target);
  if (!button) return '';
  const formerHtml = button.innerHTML;
  button.disabled = true;
  button.dataset.originalHtml = formerHtml;
  button.innerHTML = `<span class="spinner-inline"></span>${text ? ` ${text}` : ''}`;
  return formerHtml;
}

export function hideButtonLoader(
  target: ElementOrSelector<HTMLButtonElement>,
  formerHtml?: string | null,
): void {
  const button = resolveElement(target);
  if (!button) return;
  button.disabled = false;
  button.innerHTML = formerHtml || button.dataset.originalHtml || 'OK';
  delete button.dataset.originalHtml;
}
