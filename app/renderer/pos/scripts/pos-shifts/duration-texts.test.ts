/*
 * Checks the duration texts at their edges: plural forms, minutes rounded up, and missing or
 * negative input.
 */
import { expect, test } from 'vitest';
import { _minutesAgoText, _ofdLeftText, _staleShiftAgeText } from './duration-texts.ts';

// 3601 seconds are just over 60 minutes and round up to 61, so "1 ч 1 мин"; '125 мин' counts as
// 125 because parseInt stops at the space.
test.each([
  [_staleShiftAgeText, 23.4, '23 ч'],
  [_staleShiftAgeText, 72, '3 суток'],
  [_staleShiftAgeText, 264, '11 суток'],
  [_staleShiftAgeText, 504, '21 сутки'],
  [_ofdLeftText, 10_800, '3 ч'],
  [_ofdLeftText, 3601, '1 ч 1 мин'],
  [_ofdLeftText, 59, '1 мин'],
  [_minutesAgoText, undefined, 'только что'],
  [_minutesAgoText, -5, 'только что'],
  [_minutesAgoText, 45, '45 мин назад'],
  [_minutesAgoText, 60, '1 ч назад'],
  [_minutesAgoText, '125 мин', '2 ч 5 мин назад'],
])('%o turns %o into "%s"', (text, value, expected) => {
  expect((text as (value: unknown) => string)(value)).toBe(expected);
});
