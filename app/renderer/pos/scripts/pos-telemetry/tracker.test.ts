/*
 * Tests the tracker on a fake page where `fetch` records each event instead of sending it. The
 * tests move the timers and the online flag by hand, then compare the recorded events with the
 * rules for repeats, buffering, till details and connection errors.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fakePage, restorePage } from '../../lib/fake-page.ts';
import { startTracker } from './tracker.ts';

afterEach(restorePage);

function startTestTracker(desktop: boolean) {
  const sent: { event_type: string; details: object }[] = [];
  const noteError = vi.fn();
  const bridge = { getAppVersion: async () => '3.1.4' };
  const page = fakePage({
    posConn: { noteError },
    ...(desktop && { DesktopBridge: bridge }),
    fetch: vi.fn(async (_: string, { body }: { body: string }) => {
      // `sendEvent` reaches `fetch` before its first `await`, so a test may read `sent` straight
      // after `track`.
      sent.push(JSON.parse(body));
      return new Response();
    }),
  });
  return { page, sent, noteError, tracker: startTracker() };
}

test('an equal event is sent once in 30 seconds, with the program version and the search mode', async () => {
  const { tracker, sent, page } = startTestTracker(true);
  // Lets the promise of `getAppVersion` settle. Otherwise the first event would have no
  // `desktop_version`.
  await vi.advanceTimersByTimeAsync(0);
  page.storage.set('localSearchMode', 'true');
  tracker.track('pos.scan', { code: 1 });
  tracker.track('pos.scan', { code: 1 });
  tracker.track('pos.scan', { code: 2, local_search: false });
  // Exactly 30 seconds is no longer a repeat, because the tracker compares with `<`.
  await vi.advanceTimersByTimeAsync(30_000);
  tracker.track('pos.scan', { code: 1 });
  expect(sent.map((event) => event.details)).toEqual([
    { code: 1, desktop_version: '3.1.4', local_search: true },
    { code: 2, desktop_version: '3.1.4', local_search: false },
    { code: 1, desktop_version: '3.1.4', local_search: true },
  ]);
  page.storage.set('posDebugDisabled', '1');
  tracker.track('pos.other');
  expect(sent).toHaveLength(3);
});

test('while the till is offline, the first twenty events wait for the connection', async () => {
  const { tracker, sent } = startTestTracker(true);
  vi.stubGlobal('isOnline', false);
  // The different counts keep the events from being dropped as repeats. Counts 0 to 19 fill the
  // buffer, and 20 to 24 are lost.
  for (let count = 0; count < 25; count += 1) tracker.track('pos.event', { count });
  tracker.flush();
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent).toEqual([]);
  vi.stubGlobal('isOnline', true);
  tracker.flush();
  tracker.flush();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent.map((event) => event.details)).toHaveLength(20);
});

test('an ordinary browser sends events although the server seems offline, and adds no program details', () => {
  const { tracker, sent } = startTestTracker(false);
  vi.stubGlobal('isOnline', false);
  tracker.track('pos.event');
  expect(sent.map((event) => event.details)).toEqual([{}]);
});

test('each sync error is noted as a possible cause of a lost connection, unless the server had answered', () => {
  const { tracker, noteError, sent } = startTestTracker(true);
  // Errors are noted before the check for repeats, so three equal ones give three notes but one
  // sent event.
  for (let count = 0; count < 3; count += 1) tracker.track('pos.sync.timeout', { error: 'slow' });
  tracker.track('pos.sync.failed', { stage: 'offline_sales_rejected', error: 'no' });
  expect(noteError).toHaveBeenCalledTimes(3);
  expect(sent).toHaveLength(2);
});
