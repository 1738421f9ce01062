import type { Protection } from '../config/protection.ts';
import type { LocalDatabase } from '../store/database.ts';

/**
 * Returns the same database, but with an encrypted session id on the disk. Anybody who can read this id could
 * sell in the cashier's name. A session id that can't be decrypted here counts as missing.
 */
export function withEncryptedSession(database: LocalDatabase, protection: Protection): LocalDatabase {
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
