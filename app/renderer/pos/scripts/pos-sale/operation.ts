/** The operation id of the open receipt, and how long it lives. */
import type { CartLine } from '../../globals.ts';
import { orphanCharge } from './charge-memory.ts';
import { dropGivenUpSale } from './kept.ts';
import { generateOperationId, getCartHash } from './names.ts';

let _lastOperationId: string | null = null;
let _lastCartHash: string | null = null;

/**
 * The same id while the same goods are paid for: an attempt whose answer was lost may have been recorded, and the
 * server knows the next one by it.
 */
export function getOperationId(): string {
  const hash = getCartHash(cart);
  if (hash === _lastCartHash && _lastOperationId) return _lastOperationId;
  _lastCartHash = hash;
  _lastOperationId = generateOperationId(new Date());
  orphanCharge();
  window.terminalCartChanged?.();
  return _lastOperationId;
}

/** These lines were already sent under this id, by a page that is gone. */
export function adoptOperation(id: string, lines: CartLine[]): void {
  _lastOperationId = id;
  _lastCartHash = getCartHash(lines);
}

/** With the end of a receipt, sold or emptied: the next customer may buy the same. */
export function forgetOperation(): void {
  _lastOperationId = null;
  _lastCartHash = null;
  orphanCharge();
  dropGivenUpSale();
}
