/**
 * Hotkeys such as F12 for the payment, and the keys that change, select or delete a line of the receipt while
 * no window is open.
 */
import { findById } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { consumeEvent } from '../../lib/keys.ts';
import { refuseToLeavePage } from '../../lib/leave-page.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { toggleHotkeysHelp } from './help.ts';
import { forgetKeys } from './key-run.ts';

/**
 * "+" and "-" change the quantity of the latest or selected line. While something is typed or scanned, they
 * are ordinary characters.
 */
export function handleQuantityKey(event: KeyboardEvent): boolean {
  if (event.key !== '+' && event.key !== '-') return false;
  const lookup = window.goodsUnderWay?.();
  const text = findById<HTMLInputElement>('searchInput')?.value;
  // A typed code stays in the field while it is being looked up. Nobody is typing it any more.
  const hasText = (text && text !== lookup?.query) || _scannerBuffer;
  const isShortcut = event.ctrlKey || event.altKey || event.metaKey;
  if (isShortcut || hasText || listOpenWindows().length > 0 || !(lookup ?? cart[0])) return false;
  consumeEvent(event);
  // Otherwise the next code would begin with this character.
  forgetKeys();
  if (event.key === '+') window.increaseQuantity?.();
  else window.decreaseQuantity?.();
  return true;
}

const globalHotkeys: Record<string, () => void> = { F1: toggleHotkeysHelp, F5: reloadIfAllowed };

const saleScreenHotkeys: Record<string, () => void> = {
  F2: () => findById('searchInput')?.focus(),
  F4: openQtyModalFromHotkey,
  F12: () => window.openPaymentModal?.(),
};

export function handleHotkey(event: KeyboardEvent): void {
  const hasNoWindow = listOpenWindows().length === 0;
  const action = globalHotkeys[event.key] ?? (hasNoWindow ? saleScreenHotkeys[event.key] : undefined);
  if (action) {
    event.preventDefault();
    action();
  } else if (hasNoWindow) handleLineKey(event);
}

function handleLineKey({ key, code, repeat, ctrlKey, altKey }: KeyboardEvent): void {
  // Without Num Lock, the point on the numeric keypad is a Delete key, too.
  if (ctrlKey || altKey || code === 'NumpadDecimal') return;
  const field = searchField();
  const deletesLetter = field === document.activeElement && field!.selectionStart! < field!.value.length;
  // A key that is held down repeats, and would delete all lines.
  if (key === 'Delete' && !repeat && !deletesLetter && cart.length > 0) window.deleteSelected?.();
  const step = key === 'ArrowUp' ? -1 : key === 'ArrowDown' ? 1 : 0;
  const next = (selectedIndex < 0 && step < 0 ? cart.length : selectedIndex) + step;
  if (step !== 0 && cart[next]) window.selectItem?.(next);
}

export function openQtyModalFromHotkey(): void {
  window.showQuantityModal?.();
}

function reloadIfAllowed(): void {
  if (!refuseToLeavePage()) reloadPosFromHotkey();
}

export function reloadPosFromHotkey(): void {
  const button = findById('posReloadBtn');
  if (button && !button.hidden && window.reloadPosInterface) window.reloadPosInterface();
  else window.showToast?.('Обновление недоступно — перезапустите приложение кассы', 'warning');
}
