import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchNavigation } from './navigation.ts';

const url = 'http://shop.test/api/cashier-app/auth-redirect';
const request = { requestId: 'R', networkId: 'N', frameId: 'main', request: { url, headers: {} } };
const answer = { ...request, responseStatusCode: 200, responseHeaders: [] };

let page: ReturnType<typeof watchNavigation>;
let orders: string[];
let failed: unknown[];
let mayLeave: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  orders = [];
  failed = [];
  mayLeave = true;
  page = watchNavigation({
    mainFrame: 'main',
    mayOpen: () => true,
    order: async (method) => void orders.push(method),
    emit(_, event) {
      if (!('cancel' in event)) failed.push(event);
      else if (!mayLeave) event.cancel();
    },
  });
});
afterEach(() => void vi.useRealTimers());

test('a server that takes the request and says nothing holds the cashier for 20 seconds', () => {
  expect(page.begin(`${url}?session_id=secret`)).toBe(url);
  page.paused(request as never);
  vi.advanceTimersByTime(19_999);
  expect(failed).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(failed).toMatchObject([{ url, code: 'TimedOut' }]);
  expect(orders).toContain('Page.stopLoading');
});

test('a page that has been answered, or reloads by itself, is never stopped', () => {
  page.begin(url);
  page.paused(request as never);
  page.paused(answer as never);
  vi.advanceTimersByTime(60_000);
  page.paused(request as never);
  vi.advanceTimersByTime(60_000);
  expect([failed, orders.includes('Page.stopLoading')]).toEqual([[], false]);
});

test('a page that may not leave stays, also where the till itself has opened the same address before', () => {
  mayLeave = false;
  page.begin(`${url}?session_id=secret`);
  for (const step of [request, answer, { ...request, networkId: 'next' }]) page.paused(step as never);
  expect(orders).toEqual(['Fetch.continueRequest', 'Fetch.continueRequest', 'Fetch.fulfillRequest']);
});
