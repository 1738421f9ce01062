/** The types of `askServer`, for code that gets it as an argument and must work without a page. */

/** As `timeoutMs`: the till sets no time limit, so the request waits as long as the browser does. */
export const NO_TIMEOUT = Number.POSITIVE_INFINITY;

/** The notice when a reply is `signedOut`. */
export const SIGNED_OUT = 'Сессия кассира истекла — перезайдите: Доп. функции, Выход';

/** Milliseconds after sending. Until then a slow server may still book a request that got no answer. */
export const LATE_BOOKING_MS = 60_000;

export interface RequestOptions {
  /** By default POST with a body, and GET without. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  body?: object;
  /** For a request that needs the content type of JSON although it has no body. */
  asJson?: boolean;
  /** The time limit for the whole answer, with its body. */
  timeoutMs?: number;
  /** Cancels the request. Only for requests that change nothing on the server. See `latest-tracker.ts`. */
  signal?: AbortSignal;
  /** False if a failure must not count in `posNetFailAt`, the time of the last failed request. */
  notesFailure?: boolean;
}

/** Any field may be missing. */
export type Answer<Fields = object> = Partial<Fields> & { success?: boolean; error?: string };

export interface Reply<Fields = object> {
  /** True if the status is a success and the answer could be read. The answer can still be a refusal. */
  ok: boolean;
  /** 0 if no complete answer came. */
  status: number;
  /** The server's answer, with any status. Empty after a failure. */
  answer: Answer<Fields>;
  /**
   * Why there is no usable answer: it took too long (`AbortError`), there was no connection (`TypeError`), it
   * was no JSON object (`SyntaxError`), or the request was cancelled (`Error`). The server may have done the
   * work all the same.
   */
  failure: Error | null;
  /** True if the session has ended: the server says so, or it has sent its sign-in page instead. */
  signedOut: boolean;
}

export type AskServer = <Fields = object>(path: string, options?: RequestOptions) => Promise<Reply<Fields>>;

/**
 * True if the till can't know what the server did. With a status of 500 or more, an answer counts only if it
 * has the field `success`: otherwise it may come from a proxy, even if it is JSON.
 */
export function isUnanswered({ failure, status, answer }: Reply): boolean {
  return Boolean(failure) || (status >= 500 && typeof answer.success !== 'boolean');
}

/** Like `isUnanswered`, but for refunds and parked receipts: a status 500 with an error text is a refusal. */
export function isInconclusiveReply(reply: Reply): boolean {
  return isUnanswered(reply) && !(reply.status === 500 && reply.answer.error);
}
