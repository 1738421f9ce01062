import { findById } from '../../lib/dom.ts';

/** The button's own label waits on the button; a second busy call must not take the first one's text for it. */
export function _setShiftBtnBusy(btnId: string, busyText: string): void {
  const button = findById<HTMLButtonElement>(btnId);
  if (!button) return;
  button.dataset.label ??= button.textContent?.trim() ?? '';
  button.disabled = true;
  button.textContent = busyText;
}

export function _restoreShiftBtn(btnId: string): void {
  const button = findById<HTMLButtonElement>(btnId);
  if (!button) return;
  button.disabled = false;
  if (button.dataset.label === undefined) return;
  button.textContent = button.dataset.label;
  delete button.dataset.label;
}
