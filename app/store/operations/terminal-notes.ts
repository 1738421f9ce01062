import type { IpcResult, UnknownRecord } from '../../records/result.ts';
import { getSetting, inTransaction, putSetting, type Store } from '../store.ts';

type NotesByName = Record<string, UnknownRecord[]>;

/** What a page knows of money that is on no record yet, on a card terminal or in a request. It must outlive a power cut. */
export function keepTerminalNotes(db: Store, name: string, notes: UnknownRecord[]): IpcResult {
  const saveNotes = () =>
    putSetting(db, 'terminal_notes', { ...getSetting<NotesByName>(db, 'terminal_notes'), [name]: notes });
  inTransaction(db, saveNotes, true);
  return { success: true };
}

export function getTerminalNotes(db: Store, name: string): UnknownRecord[] {
  return getSetting<NotesByName>(db, 'terminal_notes')?.[name] ?? [];
}
