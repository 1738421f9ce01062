/*
 * Checks `fetchUpdateManifest` against a fake clock and servers that answer after a chosen delay.
 * It measures which server wins, how many are asked and how long the check takes.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { HttpOptions, ServerAnswer } from '../host.ts';
import { fetchUpdateManifest } from './channel.ts';

const NEVER = Number.POSITIVE_INFINITY;

afterEach(() => void vi.useRealTimers());

// In the third row, the first request fails at 10,000 ms. The second server was asked at 2000 ms
// and needs 9000 ms, so its answer is there at 11,000 ms.
test.each([
  ['the first answers at once', [100, 100], { from: '0', asked: 1, ms: 100 }],
  ['the first is slow, and still counts', [9000, 100], { from: '0', asked: 2, ms: 9000 }],
  ['the first is silent and the second slow', [NEVER, 9000], { from: '1', asked: 2, ms: 11_000 }],
  ['all are silent', [NEVER, NEVER, NEVER], { from: undefined, asked: 3, ms: 12_000 }],
])('the update check ends before the start-up page stops waiting: %s', async (_, delays, outcome) => {
  vi.useFakeTimers({ now: 0 });
  const httpRequest = vi.fn((url: string, { timeout = 0 }: HttpOptions = {}) => {
    // The bases are the indexes of `delays`, so an address such as `0/renderer-latest.json` tells
    // which delay applies.
    const [version] = url.split('/');
    return new Promise<ServerAnswer>((resolve, reject) => {
      const delay = delays[Number(version)]!;
      if (delay < timeout) setTimeout(resolve, delay, { version });
      else setTimeout(reject, timeout, new Error('Request timeout'));
    });
  });
  const fetched = fetchUpdateManifest({ httpRequest }, Object.keys(delays), 'renderer-latest.json').then(
    (manifest) => ({ from: manifest?.version, ms: Date.now() }),
  );
  await vi.runAllTimersAsync();
  expect({ ...(await fetched), asked: httpRequest.mock.calls.length }).toEqual(outcome);
});
