/**
 * A server that knows no tokens would book a repeated payment as a second sale. So an order can't be paid
 * again until its payment is answered. If the answer is lost, the till waits until the server can't book the
 * payment any more.
 */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { isRecord } from '../../../../../records/result.ts';
import { LATE_BOOKING_MS } from '../../../lib/server.ts';
import { showReason } from '../../../lib/show-reason.ts';
import { readStoredJson, writeStoredJson } from '../../../lib/storage.ts';

export const PAYMENT_SENT_TEXT =
  'Оплата этого заказа уже отправлена — ждём ответа сервера. Второй раз деньги не берите.';
/**
 * For each unanswered payment, when it was sent or when its answer was lost. Stored, so that a reload doesn't
 * end the wait.
 */
const KEY = 'pos_delivery_unanswered_payments';

/**
 * The orders that are being paid. If the receipt was empty when the payment began, the member on the screen
 * was chosen for this order. Then the value is this member, who is removed when the payment ends.
 */
export const runningPayments = new Map<number, LoyaltyMember | null | undefined>();

function recentUnansweredPayments(): Record<string, number> {
  const stored = readStoredJson<Record<string, number>>(KEY);
  const isRecent = (at: number) => Math.abs(Date.now() - at) < LATE_BOOKING_MS;
  return Object.fromEntries(Object.entries(isRecord(stored) ? stored : {}).filter(([, at]) => isRecent(at)));
}

export function setPaymentUnanswered(id: number, isUnanswered: boolean): void {
  writeStoredJson(KEY, { ...recentUnansweredPayments(), [id]: isUnanswered ? Date.now() : undefined });
}

export const isPaymentUnanswered = (id: number) => id in recentUnansweredPayments();

export function refuseWhilePaying(id: number): boolean {
  const isBeingPaid = runningPayments.has(id) || isPaymentUnanswered(id);
  if (isBeingPaid) showReason(PAYMENT_SENT_TEXT);
  return isBeingPaid;
}
