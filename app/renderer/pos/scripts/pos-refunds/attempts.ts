/**
 * A sale's refund keeps its names until somebody says how it ended, though its window is closed and opened again:
 * a request without an answer may have been recorded, and the server knows the next one by them. What has left for
 * the server is written down, for the page may die before the answer comes.
 */
import { terminalNotes } from '../../lib/terminal-notes.ts';
import { posClientToken } from '../pos-core/index.ts';
import type { Attempt, Refund } from './records.ts';
import type { RefundedSale } from './state.ts';

export interface SentRefund {
  amount: number;
  at: number;
  refund: Refund;
}

const attempts = new Map<string, Attempt>();
const sent = new Map<string, SentRefund>();

export const keyOf = ({ id, names }: RefundedSale) =>
  names.serverId ? `srv:${names.serverId}` : `loc:${id}`;

const keepNotes = terminalNotes<SentRefund>('sent-refunds', (notes) => {
  for (const note of notes) {
    note.refund.attempt.wasUnanswered = true;
    attempts.set(keyOf(note.refund), note.refund.attempt);
    sent.set(keyOf(note.refund), note);
  }
});

export function attemptFor(sale: RefundedSale): Attempt {
  const attempt = attempts.get(keyOf(sale)) ?? {
    operation_id: posClientToken(),
    local_id: `REF-${Date.now()}`,
  };
  attempts.set(keyOf(sale), attempt);
  return attempt;
}

export function endAttempt(sale: RefundedSale): void {
  attempts.delete(keyOf(sale));
  forgetSent(sale);
}

export const sentRefunds = () => [...sent.values()];

export const sentRefundOf = (sale: RefundedSale) => sent.get(keyOf(sale))?.refund;

export function noteSent(refund: Refund): void {
  sent.set(keyOf(refund), { amount: refund.total, at: Date.now(), refund: withoutCheques(refund) });
  keepNotes(sentRefunds());
}

/** The server has said that it does not have this refund. */
export function forgetSent(sale: RefundedSale): void {
  if (sent.delete(keyOf(sale))) keepNotes(sentRefunds());
}

/** The bank's cheques name the card. */
function withoutCheques({ sale, terminal, ...refund }: Refund): Refund {
  return {
    ...refund,
    sale: { ...sale, terminal_cheque_data: undefined },
    terminal: terminal && { ...terminal, terminal_cheque_data: undefined },
  };
}
