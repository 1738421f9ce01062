import type { DatabaseSync } from 'node:sqlite';

/** Whatever the work wrote stays only when it ends well. Works inside another such work too. */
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
