/**
 * What went through on a terminal after the cashier had left it. A payment waits for its own goods and then becomes
 * the sale's orphan; a refund belongs to a receipt of the past, and waits for that without end.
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

/** After so long the same amount may be another customer's. */
export const UNCLAIMED_TTL_MS = 30 * 60_000;

let unclaimedOperations: UnclaimedOperation[] = [];

const saveNotes = openTerminalNotes<UnclaimedOperation>('unclaimed', (noted) => {
  unclaimedOperations.unshift(...noted);
  // The goods that a payment was kept for are gone with the page before.
  releaseUnclaimedPayment();
});

function saveUnclaimed(list: UnclaimedOperation[]): void {
  unclaimedOperations = list;
  // Both the bank's cheque and the description name the card.
  saveNotes(list.map((one) => ({ ...one, result: { ...one.result, chequeInfo: undefined }, text: '' })));
}

export function addUnclaimed(one: UnclaimedOperation): void {
  saveUnclaimed([...unclaimedOperations, one]);
}

export function removeUnclaimed(one: UnclaimedOperation | undefined): void {
  if (one) saveUnclaimed(unclaimedOperations.filter((other) => other !== one));
}

/** A receipt from the shelf is the same, however long it lay there. */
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

/** What waits to pay for the open receipt. */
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

/** For a refund that is recorded without going to the terminal. */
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
 * The receipt has changed, or is about to be paid otherwise, `unless` by just such a payment. While it keeps its
 * operation id the sale can still come back to the money.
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
  // A receipt from the shelf only looks changed. Whoever charges it compares the sum.
  if (cart.length > 0 && globalThis._restoredPendingNumber) return;
  terminalContext.cartSeq = ++terminalContext.latestSeq;
  if (cart.length === 0) terminalContext.receiptSeq = terminalContext.cartSeq;
  releaseUnclaimedPayment();
}
