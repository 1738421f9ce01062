import { errorText } from '../records/result.ts';
import { operations } from './operations/index.ts';
import { closeStore, openStore, type Store } from './store.ts';

type Operation = (db: Store, ...args: unknown[]) => unknown;

/**
 * Opens the database file and runs its operations by their names. The worker thread and direct mode both use
 * this function.
 */
export function serveDatabase(file: string) {
  let db: Store | null = null;
  let isClosed = false;

  const ownMethods: Record<string, () => unknown> = {
    init() {
      db ??= openStore(file);
    },
    close() {
      if (db) closeStore(db);
      db = null;
      isClosed = true;
      return { success: true };
    },
  };

  /**
   * If the file could not be opened at the start, tries again, because the cause, such as a full disk, may be
   * gone.
   */
  function getOrOpenStore(): Store {
    if (db) return db;
    try {
      if (!isClosed) db = openStore(file);
    } catch (error) {
      console.error('Ошибка открытия БД:', errorText(error));
    }
    if (!db) throw new Error('База данных не открыта');
    return db;
  }

  return {
    isDamaged: () => db?.isDamaged ?? false,
    call(name: string, args: unknown[]): unknown {
      if (Object.hasOwn(ownMethods, name)) return ownMethods[name]!();
      if (!Object.hasOwn(operations, name)) throw new Error(`Неизвестный метод БД: ${name}`);
      return (operations[name as keyof typeof operations] as Operation)(getOrOpenStore(), ...args);
    },
  };
}
