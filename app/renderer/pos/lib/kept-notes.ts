/**
 * A list of notes for the pages to come. In the program it lies in the shop's database: the page's own storage is
 * the same for all shops of a server, unknown to the offline page, and written too late for a power cut.
 */
import { isRecord, type Loose } from '../../../records/result.ts';
import { readJson, writeJson } from './storage.ts';

export interface KeptNotes {
  read(): Loose[];
  change(how: (notes: Loose[]) => Loose[]): void;
}

/** One shop may have several stores, and another store's ids name other things. The offline page knows none. */
const storeId = () => (typeof POS_STORE_ID === 'undefined' ? 0 : POS_STORE_ID);
const records = (notes: unknown): Loose[] => (Array.isArray(notes) ? notes.filter(isRecord) : []);

/** `onRead` is called when the host has handed over what the pages before have left. */
export function keptNotes(name: string, onRead: () => void): KeptNotes {
  const { getTerminalNotes: get, keepTerminalNotes: keep } = window.DesktopBridge ?? {};
  if (!get || !keep) return inStorage(name);
  const complain = (error: unknown) => console.error('[notes]', name, error);
  const isOfThisStore = ({ store }: Loose) => !storeId() || !store || store === storeId();

  let notes: Loose[] | null = null;
  const loaded = get(name)
    .catch(complain)
    .then((answer) => {
      notes = records(answer?.notes);
      onRead();
    });

  function change(how: (notes: Loose[]) => Loose[]): void {
    // Written now, it would take the place of the notes that are not read yet.
    if (!notes) return void loaded.then(() => change(how));
    const own = how(notes.filter(isOfThisStore)).map((note) => ({ store: storeId(), ...note }));
    notes = [...notes.filter((note) => !isOfThisStore(note)), ...own];
    // Never waited for: the host has the message before the request leaves.
    keep!(name, notes).catch(complain);
  }

  return { read: () => notes?.filter(isOfThisStore) ?? [], change };
}

function inStorage(name: string): KeptNotes {
  const key = () => `${name}:${storeId()}`;
  const read = () => records(readJson(key()));
  return {
    read,
    change(how) {
      const notes = how(read());
      writeJson(key(), notes.length > 0 ? notes : null);
    },
  };
}
