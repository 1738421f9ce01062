/**
 * The page's key router: it runs after the focused element's own handlers. The first step that takes a key ends
 * it.
 */
import { find } from '../../lib/dom.ts';
import { take } from '../../lib/keys.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { closeAll } from './escape.ts';
import { toggleHotkeysHelp } from './help.ts';
import { _handlePaymentModalKeydown } from './payment-guard.ts';
import { _flushScannerBuffer, trapCharacter } from './scanner.ts';

/** They take the keyboard whole, or what is typed there would leak into the product search. */
const supplyWindows = [
  'supplyRequestModal',
  'csrSupplierPickerModal',
  'csrQtyModal',
  'csrDeleteConfirmModal',
];

export function handleKeydown(event: KeyboardEvent): void {
  if (supplyWindows.some(isOpen)) return;
  if (window.posScannerHwKeydown?.(event)) return;
  if (window._handleQtyModalKeydown?.(event)) return;
  if (_handlePaymentModalKeydown(event)) return;
  window._holdAdminPinFocus?.(event);
  if (stepKey(event) || trapCharacter(event)) return;
  if (event.key === 'Enter' && _scannerBuffer) {
    take(event);
    _flushScannerBuffer(true);
    return;
  }
  if (event.key === 'Escape') closeAll();
  else if (event.key === 'Enter' && isOpen('paymentModal')) pay(event);
  else hotkey(event);
}

/** "+" and "-" change the selected line while nothing is typed or scanned; else they are characters. */
function stepKey(event: KeyboardEvent): boolean {
  if (event.key !== '+' && event.key !== '-') return false;
  const typing = find<HTMLInputElement>('searchInput')?.value || _scannerBuffer;
  const shortcut = event.ctrlKey || event.altKey || event.metaKey;
  if (shortcut || typing || openWindows().length > 0 || !cart[selectedIndex]) return false;
  take(event);
  if (event.key === '+') window.increaseQuantity?.();
  else window.decreaseQuantity?.();
  return true;
}

/** A window over the payment window, or a terminal at work, owns the Enter. */
function pay(event: KeyboardEvent): void {
  if (window._posTerminalBusy || openWindows().length > 1) return;
  // Else a focused button would be pressed too.
  event.preventDefault();
  window.completeSale?.();
}

const anywhere: Record<string, () => void> = { F1: toggleHotkeysHelp, F5: reload };

const onSaleScreen: Record<string, () => void> = {
  F2: () => find('searchInput')?.focus(),
  F4: openQtyModalFromHotkey,
  F12: () => window.openPaymentModal?.(),
};

function hotkey(event: KeyboardEvent): void {
  const free = openWindows().length === 0;
  const action = anywhere[event.key] ?? (free ? onSaleScreen[event.key] : undefined);
  if (action) {
    event.preventDefault();
    action();
  } else if (free) lineKey(event.key);
}

function lineKey(key: string): void {
  if (key === 'Delete' && selectedIndex >= 0) window.deleteSelected?.();
  const step = key === 'ArrowUp' ? -1 : key === 'ArrowDown' ? 1 : 0;
  const next = selectedIndex + step;
  if (step === 0 || next < 0 || next >= cart.length) return;
  selectedIndex = next;
  window.renderCart?.();
}

/** After a scan nothing may be selected yet: then it is the line just added. */
export function openQtyModalFromHotkey(): void {
  if (cart.length === 0) {
    showToast('Чек пуст — сначала добавьте товар', 'warning');
    return;
  }
  if (!cart[selectedIndex]) selectedIndex = cart.length - 1;
  window.openQtyModalForItem?.(null, selectedIndex);
}

function reload(): void {
  if (window.terminalOperationAlive?.()) {
    showToast('Идёт операция на терминале — дождитесь её завершения', 'warning');
  } else reloadPosFromHotkey();
}

export function reloadPosFromHotkey(): void {
  const button = find('posReloadBtn');
  if (button && !button.hidden && window.reloadPosInterface) window.reloadPosInterface();
  else showToast('Обновление недоступно — перезапустите приложение кассы', 'warning');
}
