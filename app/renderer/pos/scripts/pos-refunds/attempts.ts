/**
 * A refund keeps its ids until its result is known, even if its window is closed and opened again. If a
 * request gets no answer, the server may have booked the refund. By the ids it recognises the next request as
 * the same refund.
 * Refunds that were sent are also stored, because the page may end before the answer comes.
 */
import { openTerminalNotes } from '../../lib/terminal-notes.ts';
import { posClientToken } from '../pos-core/index.ts';
import type { Refund, RefundAttempt } from './records.ts';
import type { RefundedSale } from './window-state.ts';

export interface SentRefund {
  amount: number;
  at: number;
  refund: Refund;
}

const attempts = new Map<string, RefundAttempt>();
const sentByKey = new Map<string, SentRefund>();

export const refundKey = ({ id, names }: RefundedSale) =>
  names.serverId ? `srv:${names.serverId}` : `loc:${id}`;

const saveNotes = openTerminalNotes<SentRefund>('sent-refunds', (notes) => {
  for (const note of notes) {
    note.refund.attempt.wasUnanswered = true;
    attempts.set(refundKey(note.refund), note.refund.attempt);
    sentByKey.set(refundKey(note.refund), note);
  }
});

export function ensureRefundAttempt(sale: RefundedSale): RefundAttempt {
  const attempt = attempts.get(refundKey(sale)) ?? {
    operation_id: posClientToken(),
    local_id: `REF-${Date.now()}`,
  };
  attempts.set(refundKey(sale), attempt);
  return attempt;
}

export function endRefundAttempt(sale: RefundedSale): void {
  attempts.delete(refundKey(sale));
  forgetSentRefund(sale);
}

export const sentRefunds = () => [...sentByKey.values()];

export const sentRefundOf = (sale: RefundedSale) => sentByKey.get(refundKey(sale))?.refund;

export function noteSentRefund(refund: Refund): void {
  sentByKey.set(refundKey(refund), { amount: refund.total, at: Date.now(), refund: withoutCheques(refund) });
  saveNotes(sentRefunds());
}

/** Forgets that the refund was sent, for example because the server has said that it doesn't have it. */
export function forgetSentRefund(sale: RefundedSale): void {
  if (sentByKey.delete(refundKey(sale))) saveNotes(sentRefunds());
}

/** The bank's cheques contain card data, so they are not stored. */
function withoutCheques({ sale, terminal, ...refund }: Refund): Refund {
  return {
    ...refund,
    sale: { ...sale, terminal_cheque_data: undefined },
    terminal: terminal && { ...terminal, terminal_cheque_data: undefined },
  };
}
