import { findById } from '../../lib/dom.ts';

/** Keeps the button's label in `data-label`. A second call must not replace it with the busy text. */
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
