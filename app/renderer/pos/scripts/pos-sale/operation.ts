/** The operation id of the open receipt, and how long it stays the same. */
import type { CartLine } from '../../globals.ts';
import { dropUnansweredSale, unansweredSale } from './kept-sale.ts';
import { generateOperationId, getCartHash } from './names.ts';
import { watchEmptiedSale } from './unanswered-sale.ts';
import { orphanChargeAndWarn, reclaimCharge, turnIntoOrphanCharge } from './unrecorded-charge.ts';

let _lastOperationId: string | null = null;
let _lastCartHash: string | null = null;

/**
 * Returns the same id while the goods stay the same. An earlier try may be booked although its answer was
 * lost, and the server recognises the next one by this id.
 */
export function getOperationId(): string {
  const hash = getCartHash(cart);
  if (hash === _lastCartHash && _lastOperationId) return _lastOperationId;
  _lastCartHash = hash;
  turnIntoOrphanCharge();
  const unanswered = unansweredSale();
  if (unanswered && getCartHash(unanswered.lines) === hash) {
    // The goods were changed and then changed back, so the old id is right again.
    _lastOperationId = unanswered.sale.operation_id;
    reclaimCharge(unanswered.sale.charge);
  } else _lastOperationId = generateOperationId(new Date());
  window.terminalCartChanged?.();
  return _lastOperationId;
}

/** Whether the cashier has already tried to take the payment for this receipt, perhaps with other goods. */
export const isPaidAgain = () => _lastOperationId !== null;

/** The previous page has already sent these lines under this id. */
export function adoptOperationId(id: string, lines: CartLine[]): void {
  _lastOperationId = id;
  _lastCartHash = getCartHash(lines);
}

/** The receipt has ended, sold or emptied. The next customer may buy the same goods, and needs a new id. */
export function forgetOperation(): void {
  _lastOperationId = null;
  _lastCartHash = null;
  orphanChargeAndWarn();
  const emptied = unansweredSale();
  if (emptied && !emptied.onTill) watchEmptiedSale(emptied);
  dropUnansweredSale();
}
