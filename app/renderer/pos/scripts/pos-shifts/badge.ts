import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';

let closeShift = () => {};

/** The close checks the shift, and every check draws the reminders: so the way there is handed in from outside. */
export function leadRemindersTo(close: () => void): void {
  closeShift = close;
}

export function followReminder(): void {
  closeShift();
}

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
    followReminder();
  };
  const number = find('receiptNumber');
  if (number?.parentElement === bar) number.after(made);
  else bar.append(made);
  return made;
}
