/**
 * Some servers send the times of a shift without a time zone. Such a time may be in UTC or in the shop's own
 * time. The server also sends how many hours ago the shift was opened, and this shows which one it is.
 */
import type { CurrentShift } from '../../globals.ts';

const HOUR_MS = 3_600_000;

let isSentInUtc = false;

const hasNoZone = (time: unknown): time is string =>
  typeof time === 'string' && /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d[\d:.]*$/.test(time);

const markAsUtc = (time: string) => `${time.replace(' ', 'T')}Z`;

/** Call this with the server's shift before you use `addTimeZone`. */
export function learnTimeZone({ opened_at, opened_hours_ago }: CurrentShift): void {
  if (!hasNoZone(opened_at) || typeof opened_hours_ago !== 'number') return;
  const openedAt = Date.now() - opened_hours_ago * HOUR_MS;
  const errorOf = (time: string) => Math.abs(Date.parse(time) - openedAt);
  isSentInUtc = errorOf(markAsUtc(opened_at)) < errorOf(opened_at);
}

/** A time in the shop's own time stays as it is, because the computer's clock shows the same time. */
export function addTimeZone<Time extends string | undefined>(time: Time): Time | string {
  return isSentInUtc && hasNoZone(time) ? markAsUtc(time) : time;
}
