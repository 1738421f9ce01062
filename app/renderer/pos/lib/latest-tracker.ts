/**
 * Answers can come in another order than their requests, but only the answer to the last request counts. Call
 * the returned function at each request. It returns a second function, which later tells whether this request
 * is still the last one. To ignore all awaited answers, call the first function without a request.
 */
export function createLatestTracker(): () => () => boolean {
  let lastNumber = 0;
  return () => {
    const ownNumber = ++lastNumber;
    return () => ownNumber === lastNumber;
  };
}
