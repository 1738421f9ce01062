/**
 * Notes of money that is on no record yet, on a card terminal or in a refund, kept for the next page. In the program
 * the host has them: a browser writes its own storage only now and then, and a power cut would lose a note or bring
 * an old one back. They hold no token and no card data.
 */
import type { Loose } from '../../../records/result.ts';
import { isRecord, readJson, writeJson } from './storage.ts';

type Name = 'open' | 'unclaimed' | 'charges' | 'refunds' | 'sent-refunds';

/** Hands the notes of the page before to `take`, and answers how to keep this page's own. */
export function terminalNotes<Note extends { amount: number }>(
  name: Name,
  take: (notes: Note[]) => void,
): (notes: Note[]) => void {
  const key = `posTerminalNotes:${name}`;
  const { getTerminalNotes: get, keepTerminalNotes: keep } = window.DesktopBridge ?? {};
  const complain = (error: unknown) => console.error('[terminal] notes:', name, error);

  async function read(): Promise<void> {
    const notes: unknown = await (get ? get(name).then((answer) => answer.notes) : readJson(key));
    const sound = Array.isArray(notes)
      ? notes.filter((note) => isRecord(note) && Number(note.amount) > 0)
      : [];
    if (sound.length > 0) take(sound as Note[]);
  }
  read().catch(complain);

  return (notes) => {
    // Never waited for: the host has the message before the terminal's request.
    if (keep) keep(name, notes as Loose[]).catch(complain);
    else writeJson(key, notes.length > 0 ? notes : null);
  };
}
