/*
 * Joins the entries into one text, with "…" for a null, so that a row reads like the pager.
 */
import { expect, test } from 'vitest';
import { pagerEntries } from './pager.ts';

test.each([
  [1, 7, '1 2 3 4 5 6 7'],
  [5, 9, '1 … 4 5 6 … 9'],
  [3, 9, '1 2 3 4 … 9'],
  [1, 10, '1 2 … 10'],
  [4, 8, '1 … 3 4 5 … 8'],
  [8, 10, '1 … 7 8 9 10'],
  [9, 9, '1 … 8 9'],
])('page %i of %i offers %s', (current, count, keys) => {
  expect(
    pagerEntries(current, count)
      .map((page) => page ?? '…')
      .join(' '),
  ).toBe(keys);
});
