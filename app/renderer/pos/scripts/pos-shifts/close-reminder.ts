import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';

let reminderAction = () => {};

/**
 * Sets what a touch on a reminder does: it opens the closing window. This file can't import that window,
 * because then the imports would form a circle.
 */
export function setReminderAction(action: () => void): void {
  reminderAction = action;
}

export function runReminderAction(): void {
  reminderAction();
}

/** A button that reminds the cashier to close the shift. Null on a page without the receipt's bar. */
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
