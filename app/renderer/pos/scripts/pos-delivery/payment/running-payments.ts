/**
 * A server that knows no tokens takes a second payment for another sale. Each order is therefore held from the press
 * until its payment is answered, or until a lost one has had its time to be booked.
 */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { isRecord } from '../../../../../records/result.ts';
import { LATE_BOOKING_MS } from '../../../lib/server.ts';
import { showReason } from '../../../lib/show-reason.ts';
import { readStoredJson, writeStoredJson } from '../../../lib/storage.ts';

export const PAYMENT_SENT_TEXT =
  'Оплата этого заказа уже отправлена — ждём ответа сервера. Второй раз деньги не берите.';
/** By order, when its payment left or was lost. Stored, for a reload must not end the wait. */
const KEY = 'pos_delivery_unanswered_payments';

/** With the member on the screen where no receipt was open at the press: he was chosen for the order. */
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
