/** Formats times for the sync windows. */
import type { DbInfo } from '../../../../../records/status.ts';
import { formatClockTime, formatDateTime } from '../../../lib/format.ts';

type TimeValue = Date | string | number | null | undefined;

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;
/**
 * Smaller numbers are seconds, others milliseconds. The limit is the year 2001 in milliseconds, and the year
 * 33658 in seconds.
 */
const MIN_MILLISECONDS = 1e12;

/** Reads the format of the host: "05.03.2026, 14:23:00". */
export function parseShopDateString(text: string): Date | null {
  const found = /^(\d\d)\.(\d\d)\.(\d{4}),?\s+(\d\d):(\d\d)(?::(\d\d))?$/.exec(text);
  if (!found) return null;
  const [day, month = 1, year = 0, hour, minute, second] = found.slice(1).map((part) => Number(part ?? 0));
  return new Date(year, month - 1, day, hour, minute, second);
}

export function toSyncDate(value: TimeValue): Date | null {
  if (!value) return null;
  const date = (typeof value === 'string' && parseShopDateString(value)) || new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

/**
 * `lastSyncTime` is in the shop's time zone, so it is only the second choice. On a computer in another zone
 * it would be wrong by hours.
 */
export function lastCheckTime({ lastSyncAt, lastSyncTime, lastSync }: DbInfo): Date | null {
  return toSyncDate(lastSyncAt) ?? toSyncDate(lastSyncTime) ?? toSyncDate(lastSync);
}

export function formatLastSyncTime(value: TimeValue): string {
  const date = toSyncDate(value);
  if (!date) return '—';
  const sinceToday = date.getTime() - new Date().setHours(0, 0, 0, 0);
  const day =
    sinceToday >= 0 ? 'Сегодня' : sinceToday >= -DAY_MS ? 'Вчера' : formatDateTime(date).slice(0, 5);
  return `${day} ${formatClockTime(date)}`;
}

export function formatRelativeTime(value: TimeValue): string {
  const date = toSyncDate(value);
  if (!date) return '—';
  const minutes = Math.floor(minutesSince(date));
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return 'только что';
  if (hours < 1) return `${minutes} мин назад`;
  if (days < 1) return `${hours} ч назад`;
  if (days === 1) return 'вчера';
  return days < 7 ? `${days} д. назад` : formatLastSyncTime(date);
}

export function getSyncStatusColor(value: TimeValue): 'green' | 'yellow' | 'red' {
  const date = toSyncDate(value);
  if (!date || minutesSince(date) >= 30) return 'red';
  return minutesSince(date) < 10 ? 'green' : 'yellow';
}

/** Returns an empty text if the time can't be read. */
export function _syncRejectAge(value: TimeValue): string {
  const date = toSyncDate(typeof value === 'number' && value < MIN_MILLISECONDS ? value * 1000 : value);
  if (!date) return '';
  const minutes = Math.round(minutesSince(date));
  const hours = Math.round(minutes / 60);
  if (minutes < 1) return 'только что';
  if (minutes < 60) return `${minutes} мин`;
  return hours < 48 ? `${hours} ч` : `${Math.round(hours / 24)} дн.`;
}

function minutesSince(date: Date): number {
  return (Date.now() - date.getTime()) / MINUTE_MS;
}
