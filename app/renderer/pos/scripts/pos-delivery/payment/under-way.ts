/**
 * A server that knows no tokens takes a second payment for another sale. Each order is therefore held from the press
 * until its payment is answered, or until a lost one has had its time to be booked.
 */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { isRecord } from '../../../../../records/result.ts';
import { sayWhy } from '../../../lib/say-why.ts';
import { DOUBT_MS } from '../../../lib/server.ts';
import { readJson, writeJson } from '../../../lib/storage.ts';

export const PAYING =
  'Оплата этого заказа уже отправлена — ждём ответа сервера. Второй раз деньги не берите.';
/** By order, when its payment left or was lost. Stored, for a reload must not end the wait. */
const KEY = 'pos_delivery_unanswered_payments';

/** With the member on the screen where no receipt was open at the press: he was chosen for the order. */
export const running = new Map<number, LoyaltyMember | null | undefined>();

function recentPayments(): Record<string, number> {
  const stored = readJson<Record<string, number>>(KEY);
  const isRecent = (at: number) => Math.abs(Date.now() - at) < DOUBT_MS;
  return Object.fromEntries(Object.entries(isRecord(stored) ? stored : {}).filter(([, at]) => isRecent(at)));
}

export function setInDoubt(id: number, isUnknown: boolean): void {
  writeJson(KEY, { ...recentPayments(), [id]: isUnknown ? Date.now() : undefined });
}

export const isInDoubt = (id: number) => id in recentPayments();

export function refusedWhilePaying(id: number): boolean {
  const isHeld = running.has(id) || isInDoubt(id);
  if (isHeld) sayWhy(PAYING);
  return isHeld;
}
