/**
 * Notes of money that is on no record yet, on a card terminal or in a refund, kept for the next page. In the program
 * the host has them: a browser writes its own storage only now and then, and a power cut would lose a note or bring
 * an old one back. They hold no token and no card data.
 */
import type { UnknownRecord } from '../../../records/result.ts';
import { isRecord } from '../../../records/result.ts';
import { readStoredJson, writeStoredJson } from './storage.ts';

type NotesName = 'open' | 'unclaimed' | 'charges' | 'refunds' | 'sent-refunds';

const storageKeyOf = (name: NotesName) => `posTerminalNotes:${name}`;
const logFailure = (name: NotesName, error: unknown) => console.error('[terminal] notes:', name, error);

/** As they were last kept, by this page or another. Never rejects. */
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

/** Hands the notes of the page before to `restoreNotes`, and answers how to keep this page's own. */
export function openTerminalNotes<Note extends { amount: number }>(
  name: NotesName,
  restoreNotes: (notes: Note[]) => void,
): (notes: Note[]) => void {
  const keepNotes = window.DesktopBridge?.keepTerminalNotes;
  readTerminalNotes<Note>(name).then((notes) => notes.length > 0 && restoreNotes(notes));

  return (notes) => {
    // Never waited for: the host has the message before the terminal's request.
    if (keepNotes) keepNotes(name, notes as UnknownRecord[]).catch((error) => logFailure(name, error));
    else writeStoredJson(storageKeyOf(name), notes.length > 0 ? notes : null);
  };
}
