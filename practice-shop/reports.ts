import { createHash } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';

export function jsonDigest(data: unknown): string {
  return createHash('sha1').update(JSON.stringify(data)).digest('hex');
}

/**
 * Keeps what the tills report, once. Their own row numbers repeat from till to till, so a row without a key
 * that holds everywhere is known by its whole content.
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
