import { find } from '../../lib/dom.ts';

/** The button's own label waits on the button; a second busy call must not take the first one's text for it. */
export function _setShiftBtnBusy(btnId: string, busyText: string): void {
  const button = find<HTMLButtonElement>(btnId);
  if (!button) return;
  button.dataset.label ??= button.textContent?.trim() ?? '';
  button.disabled = true;
  button.textContent = busyText;
}

export function _restoreShiftBtn(btnId: string): void {
  const button = find<HTMLButtonElement>(btnId);
  if (!button) return;
  button.disabled = false;
  if (button.dataset.label === undefined) return;
  button.textContent = button.dataset.label;
  delete button.dataset.label;
}

/**
 * A pressed button keeps the focus, and the next scan ends with an Enter: only a hand may move money or hand in a
 * shift with these.
 */
export function pressByHandOnly(...ids: string[]): void {
  const ignoreKey = (event: KeyboardEvent) => {
    const presses = event.key === 'Enter' || event.key === ' ';
    if (presses && ids.includes(document.activeElement?.id ?? '')) event.preventDefault();
  };
  document.addEventListener('keydown', ignoreKey, { capture: true });
}
