/**
 * A sale's refund keeps its names until somebody says how it ended, though its window is closed and opened again:
 * a request without an answer may have been recorded, and the server knows the next one by them. What has left for
 * the server is written down, for the page may die before the answer comes.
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

export function refundAttemptFor(sale: RefundedSale): RefundAttempt {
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

/** The server has said that it does not have this refund. */
export function forgetSentRefund(sale: RefundedSale): void {
  if (sentByKey.delete(refundKey(sale))) saveNotes(sentRefunds());
}

/** The bank's cheques name the card. */
function withoutCheques({ sale, terminal, ...refund }: Refund): Refund {
  return {
    ...refund,
    sale: { ...sale, terminal_cheque_data: undefined },
    terminal: terminal && { ...terminal, terminal_cheque_data: undefined },
  };
}
