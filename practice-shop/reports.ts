import { createHash } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';

export function jsonDigest(data: unknown): string {
  return createHash('sha1').update(JSON.stringify(data)).digest('hex');
}

/**
 * Stores each report of a till only once. Two tills can use the same row numbers, so by default a row is
 * recognised by its whole content.
 */
export function storeReports(
  db: DatabaseSync,
  kind: string,
  rows: object[],
  key: (row: object) => string = jsonDigest,
): void {
  const insertReport = db.prepare('INSERT OR IGNORE INTO reports (kind, key, body) VALUES (?, ?, ?)');
  for (const row of rows) insertReport.run(kind, key(row), JSON.stringify(row));
}
