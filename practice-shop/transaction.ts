import type { DatabaseSync } from 'node:sqlite';

/** Keeps the changes of `work` only if it succeeds. Calls can be nested. */
export function runInTransaction<Result>(db: DatabaseSync, work: () => Result): Result {
  db.exec('SAVEPOINT work');
  try {
    const result = work();
    db.exec('RELEASE work');
    return result;
  } catch (error) {
    db.exec('ROLLBACK TO work; RELEASE work');
    throw error;
  }
}
