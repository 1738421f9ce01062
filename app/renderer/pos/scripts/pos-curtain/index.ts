import { findById } from '../../lib/dom.ts';
import { focusSearchInput } from '../pos-core/index.ts';

/** A till with a broken stylesheet must still sell. */
const MAX_WAIT_MS = 3000;

function revealPage(): void {
  document.body.classList.remove('pos-loading');
  document.querySelector('.pos-curtain')?.remove();
  // While the page was hidden, the field could not take the focus by itself.
  focusSearchInput();
}

const stylesheet = findById<HTMLLinkElement>('posStyles');
if (stylesheet?.sheet) revealPage();
else stylesheet?.addEventListener('load', revealPage);
setTimeout(revealPage, MAX_WAIT_MS);
