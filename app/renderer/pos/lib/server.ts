/** Requests of the POS page to the server, with answers in JSON. */
import { isRecord } from '../../../records/result.ts';
import { isDesktop } from './context.ts';
import { type Answer, LATE_BOOKING_MS, NO_TIMEOUT, type Reply, type RequestOptions } from './reply.ts';

export { type Answer, LATE_BOOKING_MS, NO_TIMEOUT, type Reply, type RequestOptions };

/** The usual time limit. It is short because a customer is waiting, and the program has data of its own. */
const FETCH_TIMEOUT_MS = 1000;
/** A browser waits at least this long, because it has only the server's data. */
export const BROWSER_TIMEOUT_MS = 10_000;

/** How long a request may take if the program would wait for `timeoutMs`. */
export function answerLimit(timeoutMs = 0): number {
  return Math.max(timeoutMs || FETCH_TIMEOUT_MS, isDesktop() ? 0 : BROWSER_TIMEOUT_MS);
}

/** Never throws. If no usable answer comes, the reply has a `failure`. */
export async function askServer<Fields = object>(
  path: string,
  {
    body,
    method = body ? 'POST' : 'GET',
    timeoutMs,
    signal,
    notesFailure = true,
    asJson,
  }: RequestOptions = {},
): Promise<Reply<Fields>> {
  const cancel = new AbortController();
  const limitMs = answerLimit(timeoutMs);
  const timer = limitMs === NO_TIMEOUT ? undefined : setTimeout(() => cancel.abort(), limitMs);
  // With its own error, nobody takes this for a slow or lost connection.
  const endUnneeded = () => cancel.abort(new Error('the answer is no longer needed'));
  signal?.addEventListener('abort', endUnneeded);
  if (signal?.aborted) endUnneeded();
  try {
    const response = await fetch(path, {
      method,
      signal: cancel.signal,
      // Some answers contain the keys of card terminals. The browser must not write them to its files.
      cache: 'no-store',
      ...((body || asJson) && { headers: { 'Content-Type': 'application/json' } }),
      ...(body && { body: JSON.stringify(body) }),
    });
    const reply: Reply<Fields> = readReply(response, await response.text());
    // A browser can't sell without a session. The check of the shift locks the page and offers to sign in
    // again. This would lose an open receipt. So with goods on the receipt, only their sale starts the check.
    if (reply.signedOut && !isDesktop() && !window.cart?.length) window.checkCurrentShift?.({ quiet: true });
    return reply;
  } catch (error) {
    if (notesFailure && !signal?.aborted) window.posNetFailAt = Date.now();
    return { ok: false, status: 0, answer: {}, failure: error as Error, signedOut: false };
  } finally {
    clearTimeout(timer);
  }
}

/**
 * For a request about money with an id by which the server recognises a repeat. The browser may have sent the
 * request twice by itself, and the page gets only the second answer. If that is a server error, the first
 * request may be booked. So the request is sent again, and the new answer counts.
 */
export async function sendMoneyRequest<Fields>(
  path: string,
  options: RequestOptions,
): Promise<Reply<Fields>> {
  const reply = await askServer<Fields>(path, options);
  return reply.status >= 500 && !reply.failure ? askServer<Fields>(path, options) : reply;
}

function readReply<Fields>({ ok, status, redirected, url }: Response, text: string): Reply<Fields> {
  const signedOut = status === 401 || (redirected && new URL(url).pathname.endsWith('/login'));
  const answer = parseJson(text);
  if (isRecord(answer)) return { ok, status, answer: answer as Answer<Fields>, failure: null, signedOut };
  return { ok: false, status, answer: {}, failure: new SyntaxError('ответ не читается'), signedOut };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The reason why a reply is not `ok`, for the log and for `posNetErrKind`. */
export function replyError({ failure, status }: Pick<Reply, 'failure' | 'status'>): Error {
  return failure ?? new Error(`HTTP ${status}`);
}

export function isTimedOut({ failure }: Pick<Reply, 'failure'>): boolean {
  return failure?.name === 'AbortError';
}
