/*
 * Checks how discount text is read as a number and how it grows key by key.
 */
import { expect, test } from 'vitest';
import { _parseDiscountPct, applyPercentKey } from './percent.ts';

test.each([
  ['8,18', 8.18],
  ['8.188', 8.19],
  ['-5', 0],
  ['', 0],
  ['abc', 0],
])('the text "%s" means a discount of %d percent', (text, percent) => {
  expect(_parseDiscountPct(text)).toBe(percent);
});

test.each([
  ['20', 15, '15'],
  ['.5', 100, '0.5'],
  ['8.188', 100, '8.18'],
  ['8..1', 100, '8.1'],
  ['1000', 100, '100'],
])('the keys %s with a limit of %d make "%s"', (keys, limit, text) => {
  // Keys arrive singly, starting from an empty text: with limit 15, "2" stays and "20" becomes
  // "15".
  expect([...keys].reduce((typed, key) => applyPercentKey(typed, key, limit), '')).toBe(text);
});
