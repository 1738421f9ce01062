/**
 * What went through on a terminal after the cashier had left it. A payment waits for its own goods and then becomes
 * the sale's orphan; a refund belongs to a receipt of the past, and waits for that without end.
 */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { terminalNotes } from '../../../lib/terminal-notes.ts';
import { addOrphanCharge, orphanCharge } from '../../pos-sale/index.ts';
import { _terminalById } from '../list.ts';
import { type Attempt, isParked, isRefund, now, type Unclaimed } from '../operation.ts';

/** After so long the same amount may be another customer's. */
export const UNCLAIMED_TTL_MS = 30 * 60_000;

let unclaimed: Unclaimed[] = [];

const keepNotes = terminalNotes<Unclaimed>('unclaimed', (noted) => {
  unclaimed.unshift(...noted);
  // The goods that a payment was kept for are gone with the page before.
  releaseUnclaimedPayment();
});

function keep(list: Unclaimed[]): void {
  unclaimed = list;
  // Both the bank's cheque and the description name the card.
  keepNotes(list.map((one) => ({ ...one, result: { ...one.result, chequeInfo: undefined }, text: '' })));
}

export function remember(one: Unclaimed): void {
  keep([...unclaimed, one]);
}

export function forget(one: Unclaimed | undefined): void {
  if (one) keep(unclaimed.filter((other) => other !== one));
}

/** A receipt from the shelf is the same, however long it lay there. */
const isFresh = (one: Unclaimed) =>
  isRefund(one) ||
  (!isParked(one) && (Boolean(globalThis._restoredPendingNumber) || Date.now() - one.at <= UNCLAIMED_TTL_MS));

export function recall({ terminalId, operation, amount, refundRrn }: Attempt): Unclaimed | undefined {
  return unclaimed.find(
    (one) =>
      one.terminalId === terminalId &&
      one.operation === operation &&
      one.amount === amount &&
      one.refundRrn === refundRrn &&
      isFresh(one),
  );
}

/** What waits to pay for the open receipt. */
export function unclaimedPaymentSum(): number | undefined {
  return unclaimed.find((one) => !isRefund(one) && isFresh(one))?.amount;
}

function refundsOf(terminalId: number, rrn: string): Unclaimed[] {
  return unclaimed.filter((one) => isRefund(one) && one.terminalId === terminalId && one.refundRrn === rrn);
}

export function unclaimedRefundSums(terminalId: number, rrn: string): number[] {
  return refundsOf(terminalId, rrn).map(({ amount }) => amount);
}

/** For a refund that is recorded without going to the terminal. */
export function claimTerminalRefund(
  terminalId: number,
  rrn: string,
  amount: number,
): TerminalResult | undefined {
  const known = refundsOf(terminalId, rrn).find((one) => one.amount === amount);
  forget(known);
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
  const stays = (one: Unclaimed) =>
    isRefund(one) ||
    isParked(one) ||
    (one.terminalId === unless?.terminalId && one.amount === unless.amount && isFresh(one));
  for (const one of unclaimed.filter((one) => !stays(one))) {
    const { terminalId, amount, result } = one;
    const accountId = _terminalById(terminalId)?.account_id;
    if (operationId && accountId) orphanCharge({ operationId, amount, result, terminalId, accountId });
    else addOrphanCharge({ amount, accountId });
    forget(one);
  }
}

export function terminalCartChanged(): void {
  // A receipt from the shelf only looks changed. Whoever charges it compares the sum.
  if (cart.length > 0 && globalThis._restoredPendingNumber) return;
  now.cartSeq = ++now.latestSeq;
  if (cart.length === 0) now.receiptSeq = now.cartSeq;
  releaseUnclaimedPayment();
}
