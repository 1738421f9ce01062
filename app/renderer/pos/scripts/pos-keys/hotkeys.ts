/** The keys of the sale screen itself. */
import { findById } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { consumeEvent } from '../../lib/keys.ts';
import { refuseToLeavePage } from '../../lib/leave-page.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { toggleHotkeysHelp } from './help.ts';
import { forgetKeys } from './key-run.ts';

/** "+" and "-" change the latest or selected line while nothing is typed or scanned; else they are characters. */
export function handleQuantityKey(event: KeyboardEvent): boolean {
  if (event.key !== '+' && event.key !== '-') return false;
  const lookup = window.goodsUnderWay?.();
  const text = findById<HTMLInputElement>('searchInput')?.value;
  // A typed code stays in sight while it is looked up.
  const hasText = (text && text !== lookup?.query) || _scannerBuffer;
  const isShortcut = event.ctrlKey || event.altKey || event.metaKey;
  if (isShortcut || hasText || listOpenWindows().length > 0 || !(lookup ?? cart[0])) return false;
  consumeEvent(event);
  // The next code doesn't begin with it.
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
  // Without Num Lock the number block's point is a Delete, too.
  if (ctrlKey || altKey || code === 'NumpadDecimal') return;
  const field = searchField();
  const deletesLetter = field === document.activeElement && field!.selectionStart! < field!.value.length;
  // Held down, it would empty the receipt.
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
