import type { IpcResult, UnknownRecord } from '../../records/result.ts';
import { getSetting, inTransaction, putSetting, type Store } from '../store.ts';

type NotesByName = Record<string, UnknownRecord[]>;

/**
 * Stores the page's notes about money that is not in any record yet, because it is still in a card terminal's
 * operation or in a request. The notes must survive a power cut.
 */
export function keepTerminalNotes(db: Store, name: string, notes: UnknownRecord[]): IpcResult {
  const saveNotes = () =>
    putSetting(db, 'terminal_notes', { ...getSetting<NotesByName>(db, 'terminal_notes'), [name]: notes });
  inTransaction(db, saveNotes, true);
  return { success: true };
}

export function getTerminalNotes(db: Store, name: string): UnknownRecord[] {
  return getSetting<NotesByName>(db, 'terminal_notes')?.[name] ?? [];
}
