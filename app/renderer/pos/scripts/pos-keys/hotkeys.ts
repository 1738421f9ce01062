/** The keys of the sale screen itself. */
import { find } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { take } from '../../lib/keys.ts';
import { refusedToLeave } from '../../lib/way-out.ts';
import { openWindows } from '../../lib/windows.ts';
import { toggleHotkeysHelp } from './help.ts';
import { forgetKeys } from './run.ts';

/** "+" and "-" change the latest or selected line while nothing is typed or scanned; else they are characters. */
export function stepKey(event: KeyboardEvent): boolean {
  if (event.key !== '+' && event.key !== '-') return false;
  const coming = window.goodsUnderWay?.();
  const text = find<HTMLInputElement>('searchInput')?.value;
  // A typed code stays in sight while it is looked up.
  const typing = (text && text !== coming?.query) || _scannerBuffer;
  const shortcut = event.ctrlKey || event.altKey || event.metaKey;
  if (shortcut || typing || openWindows().length > 0 || !(coming ?? cart[0])) return false;
  take(event);
  // The next code doesn't begin with it.
  forgetKeys();
  if (event.key === '+') window.increaseQuantity?.();
  else window.decreaseQuantity?.();
  return true;
}

const anywhere: Record<string, () => void> = { F1: toggleHotkeysHelp, F5: reload };

const onSaleScreen: Record<string, () => void> = {
  F2: () => find('searchInput')?.focus(),
  F4: openQtyModalFromHotkey,
  F12: () => window.openPaymentModal?.(),
};

export function hotkey(event: KeyboardEvent): void {
  const free = openWindows().length === 0;
  const action = anywhere[event.key] ?? (free ? onSaleScreen[event.key] : undefined);
  if (action) {
    event.preventDefault();
    action();
  } else if (free) lineKey(event);
}

function lineKey({ key, code, repeat, ctrlKey, altKey }: KeyboardEvent): void {
  // Without Num Lock the number block's point is a Delete, too.
  if (ctrlKey || altKey || code === 'NumpadDecimal') return;
  const field = searchField();
  const isLetter = field === document.activeElement && field!.selectionStart! < field!.value.length;
  // Held down, it would empty the receipt.
  if (key === 'Delete' && !repeat && !isLetter && cart.length > 0) window.deleteSelected?.();
  const step = key === 'ArrowUp' ? -1 : key === 'ArrowDown' ? 1 : 0;
  const next = (selectedIndex < 0 && step < 0 ? cart.length : selectedIndex) + step;
  if (step !== 0 && cart[next]) window.selectItem?.(next);
}

export function openQtyModalFromHotkey(): void {
  window.showQuantityModal?.();
}

function reload(): void {
  if (!refusedToLeave()) reloadPosFromHotkey();
}

export function reloadPosFromHotkey(): void {
  const button = find('posReloadBtn');
  if (button && !button.hidden && window.reloadPosInterface) window.reloadPosInterface();
  else window.showToast?.('Обновление недоступно — перезапустите приложение кассы', 'warning');
}
