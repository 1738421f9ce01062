/*
 * Checks the texts, colours and choice of time for the sync windows. The clock is frozen at one
 * moment, and the inputs are set relative to it, so the expected ages are exact. The cases lie
 * mostly at the limits where a text or colour changes.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import {
  _syncRejectAge,
  formatLastSyncTime,
  formatRelativeTime,
  getSyncStatusColor,
  lastCheckTime,
} from './times.ts';

/**
 * Month 2 is March. The time is local, like the host's texts below, so the results don't depend on
 * the computer's time zone.
 */
const now = new Date(2026, 2, 12, 14, 30).getTime();
/**
 * Counts from the constant and not from the clock, because the table below is built before
 * `beforeAll` freezes the clock.
 */
const minutesAgo = (minutes: number) => new Date(now - minutes * 60_000).toISOString();

beforeAll(() => void vi.useFakeTimers({ now }));
afterAll(() => void vi.useRealTimers());

// The relative time rounds down and the age rounds to the nearest: 90 minutes are 1.5 hours, so "1
// ч назад" but "2 ч". The colour uses unrounded minutes, so 9.9 is still green. A time in the
// future counts as just now.
test.each([
  [-5, 'только что', 'только что', 'green'],
  [9.9, '9 мин назад', '10 мин', 'green'],
  [10, '10 мин назад', '10 мин', 'yellow'],
  [30, '30 мин назад', '30 мин', 'red'],
  [90, '1 ч назад', '2 ч', 'red'],
  [47 * 60, 'вчера', '47 ч', 'red'],
  [48 * 60, '2 д. назад', '2 дн.', 'red'],
])('a time %s minutes ago is shown as "%s" and "%s", with the colour %s', (minutes, relative, age, color) => {
  const time = minutesAgo(minutes);
  expect([formatRelativeTime(time), _syncRejectAge(time), getSyncStatusColor(time)]).toEqual([
    relative,
    age,
    color,
  ]);
});

test('times are read as texts of the host, in seconds and in milliseconds', () => {
  expect(formatLastSyncTime('12.03.2026, 00:00:00')).toBe('Сегодня 00:00');
  expect(formatLastSyncTime('11.03.2026 23:59')).toBe('Вчера 23:59');
  expect(formatRelativeTime('04.03.2026, 14:23:00')).toBe('04.03 14:23');
  expect([now / 1000 - 300, now - 300_000].map(_syncRejectAge)).toEqual(['5 мин', '5 мин']);
  expect([formatRelativeTime('вчера'), _syncRejectAge('?'), getSyncStatusColor(null)]).toEqual([
    '—',
    '',
    'red',
  ]);
});

test('the age of the last check is right if the shop and the computer have different time zones', () => {
  // Each entry lacks one more source than the one before, which shows the order of choice: 2
  // minutes, then 13:28, which is 62 minutes ago, then 600 minutes.
  const info = { productsCount: 1, lastSyncTime: '12.03.2026, 13:28:00', lastSync: minutesAgo(600) };
  const databaseInfos = [{ ...info, lastSyncAt: minutesAgo(2) }, info, { ...info, lastSyncTime: null }];
  expect(databaseInfos.map(lastCheckTime).map(formatRelativeTime)).toEqual([
    '2 мин назад',
    '1 ч назад',
    '10 ч назад',
  ]);
});
