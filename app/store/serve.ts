import { operations } from './operations/index.ts';
import { closeStore, openStore, type Store } from './store.ts';

type Operation = (db: Store, ...args: unknown[]) => unknown;

/** The database module as worker and direct mode run it: one store, and its operations by their names. */
export function serveDatabase(file: string) {
  let db: Store | null = null;

  const own: Record<string, () => unknown> = {
    init() {
      db ??= openStore(file);
    },
    close() {
      if (db) closeStore(db);
      db = null;
      return { success: true };
    },
  };

  return {
    isDamaged: () => db?.isDamaged ?? false,
    call(name: string, args: unknown[]): unknown {
      if (Object.hasOwn(own, name)) return own[name]!();
      if (!Object.hasOwn(operations, name)) throw new Error(`Неизвестный метод БД: ${name}`);
      if (!db) throw new Error('База данных не открыта');
      return (operations[name as keyof typeof operations] as Operation)(db, ...args);
    },
  };
}
