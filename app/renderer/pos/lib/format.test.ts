/*
 * Checks the screen formatting against exact strings, with the non-breaking space written as an
 * escape so that an ordinary space fails.
 */
import { expect, test } from 'vitest';
import {
  escapeHtml,
  formatDateTime,
  formatNumber,
  formatTime,
  formatWeight,
  isWeightUnit,
} from './format.ts';

test('numbers, weights, times and text are formatted for the screen, and weight units are recognised', () => {
  // The arrow function is needed: `map` also passes the index, which `formatNumber` would take as
  // its number of decimals. 999.5 is rounded before grouping, hence the separator.
  expect([999.5, 120000, -15000, 999, 1234567].map((value) => formatNumber(value))).toEqual([
    '1\u00a0000',
    '120\u00a0000',
    '-15\u00a0000',
    '999',
    '1\u00a0234\u00a0567',
  ]);
  expect(formatNumber(1000, 2)).toBe('1\u00a0000.00');
  expect([2, 0.25, 1.5, 0.0004, 0.1 + 0.2].map(formatWeight)).toEqual(['2', '0.25', '1.5', '0', '0.3']);
  expect(formatDateTime(new Date(2026, 11, 21, 14, 5))).toBe('21.12.2026 14:05');
  expect([formatTime(''), formatTime('2026-12-21T04:07:00')]).toEqual(['', '04:07']);
  expect(['КГ', 'мл.', 'шт', undefined].map(isWeightUnit)).toEqual([true, true, false, false]);
  expect(escapeHtml('<b>"A&B"</b>')).toBe('&lt;b&gt;"A&amp;B"&lt;/b&gt;');
  expect([escapeHtml(0), escapeHtml(null)]).toEqual(['', '']);
});
