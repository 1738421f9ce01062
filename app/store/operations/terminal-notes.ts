import type { IpcResult, Loose } from '../../records/result.ts';
import { change, getSetting, putSetting, type Store } from '../store.ts';

type Lists = Record<string, Loose[]>;

/** What a page knows of money that is on no record yet, on a card terminal or in a request. It must outlive a power cut. */
export function keepTerminalNotes(db: Store, name: string, notes: Loose[]): IpcResult {
  const keep = () =>
    putSetting(db, 'terminal_notes', { ...getSetting<Lists>(db, 'terminal_notes'), [name]: notes });
  change(db, keep, true);
  return { success: true };
}

export function getTerminalNotes(db: Store, name: string): Loose[] {
  return getSetting<Lists>(db, 'terminal_notes')?.[name] ?? [];
}
