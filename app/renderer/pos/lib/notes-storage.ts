/**
 * A list of notes for the pages to come. In the program it lies in the shop's database: the page's own storage is
 * the same for all shops of a server, unknown to the offline page, and written too late for a power cut.
 */
import { isRecord, type UnknownRecord } from '../../../records/result.ts';
import { readStoredJson, writeStoredJson } from './storage.ts';

export interface NotesStorage {
  read(): UnknownRecord[];
  change(update: (notes: UnknownRecord[]) => UnknownRecord[]): void;
}

/** One shop may have several stores, and another store's ids name other things. The offline page knows none. */
const storeId = () => (typeof POS_STORE_ID === 'undefined' ? 0 : POS_STORE_ID);
const onlyRecords = (notes: unknown): UnknownRecord[] => (Array.isArray(notes) ? notes.filter(isRecord) : []);

/** `onRead` is called when the host has handed over what the pages before have left. */
export function createNotesStorage(name: string, onRead: () => void): NotesStorage {
  const { getTerminalNotes: get, keepTerminalNotes: keep } = window.DesktopBridge ?? {};
  if (!get || !keep) return createBrowserNotesStorage(name);
  const logFailure = (error: unknown) => console.error('[notes]', name, error);
  const isOfThisStore = ({ store }: UnknownRecord) => !storeId() || !store || store === storeId();

  let notes: UnknownRecord[] | null = null;
  const notesLoaded = get(name)
    .catch(logFailure)
    .then((answer) => {
      notes = onlyRecords(answer?.notes);
      onRead();
    });

  function changeNotes(update: (notes: UnknownRecord[]) => UnknownRecord[]): void {
    // Written now, it would take the place of the notes that are not read yet.
    if (!notes) return void notesLoaded.then(() => changeNotes(update));
    const notesOfThisStore = update(notes.filter(isOfThisStore)).map((note) => ({
      store: storeId(),
      ...note,
    }));
    notes = [...notes.filter((note) => !isOfThisStore(note)), ...notesOfThisStore];
    // Never waited for: the host has the message before the request leaves.
    keep!(name, notes).catch(logFailure);
  }

  return { read: () => notes?.filter(isOfThisStore) ?? [], change: changeNotes };
}

function createBrowserNotesStorage(name: string): NotesStorage {
  const storageKey = () => `${name}:${storeId()}`;
  const readNotes = () => onlyRecords(readStoredJson(storageKey()));
  return {
    read: readNotes,
    change(update) {
      const notes = update(readNotes());
      writeStoredJson(storageKey(), notes.length > 0 ? notes : null);
    },
  };
}
