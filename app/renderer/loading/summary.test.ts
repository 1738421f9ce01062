/*
 * Checks the wording and the badge that `catalogueSummary` derives from different sync results.
 */
import { expect, test } from 'vitest';
import { catalogueSummary } from './summary.ts';

test.each([
  [{ skipped: true, count: 300 }, 'Товары актуальны ✓', ''],
  [{ inserted: 0, updated: 0, deleted: 0 }, 'Товары актуальны ✓', ''],
  [{ inserted: 0, updated: 0, deleted: 2 }, 'Товары: -2 удалённых', ''],
  [{ inserted: 5, updated: 2, deleted: 1 }, 'Товары: +5 новых, ~2 обновлённых, -1 удалённых', '+5/~2'],
  [{ inserted: 0, updated: 2 }, 'Товары: ~2 обновлённых', '~2'],
  [{ count: 300 }, 'Загружено 300 товаров', ''],
  [{ count: 0 }, undefined, undefined],
])('after the sync result %j the page says %j', (answer, text, badge) => {
  const summary = catalogueSummary({ success: true, ...answer });
  // Without a summary the left side is null, so the undefined text of the last row is turned into
  // null. The badge stays undefined.
  expect(summary && summary.lead + summary.figures.join(', ')).toBe(text ?? null);
  expect(summary?.badge).toBe(badge);
});
