import { makeElement } from '../../../lib/elements.ts';
import ownWindows from '../../windows.html';

/** The server's page decides which functions this window offers. */
const MENU = 'extraFunctionsModal';

/**
 * The shop's server writes the online page. Its page may lack windows or elements in them: the till then brings
 * its own ones. This must run before any script looks for an element.
 */
export function bringOwnWindows(): void {
  const isOfflinePage = location.protocol === 'file:';
  const ids = [...ownWindows.matchAll(/\sid="([^"]+)"/g)].map(([, id]) => id!);
  if (isOfflinePage || ids.every((id) => document.getElementById(id))) return;

  const template = makeElement('template', { innerHTML: ownWindows });
  for (const own of [...template.content.children]) {
    const there = document.getElementById(own.id);
    const inner = [...own.querySelectorAll('[id]')];
    const isWhole = there && (own.id === MENU || inner.every(({ id }) => there.querySelector(`#${id}`)));
    if (!isWhole) {
      if (there) keepOrderFilters(there, own);
      there?.remove();
      for (const { id } of inner) document.getElementById(id)?.removeAttribute('id');
    }
    // All of them move to the end, because a window covers those that stand before it.
    document.body.append(isWhole ? there : own);
  }
  bringStyles();
}

/** Only the server knows which filters its list of delivery orders has. */
function keepOrderFilters(there: Element, own: Element): void {
  const filters = [...there.querySelectorAll('.delivery-chip')];
  for (const { classList } of filters) classList.add('choice');
  if (filters.length) own.querySelector('.delivery-chip')?.parentElement?.replaceChildren(...filters);
}

/** They stand before the page's own styles, so that those win. */
function bringStyles(): void {
  for (const href of ['/static/css/pos.css', '/static/css/torvel.css']) {
    if (document.querySelector(`link[href*="${href}"]`)) continue;
    document.head.prepend(makeElement('link', { rel: 'stylesheet', href }));
  }
}
