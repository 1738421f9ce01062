/** The one way in which a page asks the shop server for JSON. */
import { isRecord } from './storage.ts';

/** A cashier with a customer before her waits no longer, unless the request says so. */
export const FETCH_TIMEOUT_MS = 1000;
/** For a request that waits as long as the browser does. */
export const NO_TIMEOUT = Number.POSITIVE_INFINITY;

export interface Question {
  /** POST where there is a body, else GET. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  body?: object;
  /** For the whole answer: a body that stalls is no answer either. */
  timeoutMs?: number;
  /** False keeps a failure out of `posNetFailAt`, by which a sale tells whether the line had warned before. */
  noted?: boolean;
}

/** The server may leave out any field. */
export type Answer<Fields = object> = Partial<Fields> & { success?: boolean; error?: string };

export interface Reply<Fields = object> {
  /** A status of success with an answer that could be read. The answer itself may still refuse. */
  ok: boolean;
  /** 0 when no whole answer came. */
  status: number;
  /** Whatever the status; empty after a failure. */
  answer: Answer<Fields>;
  /**
   * Why there is no answer, in the kinds of `posNetErrKind`: too late (an `AbortError`), no line (`TypeError`),
   * no JSON record (`SyntaxError`). The server may have done the work all the same.
   */
  failure: Error | null;
  /** The session has ended: the server says so, or has sent its sign-in page instead. */
  signedOut: boolean;
}

/** Never throws. */
export async function askServer<Fields = object>(
  path: string,
  { body, method = body ? 'POST' : 'GET', timeoutMs, noted = true }: Question = {},
): Promise<Reply<Fields>> {
  const cancel = new AbortController();
  const timer =
    timeoutMs === NO_TIMEOUT ? undefined : setTimeout(() => cancel.abort(), timeoutMs || FETCH_TIMEOUT_MS);
  try {
    const response = await fetch(path, {
      method,
      signal: cancel.signal,
      ...(body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
    });
    return replyOf(response, await response.text());
  } catch (error) {
    if (noted) window.posNetFailAt = Date.now();
    return { ok: false, status: 0, answer: {}, failure: error as Error, signedOut: false };
  } finally {
    clearTimeout(timer);
  }
}

function replyOf<Fields>({ ok, status, redirected, url }: Response, text: string): Reply<Fields> {
  const signedOut = status === 401 || (redirected && new URL(url).pathname.endsWith('/login'));
  const answer = parse(text);
  if (isRecord(answer)) return { ok, status, answer: answer as Answer<Fields>, failure: null, signedOut };
  return { ok: false, status, answer: {}, failure: new SyntaxError('ответ не читается'), signedOut };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Why a reply is not `ok`, for the log and for `posNetErrKind`. */
export function troubleOf({ failure, status }: Pick<Reply, 'failure' | 'status'>): Error {
  return failure ?? new Error(`HTTP ${status}`);
}

export function isTimedOut({ failure }: Pick<Reply, 'failure'>): boolean {
  return failure?.name === 'AbortError';
}
