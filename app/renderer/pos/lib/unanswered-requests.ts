/**
 * Requests about money or orders that have no answer yet. The server may have booked them. So the till notes
 * each request before it sends it. It repeats the request, unchanged and with the same token, until the
 * server has booked or refused it. If a healthy server answers again and again without booking a request, the
 * request is stuck (`isStuck`). The till still repeats it, but the cashier can send something else instead.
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
  /**
   * The customer or thing that the request is about. While a request is unanswered and not stuck, no other
   * request for the same id is sent.
   */
  id: number;
  path: string;
  body: { client_token: string; [field: string]: unknown };
  /**
   * The server may still book the request until `LATE_BOOKING_MS` after this time. It is the time at which the
   * request was last sent, or at which the till stopped waiting for the answer.
   */
  doubtAt?: number;
  /** How often a healthy server has answered without booking the request. */
  errors?: number;
  /** An earlier version was sent with the same token. Perhaps the server has booked that version. */
  isChanged?: boolean;
}

export type SendResult<Fields, Note extends RequestNote = RequestNote> = Reply<Fields> & {
  outcome: 'booked' | 'refused' | 'unanswered';
  isRepeat: boolean;
  /** The request that was sent. With `sendOrRepeat` it can be an earlier one than the cashier wanted. */
  note: Note;
};

/** The lost answer, if the server has booked the request. False if it has not, null if nobody can tell. */
export type BookingAnswer<Fields> = Answer<Fields> | false | null;
type FindBooking<Note, Fields> = (request: Note) => Promise<BookingAnswer<Fields>>;

/**
 * `repeat` is called regularly for each note, and sends the request if the till is online. Without `repeat`,
 * a request is repeated only when the cashier presses the button again.
 */
export function createUnansweredRequests<Note extends RequestNote>(
  name: string,
  repeat?: (note: Note) => void,
) {
  const runningIds = new Set<number>();
  let repeatTimer: ReturnType<typeof setTimeout> | undefined;
  const notesStorage = createNotesStorage(name, scheduleRepeat);
  /** Notes that the storage lacks, for example because it is full. This page still needs them. */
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
    // A stored note is not kept in `unsavedNotes`, too, because another tab of the browser may delete it.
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
    // If the page closes now, the next page must know that this request has no answer.
    saveNote(id, { ...request, doubtAt: Date.now() });
    runningIds.add(id);
    const reply = await sendMoneyRequest<Fields>(path, { body, timeoutMs: ANSWER_TIMEOUT_MS });
    // A server error with `success: false` is no clear refusal, so ask whether the request is booked.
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

  /**
   * Called when the cashier presses the button. If an earlier request for the same id has no answer, it is
   * sent again instead. If the earlier one is stuck, `find` first asks the server whether it is booked. If it
   * is not, or if nobody can tell, `chooseNextRequest` decides which of the two is sent.
   */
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
 * Chooses the request to send after a stuck one:
 * - If the stuck request can't be booked any more, the wanted request. It keeps its own token, because the
 *   old token may be the reason why the server fails.
 * - If it may still be booked, the wanted request with the old token. So the server books only one of the
 *   two.
 * - If it may still be booked and has another sum or path, the stuck request again. With the old token, the
 *   server could answer the wanted request with the result of the stuck one.
 */
function chooseNextRequest<Note extends RequestNote>(stuck: Note, wanted: Note, isUnbooked: boolean): Note {
  if (isUnbooked && !mayStillBeBooked(stuck)) return wanted;
  const isAlike = stuck.path === wanted.path && stuck.body.amount === wanted.body.amount;
  return isAlike ? reuseTokenOf(stuck, wanted) : stuck;
}

export const mayStillBeBooked = ({ doubtAt = 0 }: RequestNote) =>
  Math.abs(Date.now() - doubtAt) < LATE_BOOKING_MS;

/** Gives the wanted request the token of the stuck one. So it counts as one more try of the stuck request. */
export function reuseTokenOf<Note extends RequestNote>(stuck: RequestNote, wanted: Note): Note {
  const { doubtAt, errors } = stuck;
  const body = { ...wanted.body, client_token: stuck.body.client_token };
  const isChanged = stuck.isChanged || JSON.stringify(body) !== JSON.stringify(stuck.body);
  return { ...wanted, body, doubtAt, errors, isChanged };
}

/** False after no answer, an ended session or a busy server: they say nothing about the request itself. */
function isAnswerAboutRequest({ status, signedOut }: Reply): boolean {
  return status > 0 && !signedOut && status !== 408 && status !== 429;
}

/**
 * If the whole server fails, for example during its restart, an error says nothing about the request either.
 * A server without `/api/health` counts as healthy. Otherwise a request could block its customer for ever.
 */
async function isServerHealthy(): Promise<boolean> {
  const { status } = await askServer('/api/health', { timeoutMs: HEALTH_TIMEOUT_MS });
  return status > 0 && status < 500;
}

function outcomeOfReply(reply: Reply, isRepeat: boolean): SendResult<object>['outcome'] {
  if (reply.answer.success) return 'booked';
  // An earlier try of a repeated request may be booked. Only a clear refusal by the server itself says that
  // it is not.
  const isRefusal = isConclusiveAnswer(reply.status, reply.answer) && isAnswerAboutRequest(reply);
  return isUnanswered(reply) || (isRepeat && !isRefusal) ? 'unanswered' : 'refused';
}

/** `tokenFor` returns the same token while the same request is repeated, and otherwise a new one. */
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
