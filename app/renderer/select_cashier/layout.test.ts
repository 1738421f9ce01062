/*
 * Checks `layout` with a table of card counts and areas, comparing only the fields that a row
 * names.
 */
import { expect, test } from 'vitest';
import { layout } from './layout.ts';

// For 31 cards at 976 × 600, 4 columns and 3 rows fit: 12 cards, each (600 − 32) / 3 = 189 high.
test.each([
  ['eight cards in even rows', 8, 976, 600, { cols: 4, per: 8, ch: 210, compact: false, scroll: false }],
  ['even rows where more would fit in one', 8, 1498, 700, { cols: 4, per: 8, ch: 210, compact: false }],
  ['more cards than fit', 31, 976, 600, { cols: 4, per: 12, ch: 189, compact: false }],
  ['a low place', 8, 976, 150, { cols: 3, per: 3, ch: 96, compact: true, scroll: false }],
  ['hardly any place', 8, 200, 50, { cols: 1, per: 1, ch: 72, compact: true, scroll: true }],
  ['nobody', 0, 976, 600, { cols: 1, per: 1 }],
])('the cards of the cashiers fit their area: %s', (_, count, width, height, expected) => {
  expect(layout(count, { width, height })).toMatchObject(expected);
});
