/*
 * Keeps a single session in the settings under one key: saving overwrites the earlier session, and
 * clearing stores null, which `getSession` reports as no session.
 */
import type { SessionRow } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { getSetting, putSetting, type Store } from '../store.ts';

export function saveSession(db: Store, session: SessionRow): IpcResult {
  putSetting(db, 'session', session);
  return { success: true };
}

export function getSession(db: Store): SessionRow | null {
  return getSetting(db, 'session');
}

export function clearSession(db: Store): IpcResult {
  putSetting(db, 'session', null);
  return { success: true };
}
