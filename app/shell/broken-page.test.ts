/*
 * Feeds `watchBrokenPages` with browser events by hand and collects the codes of the failures it
 * reports. Each test starts with the page "page" just opened in the main frame and its document
 * still missing. The timers are fake, so long silences pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchBrokenPages } from './broken-page.ts';

const url = 'http://shop.test/pos';
let emitBrowserEvent: (event: string, details?: object) => void;
let failureCodes: string[];

beforeEach(() => {
  vi.useFakeTimers();
  const listeners = new Map<string, (details: never) => void>();
  failureCodes = [];
  emitBrowserEvent = (event, details = {}) => listeners.get(event)?.(details as never);
  watchBrokenPages({
    tools: { on: (event, _, listener) => void listeners.set(event, listener), send: vi.fn() },
    sessionId: 'S',
    mainFrame: 'main',
    // The page counts as usable whenever it is asked, so the failures in these tests come from
    // missing or refused parts.
    isAlive: async () => true,
    reportFailedLoad: ({ code }) => void failureCodes.push(code),
  });
  emitBrowserEvent('Page.frameNavigated', { frame: { id: 'main', loaderId: 'page', url } });
});
afterEach(() => void vi.useRealTimers());

/**
 * The name starts with "pos-" and the site is the page's own, so this script is needed for
 * selling. The query "?v=1" plays no part in that.
 */
const script = {
  requestId: 'script',
  type: 'Script',
  frameId: 'main',
  request: { url: `${url}-core.js?v=1` },
};

test.each([
  ['pos-core.js', ['HTTP 404']],
  ['statistics.js', []],
])('without its script %s, a page has the failures %j', (name, failures) => {
  emitBrowserEvent('Network.requestWillBeSent', {
    ...script,
    request: { url: `http://shop.test/static/js/${name}` },
  });
  const response = { status: 404, mimeType: 'text/html' };
  emitBrowserEvent('Network.responseReceived', { requestId: 'script', type: 'Script', response });
  expect(failureCodes).toEqual(failures);
});

test('a page fails if no more data comes, but not if it is only slow', () => {
  emitBrowserEvent('Network.requestWillBeSent', script);
  emitBrowserEvent('Network.loadingFinished', { requestId: 'page' });
  // The load takes 75 seconds in all, but each piece of data restarts the wait, so no single
  // silence is long enough to fail it.
  for (let parts = 0; parts < 5; parts += 1) {
    vi.advanceTimersByTime(15_000);
    emitBrowserEvent('Network.dataReceived');
  }
  expect(failureCodes).toEqual([]);
  vi.advanceTimersByTime(20_000);
  expect(failureCodes).toEqual(['TimedOut']);
});

test('a complete page does not fail, and neither does a page that the next one has replaced', () => {
  // The request for the next document ends the watch over the old one. Without it, the cancelled
  // document below would count as half arrived and fail.
  emitBrowserEvent('Network.requestWillBeSent', { ...script, requestId: 'next', type: 'Document' });
  emitBrowserEvent('Network.loadingFailed', {
    requestId: 'page',
    canceled: true,
    errorText: 'net::ERR_ABORTED',
  });
  emitBrowserEvent('Page.frameNavigated', { frame: { id: 'main', loaderId: 'next', url } });
  emitBrowserEvent('Network.loadingFinished', { requestId: 'next' });
  vi.advanceTimersByTime(60_000);
  emitBrowserEvent('Page.loadEventFired');
  // After the load event, further scripts are not tracked, so this one may fail without a report.
  emitBrowserEvent('Network.requestWillBeSent', script);
  emitBrowserEvent('Network.loadingFailed', { requestId: 'script', errorText: 'net::ERR_FAILED' });
  expect(failureCodes).toEqual([]);
});
