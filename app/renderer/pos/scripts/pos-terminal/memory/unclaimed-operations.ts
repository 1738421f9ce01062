/**
 * Operations that have succeeded on a terminal after the cashier had stopped waiting for them. A payment
 * waits until the same goods are paid again. If the goods change, it becomes an orphan charge
 * (`pos-sale/unrecorded-charge.ts`). A refund waits for its sale without a time limit.
 */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { openTerminalNotes } from '../../../lib/terminal-notes.ts';
import { addOrphanCharge, turnIntoOrphanCharge } from '../../pos-sale/index.ts';
import {
  isReceiptParked,
  isRefund,
  type TerminalAttempt,
  terminalContext,
  type UnclaimedOperation,
} from '../operation.ts';
import { _terminalById } from '../terminals.ts';

/** After this time a payment of the same sum may be another customer's. */
export const UNCLAIMED_TTL_MS = 30 * 60_000;

let unclaimedOperations: UnclaimedOperation[] = [];

const saveNotes = openTerminalNotes<UnclaimedOperation>('unclaimed', (noted) => {
  unclaimedOperations.unshift(...noted);
  // The previous page's receipt is gone, and with it the goods that these payments were for. So the payments
  // become orphan charges.
  releaseUnclaimedPayment();
});

function saveUnclaimed(list: UnclaimedOperation[]): void {
  unclaimedOperations = list;
  // Don't store `chequeInfo` and `text`, because both contain card data.
  saveNotes(list.map((one) => ({ ...one, result: { ...one.result, chequeInfo: undefined }, text: '' })));
}

export function addUnclaimed(one: UnclaimedOperation): void {
  saveUnclaimed([...unclaimedOperations, one]);
}

export function removeUnclaimed(one: UnclaimedOperation | undefined): void {
  if (one) saveUnclaimed(unclaimedOperations.filter((other) => other !== one));
}

/**
 * Whether a sale or refund can still use this money. For a restored receipt there is no time limit, however
 * long it was parked.
 */
const isStillClaimable = (one: UnclaimedOperation) =>
  isRefund(one) ||
  (!isReceiptParked(one) &&
    (Boolean(globalThis._restoredPendingNumber) || Date.now() - one.at <= UNCLAIMED_TTL_MS));

export function findUnclaimed({
  terminalId,
  operation,
  amount,
  refundRrn,
}: TerminalAttempt): UnclaimedOperation | undefined {
  return unclaimedOperations.find(
    (one) =>
      one.terminalId === terminalId &&
      one.operation === operation &&
      one.amount === amount &&
      one.refundRrn === refundRrn &&
      isStillClaimable(one),
  );
}

/** The sum of an unrecorded payment that can pay for the open receipt. */
export function unclaimedPaymentSum(): number | undefined {
  return unclaimedOperations.find((one) => !isRefund(one) && isStillClaimable(one))?.amount;
}

function unclaimedRefunds(terminalId: number, rrn: string): UnclaimedOperation[] {
  return unclaimedOperations.filter(
    (one) => isRefund(one) && one.terminalId === terminalId && one.refundRrn === rrn,
  );
}

export function unclaimedRefundSums(terminalId: number, rrn: string): number[] {
  return unclaimedRefunds(terminalId, rrn).map(({ amount }) => amount);
}

/**
 * Takes over a refund that the terminal has already made, so that it can be recorded without another request
 * to the terminal.
 */
export function claimTerminalRefund(
  terminalId: number,
  rrn: string,
  amount: number,
): TerminalResult | undefined {
  const known = unclaimedRefunds(terminalId, rrn).find((one) => one.amount === amount);
  removeUnclaimed(known);
  return known?.result;
}

/**
 * Called when the receipt has changed, or is about to be paid in another way. The waiting payments become
 * orphan charges, except those for parked receipts and one that fits `unless`. With an `operationId`, the
 * sale of that id can still use the money.
 */
export function releaseUnclaimedPayment(
  operationId?: string,
  unless?: { terminalId: number; amount: number },
): void {
  const isKept = (one: UnclaimedOperation) =>
    isRefund(one) ||
    isReceiptParked(one) ||
    (one.terminalId === unless?.terminalId && one.amount === unless.amount && isStillClaimable(one));
  for (const one of unclaimedOperations.filter((one) => !isKept(one))) {
    const { terminalId, amount, result } = one;
    const accountId = _terminalById(terminalId)?.account_id;
    if (operationId && accountId)
      turnIntoOrphanCharge({ operationId, amount, result, terminalId, accountId });
    else addOrphanCharge({ amount, accountId });
    removeUnclaimed(one);
  }
}

export function terminalCartChanged(): void {
  // A restored receipt only looks changed, so its payment is kept. Before the payment is used, the sums are
  // compared.
  if (cart.length > 0 && globalThis._restoredPendingNumber) return;
  terminalContext.cartSeq = ++terminalContext.latestSeq;
  if (cart.length === 0) terminalContext.receiptSeq = terminalContext.cartSeq;
  releaseUnclaimedPayment();
}
