import type { UnsyncedCounts } from '../../records/sale.ts';
import type { Store } from '../store.ts';

/** `lastSync`: when the local catalogue last really changed. */
export function getDbStats(_db: Store): {
  productsCount: number;
  lastSync: string | null;
  [key: string]: unknown;
} {
  throw new Error('not built');
}

export function getSyncInfo(_db: Store): { products_count: number; [key: string]: unknown } {
  throw new Error('not built');
}

/** `total` counts every record that the server does not have yet. */
export function getAllUnsyncedCounts(_db: Store): UnsyncedCounts {
  throw new Error('not built');
}

/** What was done about a damaged database file at the last opening; answered once. */
export function getAndClearRecovery(_db: Store): Record<string, unknown> | null {
  throw new Error('not built');
}
