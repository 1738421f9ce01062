/** What outlives the page holds no token and no card data. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { isRecord, readJson, writeJson } from '../../../lib/storage.ts';

export function readNotes<Note extends { amount: number }>(key: string): Note[] {
  const notes = readJson<Note[]>(key);
  // An entry without a positive amount is dropped alone, and anything but an array reads as no
  // notes.
  return Array.isArray(notes) ? notes.filter((note) => isRecord(note) && note.amount > 0) : [];
}

export function writeNotes(key: string, notes: object[]): void {
  // `readNotes` turns null back into an empty list.
  writeJson(key, notes.length > 0 ? notes : null);
}

/**
 * Makes a shallow copy, so the caller's own result keeps its cheque.
 */
export const withoutCheque = ({ chequeInfo, ...result }: TerminalResult): TerminalResult => result;
