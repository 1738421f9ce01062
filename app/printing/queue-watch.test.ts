/*
 * Checks when a queue watch starts, how long it lasts, and who hears of its result. The helper's
 * `watch` is replaced by a mock, and the test host collects what was pushed to the page and to
 * support.
 */
import { expect, test, vi } from 'vitest';
import { createTestHost } from '../test-host.ts';
import type { WatchAnswer } from './helper/watch-jobs.ts';
import { createQueueWatch, queueCause } from './queue-watch.ts';

function setUpQueueWatch() {
  const { host, pushed } = createTestHost();
  const watch = vi.fn(async (..._: unknown[]): Promise<WatchAnswer> => ({ ok: true, fate: 'done' }));
  const watchQueue = createQueueWatch(host, { available: () => true, watch });
  const events = () => pushed('pos-debug-event').map(({ details }) => details);
  return { watch, watchQueue, events, problems: () => pushed('print-queue-problem') };
}

test('a print queue has one watch at a time, and a queue on another computer is watched longer', async () => {
  const { watch, watchQueue, events, problems } = setUpQueueWatch();
  // `xp-80` is dropped, because names are compared without case and `XP-80` is already being
  // watched. A name that starts with two backslashes gets 60 s instead of 25 s.
  await Promise.all(['XP-80', 'xp-80', '\\\\office\\XP-80'].map((name) => watchQueue('receipt', name, 0, 5)));
  // The rejected watch must neither reject `watchQueue` nor leave the queue marked as watched, or
  // job 8 would be skipped.
  watch.mockRejectedValueOnce(new Error('broken'));
  await watchQueue('escpos', 'XP-80', 7);
  await watchQueue('escpos', 'XP-80', 8);
  expect(watch.mock.calls).toEqual([
    ['XP-80', 0, 25_000, 5],
    ['\\\\office\\XP-80', 0, 60_000, 5],
    ['XP-80', 7, 25_000, 0],
    ['XP-80', 8, 25_000, 0],
  ]);
  expect([events(), problems()]).toEqual([[], []]);
});

test('an unprinted job is reported to page and support; a broken helper once, to support', async () => {
  const { watch, watchQueue, events, problems } = setUpQueueWatch();
  watch.mockResolvedValueOnce({ ok: false, fate: 'stuck', usb_present: false, usb: [{ port: 'USB002' }] });
  watch.mockResolvedValue({ ok: false, fate: 'helper_failed', error: 'не запустился' });
  // The watches run one after another, since a second one for the same queue would be skipped
  // while the first still runs.
  for (const kind of ['test', 'receipt', 'receipt'] as const) await watchQueue(kind, 'XP-80');
  expect(problems()).toMatchObject([
    { kind: 'test', cause: 'port_absent', printer: 'XP-80', usb_ports: ['USB002'] },
  ]);
  // In the event `kind` is `queue`, so the kind of the print moves to `via`.
  expect(events()).toMatchObject([
    { kind: 'queue', via: 'test', reason: 'port_absent', success: false },
    { kind: 'helper', reason: 'не запустился', success: false },
  ]);
});

// Each row has two problems, and the more urgent one must win. In the last row `offline` comes
// first in the data, but `paper_out` ranks higher.
test.each([
  [{ virtual: true, usb_present: false }, 'virtual'],
  [{ usb_present: false, work_offline: true }, 'port_absent'],
  [{ printer_status: ['paper_out'], job_status: ['paused'] }, 'paused'],
  [{ printer_status: ['offline'], job_status: ['paper_out'] }, 'paper_out'],
])('the printer problem %j has the cause %s', (facts, cause) => {
  expect(queueCause({ ok: false, fate: 'error', ...facts })).toBe(cause);
});
