import { makeElement } from '../../../lib/elements.ts';
import tillWindows from '../../windows.html';

/** The server's page decides which functions this window offers. So the till never replaces it. */
const MENU = 'extraFunctionsModal';

/**
 * The shop's server may write its own online page. If this page lacks a window, or an element in a window,
 * the till adds its own window. This must run before any script looks for an element.
 */
export function addMissingWindows(): void {
  const isOfflinePage = location.protocol === 'file:';
  const ids = [...tillWindows.matchAll(/\sid="([^"]+)"/g)].map(([, id]) => id!);
  if (isOfflinePage || ids.every((id) => document.getElementById(id))) return;

  const template = makeElement('template', { innerHTML: tillWindows });
  for (const tillWindow of [...template.content.children]) {
    const pageWindow = document.getElementById(tillWindow.id);
    const inner = [...tillWindow.querySelectorAll('[id]')];
    const isComplete =
      pageWindow && (tillWindow.id === MENU || inner.every(({ id }) => pageWindow.querySelector(`#${id}`)));
    if (!isComplete) {
      if (pageWindow) keepOrderFilters(pageWindow, tillWindow);
      pageWindow?.remove();
      // Other windows of the page may use the same ids, but the scripts must find the till's elements.
      for (const { id } of inner) document.getElementById(id)?.removeAttribute('id');
    }
    // Move all windows to the end in the till's order, because a window covers those that stand before it.
    document.body.append(isComplete ? pageWindow : tillWindow);
  }
  addMissingStyles();
}

/** Only the server knows which filters its list of delivery orders has. */
function keepOrderFilters(pageWindow: Element, tillWindow: Element): void {
  const filters = [...pageWindow.querySelectorAll('.delivery-chip')];
  for (const { classList } of filters) classList.add('choice');
  if (filters.length) tillWindow.querySelector('.delivery-chip')?.parentElement?.replaceChildren(...filters);
}

/** The till's styles stand before the styles of the page, so that the page can override them. */
function addMissingStyles(): void {
  for (const href of ['/static/css/pos.css', '/static/css/torvel.css']) {
    if (document.querySelector(`link[href*="${href}"]`)) continue;
    document.head.prepend(makeElement('link', { rel: 'stylesheet', href }));
  }
}
