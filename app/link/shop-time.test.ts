/*
 * Checks how a time zone text becomes hours from UTC, and that a date is shifted by these hours
 * before it is formatted.
 */
import { expect, it } from 'vitest';
import { initialHostState } from '../host.ts';
import { createShopTime, parseUtcOffset } from './shop-time.ts';

it.each([
  [null, 5],
  ['Asia/Kolkata', 5.5],
  ['Asia/Aqtobe', 5],
  ['UTC+6', 6],
  ['UTC-3', -3],
  ['UTC+5:30', 5],
  ['UTC+x', 0],
  ['UTC', 5],
  ['utc+3', 5],
])('the time zone %s is %d hours from UTC', (zone, hours) => {
  expect(parseUtcOffset(zone)).toBe(hours);
});

it('a date is shown in the time zone of the shop, not of this computer', () => {
  const time = createShopTime({ state: { ...initialHostState(), shopTimezone: 'UTC+6' } });
  // Six hours after 23:30:05 is already the next day and month.
  expect(time.formatDateWithTimezone(new Date('2026-03-31T23:30:05Z'))).toBe('01.04.2026, 05:30:05');
  expect(time.formatDateWithTimezone(null)).toBeNull();
});
