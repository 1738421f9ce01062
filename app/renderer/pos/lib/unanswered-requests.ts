/**
 * Requests that move money and whose answer has not come. The server may have booked such a one, so it is written
 * down before it leaves, and repeated word for word, token included, until the server says yes or no. One that a server
 * which is otherwise well answers again and again without taking it is stuck (`isStuck`): it is still repeated, but
 * makes room for whatever the cashier wants in its place.
 */
import { isConclusiveAnswer, type UnknownRecord } from '../../../records/result.ts';
import { isStuck } from '../../../records/sale.ts';
import { createNotesStorage } from './notes-storage.ts';
import { isUnanswered } from './reply.ts';
import { type Answer, askServer, LATE_BOOKING_MS, type Reply, sendMoneyRequest } from './server.ts';

export { isUnanswered };

const ANSWER_TIMEOUT_MS = 30_000;
const REPEAT_MS = 10_000;
const HEALTH_TIMEOUT_MS = 5000;

export interface RequestNote {
  /** Whom or what the request is about. Until its note is gone or stuck, nothing else is sent for the same id. */
  id: number;
  path: string;
  body: { client_token: string; [field: string]: unknown };
  /** When a try under its token last ended without a word of the server itself, which may still be at it. */
  doubtAt?: number;
  /** How often the server has answered without taking it, though it was well. */
  errors?: number;
  /** An earlier version went out under the same token, and may be the one that is booked. */
  isChanged?: boolean;
}

export type SendResult<Fields, Note extends RequestNote = RequestNote> = Reply<Fields> & {
  outcome: 'booked' | 'refused' | 'unanswered';
  isRepeat: boolean;
  /** The request that the outcome is about: after a press, perhaps an earlier one. */
  note: Note;
};

/** As the server would have answered; false when it has not booked the request, and null when that can't be learnt. */
export type BookingAnswer<Fields> = Answer<Fields> | false | null;
type FindBooking<Note, Fields> = (request: Note) => Promise<BookingAnswer<Fields>>;

/** `repeat` is called for each note that waits, again and again; it sends when there is a link. Without it only a press repeats. */
export function createUnansweredRequests<Note extends RequestNote>(
  name: string,
  repeat?: (note: Note) => void,
) {
  const runningIds = new Set<number>();
  let repeatTimer: ReturnType<typeof setTimeout> | undefined;
  const notesStorage = createNotesStorage(name, scheduleRepeat);
  /** What this page has sent holds even where the storage can't be written. */
  const unsavedNotes = new Map<number, Note>();

  const readStoredNotes = () =>
    notesStorage.read().filter((note) => note.path && note.body) as unknown as Note[];
  const listNotes = () => [
    ...unsavedNotes.values(),
    ...readStoredNotes().filter(({ id }) => !unsavedNotes.has(id)),
  ];
  const noteFor = (id: number) => listNotes().find((note) => note.id === id);

  function saveNote(id: number, note: Note | null): void {
    notesStorage.change((notes) => [
      ...notes.filter((other) => other.id !== id),
      ...(note ? [note as UnknownRecord] : []),
    ]);
    unsavedNotes.delete(id);
    // What the storage has taken, another tab of the browser may settle.
    if (note && JSON.stringify(noteFor(id)) !== JSON.stringify(note)) unsavedNotes.set(id, note);
  }

  function scheduleRepeat(): void {
    clearTimeout(repeatTimer);
    if (!repeat || listNotes().length === 0) return;
    repeatTimer = setTimeout(() => {
      for (const note of listNotes()) if (!runningIds.has(note.id)) repeat(note);
      scheduleRepeat();
    }, REPEAT_MS);
  }

  async function sendRequest<Fields>(
    request: Note,
    find?: FindBooking<Note, Fields>,
  ): Promise<SendResult<Fields, Note>> {
    const { id, path, body, errors = 0 } = request;
    const isRepeat = noteFor(id) !== undefined;
    // Should the page die now, the next one must not take it for answered.
    saveNote(id, { ...request, doubtAt: Date.now() });
    runningIds.add(id);
    const reply = await sendMoneyRequest<Fields>(path, { body, timeoutMs: ANSWER_TIMEOUT_MS });
    // A server that says no because it has failed may have booked the request before that.
    if (find && reply.status >= 500 && reply.answer.success === false) {
      const found = await find(request);
      if (found !== false) reply.answer = found ?? {};
    }
    const outcome = outcomeOfReply(reply, isRepeat);
    const isRequestAtFault =
      outcome === 'unanswered' && isAnswerAboutRequest(reply) && (await isServerHealthy());
    runningIds.delete(id);
    const note = {
      ...request,
      ...(isRequestAtFault && { errors: errors + 1 }),
      ...((reply.status === 0 || reply.status > 500) && { doubtAt: Date.now() }),
    };
    saveNote(id, outcome === 'unanswered' ? note : null);
    if (outcome === 'unanswered') scheduleRepeat();
    return { ...reply, outcome, isRepeat, note };
  }

  /** For the cashier's press: what is in doubt goes first. Before anything replaces a stuck request, the shop is asked. */
  async function sendOrRepeat<Fields>(
    wanted: Note,
    find: FindBooking<Note, Fields>,
  ): Promise<SendResult<Fields, Note>> {
    const { id } = wanted;
    const earlier = noteFor(id);
    if (!earlier || !isStuck(earlier)) return sendRequest(earlier ?? wanted, find);
    runningIds.add(id);
    const found = await find(earlier);
    runningIds.delete(id);
    if (!found) return sendRequest(chooseNextRequest(earlier, wanted, found === false), find);
    saveNote(id, null);
    const reply = { ok: true, status: 200, answer: found, failure: null, signedOut: false };
    return { ...reply, outcome: 'booked', isRepeat: true, note: earlier };
  }

  return {
    sendRequest,
    sendOrRepeat,
    listNotes,
    noteFor,
    isRunning: (id: number) => runningIds.has(id),
    scheduleRepeat,
    forget: (id: number) => saveNote(id, null),
  };
}

/**
 * A request has a token of its own only where the stuck one is not booked, and will not be: the old token may be what the
 * server fails over. Else they share one, so that only one of them is booked. Under the token of another sum or another
 * step the server might answer for that, so there the stuck one goes again.
 */
function chooseNextRequest<Note extends RequestNote>(stuck: Note, wanted: Note, isUnbooked: boolean): Note {
  if (isUnbooked && !mayStillBeBooked(stuck)) return wanted;
  const isAlike = stuck.path === wanted.path && stuck.body.amount === wanted.body.amount;
  return isAlike ? reuseTokenOf(stuck, wanted) : stuck;
}

export const mayStillBeBooked = ({ doubtAt = 0 }: RequestNote) =>
  Math.abs(Date.now() - doubtAt) < LATE_BOOKING_MS;

/** Under the same token it counts as one more try of the stuck request. */
export function reuseTokenOf<Note extends RequestNote>(stuck: RequestNote, wanted: Note): Note {
  const { doubtAt, errors } = stuck;
  const body = { ...wanted.body, client_token: stuck.body.client_token };
  const isChanged = stuck.isChanged || JSON.stringify(body) !== JSON.stringify(stuck.body);
  return { ...wanted, body, doubtAt, errors, isChanged };
}

/** Silence, an ended session and a busy server say nothing about the request itself. */
function isAnswerAboutRequest({ status, signedOut }: Reply): boolean {
  return status > 0 && !signedOut && status !== 408 && status !== 429;
}

/**
 * What fails while the whole server does, such as at its restart, says nothing about the request either. Any other answer
 * will do: a server without this page must not hold a customer for ever.
 */
async function isServerHealthy(): Promise<boolean> {
  const { status } = await askServer('/api/health', { timeoutMs: HEALTH_TIMEOUT_MS });
  return status > 0 && status < 500;
}

function outcomeOfReply(reply: Reply, isRepeat: boolean): SendResult<object>['outcome'] {
  if (reply.answer.success) return 'booked';
  // Only a no of the shop itself, and not of a server in trouble, says something about the attempt before this one.
  const isRefusal = isConclusiveAnswer(reply.status, reply.answer) && isAnswerAboutRequest(reply);
  return isUnanswered(reply) || (isRepeat && !isRefusal) ? 'unanswered' : 'refused';
}

/** The same token for as long as the very same request is tried, and a new one for any other. */
export function createTokenKeeper(newToken: () => string) {
  let lastToken: { request: string; token: string } | null = null;
  return {
    tokenFor(...requestParts: unknown[]): string {
      const request = JSON.stringify(requestParts);
      if (lastToken?.request !== request) lastToken = { request, token: newToken() };
      return lastToken.token;
    },
    forget(): void {
      lastToken = null;
    },
  };
}
