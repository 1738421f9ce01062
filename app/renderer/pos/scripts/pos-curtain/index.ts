import { find } from '../../lib/dom.ts';
import { focusSearchInput } from '../pos-core/index.ts';

/** A till with a broken stylesheet must still sell. */
const LONGEST_WAIT_MS = 3000;

function liftCurtain(): void {
  document.body.classList.remove('pos-loading');
  document.querySelector('.pos-curtain')?.remove();
  // While the page was hidden, the field could not take the focus by itself.
  focusSearchInput();
}

const styles = find<HTMLLinkElement>('posStyles');
if (styles?.sheet) liftCurtain();
else styles?.addEventListener('load', liftCurtain);
setTimeout(liftCurtain, LONGEST_WAIT_MS);
