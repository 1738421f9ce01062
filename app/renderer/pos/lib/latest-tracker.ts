/** Tells whether this request is still the last one. Its `signal` ends the request when it no longer is. */
export interface LatestCheck {
  (): boolean;
  signal: AbortSignal;
}

/**
 * Answers can come in another order than their requests, but only the answer to the last request counts. Call
 * the returned function at each request. It returns a second function, which later tells whether this request
 * is still the last one. To ignore all awaited answers, call the first function without a request.
 *
 * Pass the `signal` to `askServer` if the request changes nothing on the server. A browser has only six
 * connections to a server, so a sale would have to wait for answers that nobody needs any more.
 */
export function createLatestTracker(): () => LatestCheck {
  let last: AbortController | undefined;
  return () => {
    last?.abort();
    last = new AbortController();
    const { signal } = last;
    return Object.assign(() => !signal.aborted, { signal });
  };
}
