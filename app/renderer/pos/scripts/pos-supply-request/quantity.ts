/** How much of weighed goods. Only its own keys type here: a scan must not become a weight. */
import { setText } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { continued, markOwn } from '../../lib/own-number.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import type { SupplierProduct } from './state.ts';
import { money, unitOf } from './texts.ts';

const LONGEST = 10;

let qtyBuffer = '';
/**
 * Set while the window is open and dropped on closing, so a later confirm without a new question
 * calls nothing.
 */
let answer: ((qty: number) => void) | undefined;

defineWindow('csrQtyModal', { keys: 'own' });

export function askQuantity(
  product: SupplierProduct,
  qty: number | undefined,
  take: (qty: number) => void,
): void {
  answer = take;
  setText('csrQtyTitle', product.name);
  setText('csrQtySubtitle', `${money(product.purchase_price)} · ${unitOf(product)}`);
  type(String(qty ?? ''));
  markOwn('csrQtyDisplay');
  closeShownKeyboard();
  dropFocus();
  showWindow('csrQtyModal');
}

/**
 * The buffer and the display change together here. They differ for an empty text: the window shows
 * 0 while the buffer stays empty, so typing 5 gives "5", not "05".
 */
function type(text: string): void {
  qtyBuffer = text;
  setText('csrQtyDisplay', text || '0');
}

export function csrQtyAppend(character: string): void {
  const before = continued('csrQtyDisplay', qtyBuffer, character);
  // At ten characters, or at a second point, the press is ignored and the typed text stays as it
  // was.
  if (before.length >= LONGEST || (character === '.' && before.includes('.'))) return;
  type(character === '.' && !before ? '0.' : before + character);
}

export function csrQtyBackspace(): void {
  type(continued('csrQtyDisplay', qtyBuffer, 'back').slice(0, -1));
}

export function csrQtyConfirm(): void {
  // The number is handed over first, because closing empties the buffer and forgets the callback.
  answer?.(Number.parseFloat(qtyBuffer));
  csrCloseQtyModal();
}

export function csrCloseQtyModal(): void {
  dropFocus();
  showWindow('csrQtyModal', false);
  answer = undefined;
  qtyBuffer = '';
}
