/**
 * Keeps a list of notes for later pages. The till keeps it in the shop's local database, not in the page's
 * own storage. That storage is shared by all shops of a server, the offline page can't read it, and a power
 * cut can lose new notes.
 */
import { isRecord, type UnknownRecord } from '../../../records/result.ts';
import { readStoredJson, writeStoredJson } from './storage.ts';

export interface NotesStorage {
  read(): UnknownRecord[];
  change(update: (notes: UnknownRecord[]) => UnknownRecord[]): void;
}

/**
 * The id of the store. A shop can have several stores, and an id in the notes belongs to only one of them. 0
 * on the offline page, which doesn't know its store.
 */
const storeId = () => (typeof POS_STORE_ID === 'undefined' ? 0 : POS_STORE_ID);
const onlyRecords = (notes: unknown): UnknownRecord[] => (Array.isArray(notes) ? notes.filter(isRecord) : []);

/** `onRead` is called when the host has sent the notes of earlier pages. */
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
    // Wait until the earlier notes are read. Saving before that would overwrite them.
    if (!notes) return void notesLoaded.then(() => changeNotes(update));
    const notesOfThisStore = update(notes.filter(isOfThisStore)).map((note) => ({
      store: storeId(),
      ...note,
    }));
    notes = [...notes.filter((note) => !isOfThisStore(note)), ...notesOfThisStore];
    // No need to wait: the host gets this message before the page sends its request.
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
