/*
 * Feeds made-up paused requests and answers to the navigation watcher, on fake timers and without
 * a browser. Each test gets a fresh watcher whose stubs record command names and failed loads, and
 * the tests read the outcome from there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchNavigation } from './navigation.ts';

const url = 'http://shop.test/api/cashier-app/auth-redirect';
const request = { requestId: 'R', networkId: 'N', frameId: 'main', request: { url, headers: {} } };
/**
 * Without a content type the answer still counts as a page, so status 200 ends the load.
 */
const answer = { ...request, responseStatusCode: 200, responseHeaders: [] };

let navigation: ReturnType<typeof watchNavigation>;
let commands: string[];
let failed: unknown[];
let mayLeave: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  commands = [];
  failed = [];
  mayLeave = true;
  navigation = watchNavigation({
    mainFrame: 'main',
    mayOpen: () => true,
    tryCommand: async (method) => void commands.push(method),
    emit(_, event) {
      // Only `navigate` events carry `cancel`; an event without it is a failed load.
      if (!('cancel' in event)) failed.push(event);
      else if (!mayLeave) event.cancel();
    },
  });
});
afterEach(() => void vi.useRealTimers());

test('if the server accepts the request but sends no answer, the load fails after 20 seconds', () => {
  expect(navigation.beginLoad(`${url}?session_id=secret`)).toBe(url);
  // The 20 seconds start with this request, not with `beginLoad`.
  navigation.handlePausedRequest(request as never);
  vi.advanceTimersByTime(19_999);
  expect(failed).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(failed).toMatchObject([{ url, code: 'TimedOut' }]);
  expect(commands).toContain('Page.stopLoading');
});

test('a load is not stopped after the server has answered, or if the page reloads by itself', () => {
  navigation.beginLoad(url);
  navigation.handlePausedRequest(request as never);
  navigation.handlePausedRequest(answer as never);
  vi.advanceTimersByTime(60_000);
  // The answer ended the first load, so this starts a new one, without a time limit because
  // `expectedQuery` is used up.
  navigation.handlePausedRequest(request as never);
  vi.advanceTimersByTime(60_000);
  expect([failed, commands.includes('Page.stopLoading')]).toEqual([[], false]);
});

test("a page can't open an address that is refused, even if the till has opened it before", () => {
  mayLeave = false;
  navigation.beginLoad(`${url}?session_id=secret`);
  // The host is not asked about the first request, which it started itself. The third no longer
  // matches, so it is cancelled with status 204.
  for (const step of [request, answer, { ...request, networkId: 'next' }])
    navigation.handlePausedRequest(step as never);
  expect(commands).toEqual(['Fetch.continueRequest', 'Fetch.continueRequest', 'Fetch.fulfillRequest']);
});
