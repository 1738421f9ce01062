import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showCloseShiftModal } from './close/wizard.ts';

/** A reminder beside the receipt number that leads to the close of the shift; null on a page without the bar. */
export function badge(id: string): HTMLElement | null {
  const present = find(id);
  const bar = document.querySelector('.receipt-bar');
  if (present || !bar) return present;
  const made = document.createElement('button');
  made.id = id;
  made.type = 'button';
  made.onclick = () => {
    dropFocus();
    showCloseShiftModal();
  };
  const number = find('receiptNumber');
  if (number?.parentElement === bar) number.after(made);
  else bar.append(made);
  return made;
}
