/**
 * Requests that move money and whose answer has not come. The server may have booked such a one, so it is written
 * down before it leaves, and repeated word for word, token included, until the server says yes or no. One that a server
 * which is otherwise well answers again and again without taking it is stuck (`isStuck`): it is still repeated, but
 * makes room for whatever the cashier wants in its place.
 */
import { isShopsWord, type Loose } from '../../../records/result.ts';
import { isStuck } from '../../../records/sale.ts';
import { keptNotes } from './kept-notes.ts';
import { isUnanswered } from './reply.ts';
import { type Answer, askMoney, askServer, DOUBT_MS, type Reply } from './server.ts';

export { isUnanswered };

const SILENCE_MS = 30_000;
const REPEAT_MS = 10_000;
const HEALTH_MS = 5000;

export interface Note {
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

export type Sent<Fields, Own extends Note = Note> = Reply<Fields> & {
  outcome: 'booked' | 'refused' | 'unanswered';
  isRepeat: boolean;
  /** The request that the outcome is about: after a press, perhaps an earlier one. */
  note: Own;
};

/** As the server would have answered; false when it has not booked the request, and null when that can't be learnt. */
export type Found<Fields> = Answer<Fields> | false | null;
type Find<Own, Fields> = (request: Own) => Promise<Found<Fields>>;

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
    kept.change((notes) => [...notes.filter((other) => other.id !== id), ...(note ? [note as Loose] : [])]);
    own.delete(id);
    // What the storage has taken, another tab of the browser may settle.
    if (note && JSON.stringify(waiting(id)) !== JSON.stringify(note)) own.set(id, note);
  }

  function repeatLater(): void {
    clearTimeout(timer);
    if (!repeat || all().length === 0) return;
    timer = setTimeout(() => {
      for (const note of all()) if (!running.has(note.id)) repeat(note);
      repeatLater();
    }, REPEAT_MS);
  }

  async function send<Fields>(request: Own, find?: Find<Own, Fields>): Promise<Sent<Fields, Own>> {
    const { id, path, body, errors = 0 } = request;
    const isRepeat = waiting(id) !== undefined;
    // Should the page die now, the next one must not take it for answered.
    write(id, { ...request, doubtAt: Date.now() });
    running.add(id);
    const reply = await askMoney<Fields>(path, { body, timeoutMs: SILENCE_MS });
    // A server that says no because it has failed may have booked the request before that.
    if (find && reply.status >= 500 && reply.answer.success === false) {
      const found = await find(request);
      if (found !== false) reply.answer = found ?? {};
    }
    const outcome = outcomeOf(reply, isRepeat);
    const isItsFault = outcome === 'unanswered' && isAboutRequest(reply) && (await isServerWell());
    running.delete(id);
    const note = {
      ...request,
      ...(isItsFault && { errors: errors + 1 }),
      ...((reply.status === 0 || reply.status > 500) && { doubtAt: Date.now() }),
    };
    write(id, outcome === 'unanswered' ? note : null);
    if (outcome === 'unanswered') repeatLater();
    return { ...reply, outcome, isRepeat, note };
  }

  /** For the cashier's press: what is in doubt goes first. Before anything replaces a stuck request, the shop is asked. */
  async function press<Fields>(wanted: Own, find: Find<Own, Fields>): Promise<Sent<Fields, Own>> {
    const { id } = wanted;
    const earlier = waiting(id);
    if (!earlier || !isStuck(earlier)) return send(earlier ?? wanted, find);
    running.add(id);
    const found = await find(earlier);
    running.delete(id);
    if (!found) return send(inPlaceOf(earlier, wanted, found === false), find);
    write(id, null);
    const reply = { ok: true, status: 200, answer: found, failure: null, signedOut: false };
    return { ...reply, outcome: 'booked', isRepeat: true, note: earlier };
  }

  return {
    send,
    press,
    all,
    waiting,
    isRunning: (id: number) => running.has(id),
    repeatLater,
    forget: (id: number) => write(id, null),
  };
}

/**
 * A request has a token of its own only where the stuck one is not booked, and will not be: the old token may be what the
 * server fails over. Else they share one, so that only one of them is booked. Under the token of another sum or another
 * step the server might answer for that, so there the stuck one goes again.
 */
function inPlaceOf<Own extends Note>(stuck: Own, wanted: Own, isUnbooked: boolean): Own {
  if (isUnbooked && !mayBeBookedYet(stuck)) return wanted;
  const isAlike = stuck.path === wanted.path && stuck.body.amount === wanted.body.amount;
  return isAlike ? withTokenOf(stuck, wanted) : stuck;
}

export const mayBeBookedYet = ({ doubtAt = 0 }: Note) => Math.abs(Date.now() - doubtAt) < DOUBT_MS;

/** Under the same token it counts as one more try of the stuck request. */
export function withTokenOf<Own extends Note>(stuck: Note, wanted: Own): Own {
  const { doubtAt, errors } = stuck;
  const body = { ...wanted.body, client_token: stuck.body.client_token };
  const isChanged = stuck.isChanged || JSON.stringify(body) !== JSON.stringify(stuck.body);
  return { ...wanted, body, doubtAt, errors, isChanged };
}

/** Silence, an ended session and a busy server say nothing about the request itself. */
function isAboutRequest({ status, signedOut }: Reply): boolean {
  return status > 0 && !signedOut && status !== 408 && status !== 429;
}

/**
 * What fails while the whole server does, such as at its restart, says nothing about the request either. Any other answer
 * will do: a server without this page must not hold a customer for ever.
 */
async function isServerWell(): Promise<boolean> {
  const { status } = await askServer('/api/health', { timeoutMs: HEALTH_MS });
  return status > 0 && status < 500;
}

function outcomeOf(reply: Reply, isRepeat: boolean): Sent<object>['outcome'] {
  if (reply.answer.success) return 'booked';
  // Only a no of the shop itself, and not of a server in trouble, says something about the attempt before this one.
  const isNo = isShopsWord(reply.status, reply.answer) && isAboutRequest(reply);
  return isUnanswered(reply) || (isRepeat && !isNo) ? 'unanswered' : 'refused';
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
