import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { type Answer, askServer } from '../../../lib/server.ts';
import { ANSWER_TIMEOUT_MS } from '../order.ts';

const TYPING_PAUSE_MS = 250;

/**
 * Call the returned function with the field's text at every change. It asks the server when the cashier stops
 * typing, and shows only the answer to the last text. An empty text ends the search.
 */
export function createTypedSearch<Fields>(
  path: string,
  show: (answer: Answer<Fields>) => void,
): (text: string) => void {
  const nextSearch = createLatestTracker();
  return (text) => {
    const isLatest = nextSearch();
    if (!text) return;
    setTimeout(async () => {
      if (!isLatest()) return;
      const reply = await askServer<Fields>(`${path}?q=${encodeURIComponent(text)}`, {
        timeoutMs: ANSWER_TIMEOUT_MS,
        signal: isLatest.signal,
      });
      if (isLatest() && !reply.failure) show(reply.answer);
    }, TYPING_PAUSE_MS);
  };
}
