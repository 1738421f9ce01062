/** What `askServer` takes and gives, for code that is handed it and knows no page. */

/** For a request that waits as long as the browser does. */
export const NO_TIMEOUT = Number.POSITIVE_INFINITY;

/** So long after its request a slow server may still book what nobody has heard the end of. */
export const LATE_BOOKING_MS = 60_000;

export interface RequestOptions {
  /** POST where there is a body, else GET. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  body?: object;
  /** For the whole answer: a body that stalls is no answer either. */
  timeoutMs?: number;
  /** False keeps a failure out of `posNetFailAt`, by which a sale tells whether the line had warned before. */
  notesFailure?: boolean;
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

export type AskServer = <Fields = object>(path: string, question?: RequestOptions) => Promise<Reply<Fields>>;

/** Neither done nor refused, as far as the till knows. A proxy's error may well be JSON. */
export function isUnanswered({ failure, status, answer }: Reply): boolean {
  return Boolean(failure) || (status >= 500 && typeof answer.success !== 'boolean');
}

/** Of a refund or a held receipt, as of a sale, a 500 with a reason is the shop's refusal. */
export function isInconclusiveReply(reply: Reply): boolean {
  return isUnanswered(reply) && !(reply.status === 500 && reply.answer.error);
}
