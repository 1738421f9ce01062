/**
 * Requests that move money and whose answer has not come. The server may have booked such a one, so it is written
 * down before it leaves, and repeated word for word, token included, until the server says yes or no.
 */
import type { Loose } from '../../../records/result.ts';
import { keptNotes } from './kept-notes.ts';
import { askMoney, type Reply } from './server.ts';

const SILENCE_MS = 30_000;
const REPEAT_MS = 10_000;

export interface Note {
  /** Whom or what the request is about. While its note stands, nothing else is sent for the same id. */
  id: number;
  path: string;
  body: object;
  /** How often the server has failed over it. */
  errors?: number;
}

export type Sent<Fields> = Reply<Fields> & {
  outcome: 'booked' | 'refused' | 'unanswered';
  isRepeat: boolean;
};

/** `repeat` is called for each note that waits, again and again; it sends when there is a link. Without it only a press repeats. */
export function unansweredRequests<Own extends Note>(name: string, repeat?: (note: Own) => void) {
  const running = new Set<number>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const kept = keptNotes(name, repeatLater);
  /** What this page has sent holds even where the storage can't be written. */
  const own = new Map<number, Own>();

  const stored = () => kept.read().filter((note) => note.path && note.body) as unknown as Own[];
  const all = () => [...own.values(), ...stored().filter(({ id }) => !own.has(id))];
  const waiting = (id: number) => all().find((note) => note.id === id);

  function write(id: number, note: Own | null): void {
    if (note) own.set(id, note);
    else own.delete(id);
    kept.change((notes) => [...notes.filter((other) => other.id !== id), ...(note ? [note as Loose] : [])]);
  }

  function repeatLater(): void {
    clearTimeout(timer);
    if (!repeat || all().length === 0) return;
    timer = setTimeout(() => {
      for (const note of all()) if (!running.has(note.id)) repeat(note);
      repeatLater();
    }, REPEAT_MS);
  }

  async function send<Fields>(note: Own): Promise<Sent<Fields>> {
    const isRepeat = waiting(note.id) !== undefined;
    write(note.id, note);
    running.add(note.id);
    const reply = await askMoney<Fields>(note.path, { body: note.body, timeoutMs: SILENCE_MS });
    running.delete(note.id);
    const outcome = outcomeOf(reply, isRepeat);
    if (reply.status >= 500) write(note.id, { ...note, errors: (note.errors ?? 0) + 1 });
    if (outcome === 'unanswered') repeatLater();
    else write(note.id, null);
    return { ...reply, outcome, isRepeat };
  }

  return {
    send,
    all,
    waiting,
    isRunning: (id: number) => running.has(id),
    repeatLater,
    forget: (id: number) => write(id, null),
  };
}

function outcomeOf(
  { answer, failure, status, signedOut }: Reply,
  isRepeat: boolean,
): Sent<object>['outcome'] {
  if (answer.success) return 'booked';
  // An ended session, or a server in trouble, says nothing about the attempt before this one.
  if (failure || (isRepeat && (signedOut || status >= 500))) return 'unanswered';
  return status >= 500 && answer.success !== false ? 'unanswered' : 'refused';
}

/** The same token for as long as the very same request is tried, and a new one for any other. */
export function tokenKeeper(newToken: () => string) {
  let last: { request: string; token: string } | null = null;
  return {
    tokenFor(...what: unknown[]): string {
      const request = JSON.stringify(what);
      if (last?.request !== request) last = { request, token: newToken() };
      return last.token;
    },
    forget(): void {
      last = null;
    },
  };
}
