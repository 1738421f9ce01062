/** Removes the curtain, which covers the offline page until its styles are loaded. */
import { findById } from '../../lib/dom.ts';
import { focusSearchInput } from '../pos-core/index.ts';

/** After this time the page appears without its styles, because the till must be able to sell. */
const MAX_WAIT_MS = 3000;

function revealPage(): void {
  document.body.classList.remove('pos-loading');
  document.querySelector('.pos-curtain')?.remove();
  // The search field could not get the focus while the page was hidden.
  focusSearchInput();
}

const stylesheet = findById<HTMLLinkElement>('posStyles');
if (stylesheet?.sheet) revealPage();
else stylesheet?.addEventListener('load', revealPage);
setTimeout(revealPage, MAX_WAIT_MS);
