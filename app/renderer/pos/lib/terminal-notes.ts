/**
 * Notes of money that is on no record yet, on a card terminal or in a refund, kept for the next page. In the program
 * the host has them: a browser writes its own storage only now and then, and a power cut would lose a note or bring
 * an old one back. They hold no token and no card data.
 */
import type { Loose } from '../../../records/result.ts';
import { isRecord } from '../../../records/result.ts';
import { readJson, writeJson } from './storage.ts';

type Name = 'open' | 'unclaimed' | 'charges' | 'refunds' | 'sent-refunds';

const keyOf = (name: Name) => `posTerminalNotes:${name}`;
const complain = (name: Name, error: unknown) => console.error('[terminal] notes:', name, error);

/** As they were last kept, by this page or another. Never rejects. */
export async function readTerminalNotes<Note extends { amount: number }>(name: Name): Promise<Note[]> {
  const get = window.DesktopBridge?.getTerminalNotes;
  try {
    const notes: unknown = get ? (await get(name)).notes : readJson(keyOf(name));
    return Array.isArray(notes) ? notes.filter((note) => isRecord(note) && Number(note.amount) > 0) : [];
  } catch (error) {
    complain(name, error);
    return [];
  }
}

/** Hands the notes of the page before to `take`, and answers how to keep this page's own. */
export function terminalNotes<Note extends { amount: number }>(
  name: Name,
  take: (notes: Note[]) => void,
): (notes: Note[]) => void {
  const keep = window.DesktopBridge?.keepTerminalNotes;
  readTerminalNotes<Note>(name).then((notes) => notes.length > 0 && take(notes));

  return (notes) => {
    // Never waited for: the host has the message before the terminal's request.
    if (keep) keep(name, notes as Loose[]).catch((error) => complain(name, error));
    else writeJson(keyOf(name), notes.length > 0 ? notes : null);
  };
}
