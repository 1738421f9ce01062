import type { DatabaseSync } from 'node:sqlite';

/** An open local database: what every operation gets as its first argument. */
export interface Store {
  sql: DatabaseSync;
}
