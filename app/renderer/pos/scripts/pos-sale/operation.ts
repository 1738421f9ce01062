/** The operation id of the open receipt, and how long it lives. */
import type { CartLine } from '../../globals.ts';
import { dropUnansweredSale, unansweredSale } from './kept-sale.ts';
import { generateOperationId, getCartHash } from './names.ts';
import { watchEmptiedSale } from './unanswered-sale.ts';
import { orphanChargeAndWarn, reclaimCharge, turnIntoOrphanCharge } from './unrecorded-charge.ts';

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
  turnIntoOrphanCharge();
  const unanswered = unansweredSale();
  if (unanswered && getCartHash(unanswered.lines) === hash) {
    // It was changed, and then changed back.
    _lastOperationId = unanswered.sale.operation_id;
    reclaimCharge(unanswered.sale.charge);
  } else _lastOperationId = generateOperationId(new Date());
  window.terminalCartChanged?.();
  return _lastOperationId;
}

/** The payment of this receipt has been tried before, be it with other goods. */
export const isPaidAgain = () => _lastOperationId !== null;

/** These lines were already sent under this id, by a page that is gone. */
export function adoptOperationId(id: string, lines: CartLine[]): void {
  _lastOperationId = id;
  _lastCartHash = getCartHash(lines);
}

/** With the end of a receipt, sold or emptied: the next customer may buy the same. */
export function forgetOperation(): void {
  _lastOperationId = null;
  _lastCartHash = null;
  orphanChargeAndWarn();
  const emptied = unansweredSale();
  if (emptied && !emptied.onTill) watchEmptiedSale(emptied);
  dropUnansweredSale();
}
