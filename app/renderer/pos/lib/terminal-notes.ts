/**
 * Stores notes about payments and refunds that may have moved money and are not recorded yet. The next page
 * reads them. The notes are stored by the host, because a browser writes its storage late: after a power cut,
 * new notes would be lost, or deleted notes would be back. They contain no token and no card data.
 */
import type { UnknownRecord } from '../../../records/result.ts';
import { isRecord } from '../../../records/result.ts';
import { readStoredJson, writeStoredJson } from './storage.ts';

type NotesName = 'open' | 'unclaimed' | 'charges' | 'refunds' | 'sent-refunds';

const storageKeyOf = (name: NotesName) => `posTerminalNotes:${name}`;
const logFailure = (name: NotesName, error: unknown) => console.error('[terminal] notes:', name, error);

/** The notes that this page or an earlier one has saved last. Never rejects. */
export async function readTerminalNotes<Note extends { amount: number }>(name: NotesName): Promise<Note[]> {
  const get = window.DesktopBridge?.getTerminalNotes;
  try {
    const notes: unknown = get ? (await get(name)).notes : readStoredJson(storageKeyOf(name));
    return Array.isArray(notes) ? notes.filter((note) => isRecord(note) && Number(note.amount) > 0) : [];
  } catch (error) {
    logFailure(name, error);
    return [];
  }
}

/** Gives the notes of the page before to `restoreNotes`, and returns the function that saves new notes. */
export function openTerminalNotes<Note extends { amount: number }>(
  name: NotesName,
  restoreNotes: (notes: Note[]) => void,
): (notes: Note[]) => void {
  const keepNotes = window.DesktopBridge?.keepTerminalNotes;
  readTerminalNotes<Note>(name).then((notes) => notes.length > 0 && restoreNotes(notes));

  return (notes) => {
    // No need to wait: the host gets this message before the request to the terminal.
    if (keepNotes) keepNotes(name, notes as UnknownRecord[]).catch((error) => logFailure(name, error));
    else writeStoredJson(storageKeyOf(name), notes.length > 0 ? notes : null);
  };
}
