import type { Protection } from '../config/protection.ts';
import type { LocalDatabase } from '../store/database.ts';

/**
 * The database, with its row of the cashier's session unreadable on the disk: whoever had the session's id
 * could sell in the cashier's name. A row that can't be revealed here counts as none.
 */
export function concealSavedSession(database: LocalDatabase, protection: Protection): LocalDatabase {
  return Object.assign(Object.create(database), {
    async saveSession(session) {
      return database.saveSession({ ...session, session_id: protection.conceal(session.session_id) });
    },
    async getSession() {
      const saved = await database.getSession();
      try {
        return saved && { ...saved, session_id: protection.reveal(saved.session_id) };
      } catch {
        return null;
      }
    },
  } satisfies Partial<LocalDatabase>);
}
