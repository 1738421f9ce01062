/** The texts of loaders are markup, and only ever the page's own. */

import { make } from '../../../lib/elements.ts';

/** An element, or a selector whose first match is meant. */
type Target<Kind> = Kind | string | null | undefined;

function find<Kind extends HTMLElement>(target: Target<Kind>): Kind | null | undefined {
  return typeof target === 'string' ? document.querySelector<Kind>(target) : target;
}

export function showLoader(target: Target<HTMLElement>, text = 'Загрузка...'): HTMLElement | null {
  const area = find(target);
  if (!area) return null;
  if (getComputedStyle(area).position === 'static') area.style.position = 'relative';
  hideLoader(area);
  const loader = make('div', { className: 'loader-overlay' }, make('div', { className: 'spinner' }));
  if (text) loader.append(make('div', { className: 'loader-text', innerHTML: text }));
  area.append(loader);
  return loader;
}

export function hideLoader(target: Target<HTMLElement>): void {
  find(target)?.querySelector('.loader-overlay')?.remove();
}

/** Answers the button's former content. Each call wants its `hideButtonLoader` before the next. */
export function showButtonLoader(target: Target<HTMLButtonElement>, text = ''): string {
  const button = find(target);
  if (!button) return '';
  const former = button.innerHTML;
  button.disabled = true;
  button.dataset.originalHtml = former;
  button.innerHTML = `<span class="spinner-inline"></span>${text ? ` ${text}` : ''}`;
  return former;
}

export function hideButtonLoader(target: Target<HTMLButtonElement>, former?: string | null): void {
  const button = find(target);
  if (!button) return;
  button.disabled = false;
  button.innerHTML = former || button.dataset.originalHtml || 'OK';
  delete button.dataset.originalHtml;
}
