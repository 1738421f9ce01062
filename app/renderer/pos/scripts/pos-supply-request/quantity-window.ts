/** Asks for the weight of weighed goods. Only the window's buttons work: a scan must not become a weight. */
import { setText } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { continueOrRestartNumber, setNumberOrigin } from '../../lib/number-origin.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import type { SupplierProduct } from './state.ts';
import { formatTengeAndTiyn, productUnit } from './texts.ts';

const MAX_LENGTH = 10;

/**
 * Kept as text, not as a number, so that a half-typed "0." survives until the next digit. It is
 * empty while the window shows 0.
 */
let qtyBuffer = '';
let onQuantityEntered: ((qty: number) => void) | undefined;

defineWindow('csrQtyModal', { keys: 'own' });

export function askQuantity(
  product: SupplierProduct,
  qty: number | undefined,
  onEntered: (qty: number) => void,
): void {
  onQuantityEntered = onEntered;
  setText('csrQtyTitle', product.name);
  setText('csrQtySubtitle', `${formatTengeAndTiyn(product.purchase_price)} · ${productUnit(product)}`);
  // Only a missing quantity becomes an empty buffer; a quantity of 0 is kept as "0".
  setTypedQuantity(String(qty ?? ''));
  setNumberOrigin('csrQtyDisplay');
  closeShownKeyboard();
  dropFocus();
  setWindowOpen('csrQtyModal');
}

function setTypedQuantity(text: string): void {
  qtyBuffer = text;
  setText('csrQtyDisplay', text || '0');
}

export function csrQtyAppend(character: string): void {
  const before = continueOrRestartNumber('csrQtyDisplay', qtyBuffer, character);
  // The length is checked before the character is added, so typing stops at ten characters. A
  // second point is refused: "1.5" stays "1.5".
  if (before.length >= MAX_LENGTH || (character === '.' && before.includes('.'))) return;
  // A point typed first becomes "0.", so the text still reads as a number.
  setTypedQuantity(character === '.' && !before ? '0.' : before + character);
}

export function csrQtyBackspace(): void {
  setTypedQuantity(continueOrRestartNumber('csrQtyDisplay', qtyBuffer, 'back').slice(0, -1));
}

export function csrQtyConfirm(): void {
  // This must run before closing, which clears both the callback and the buffer. "2." arrives as
  // 2, and an empty buffer arrives as NaN.
  onQuantityEntered?.(Number.parseFloat(qtyBuffer));
  csrCloseQtyModal();
}

export function csrCloseQtyModal(): void {
  dropFocus();
  setWindowOpen('csrQtyModal', false);
  onQuantityEntered = undefined;
  qtyBuffer = '';
}
