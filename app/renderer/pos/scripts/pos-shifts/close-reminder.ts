import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';

let reminderAction = () => {};

/** The close checks the shift, and every check draws the reminders: so the way there is handed in from outside. */
export function setReminderAction(action: () => void): void {
  reminderAction = action;
}

export function runReminderAction(): void {
  reminderAction();
}

/** A reminder beside the receipt number that leads to the close of the shift; null on a page without the bar. */
export function findOrCreateReminder(id: string): HTMLElement | null {
  const existingReminder = findById(id);
  const bar = document.querySelector('.receipt-bar');
  if (existingReminder || !bar) return existingReminder;
  const newReminder = document.createElement('button');
  newReminder.id = id;
  newReminder.type = 'button';
  newReminder.onclick = () => {
    dropFocus();
    runReminderAction();
  };
  const receiptNumber = findById('receiptNumber');
  if (receiptNumber?.parentElement === bar) receiptNumber.after(newReminder);
  else bar.append(newReminder);
  return newReminder;
}
