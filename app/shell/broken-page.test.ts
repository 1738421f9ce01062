import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchBrokenPages } from './broken-page.ts';

const url = 'http://shop.test/pos';
let tell: (event: string, details?: object) => void;
let failed: string[];

beforeEach(() => {
  vi.useFakeTimers();
  const listeners = new Map<string, (details: never) => void>();
  failed = [];
  tell = (event, details = {}) => listeners.get(event)?.(details as never);
  watchBrokenPages({
    tools: { on: (event, _, listener) => void listeners.set(event, listener), send: vi.fn() },
    sessionId: 'S',
    mainFrame: 'main',
    isAlive: async () => true,
    loadFailed: ({ code }) => void failed.push(code),
  });
  tell('Page.frameNavigated', { frame: { id: 'main', loaderId: 'page', url } });
});
afterEach(() => void vi.useRealTimers());

const script = { requestId: 'script', type: 'Script', frameId: 'main', request: { url: `${url}.js` } };

test('a page whose line falls silent failed, a slow one did not', () => {
  tell('Network.requestWillBeSent', script);
  tell('Network.loadingFinished', { requestId: 'page' });
  for (let parts = 0; parts < 5; parts += 1) {
    vi.advanceTimersByTime(15_000);
    tell('Network.dataReceived');
  }
  expect(failed).toEqual([]);
  vi.advanceTimersByTime(20_000);
  expect(failed).toEqual(['TimedOut']);
});

test('neither a whole page fails nor one that the next has replaced', () => {
  tell('Network.requestWillBeSent', { ...script, requestId: 'next', type: 'Document' });
  tell('Network.loadingFailed', { requestId: 'page', canceled: true, errorText: 'net::ERR_ABORTED' });
  tell('Page.frameNavigated', { frame: { id: 'main', loaderId: 'next', url } });
  tell('Network.loadingFinished', { requestId: 'next' });
  vi.advanceTimersByTime(60_000);
  tell('Page.loadEventFired');
  tell('Network.requestWillBeSent', script);
  tell('Network.loadingFailed', { requestId: 'script', errorText: 'net::ERR_FAILED' });
  expect(failed).toEqual([]);
});
