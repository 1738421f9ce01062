/*
 * Feeds a connectivity log with observations and errors while the clock is moved by hand, then
 * checks what it stores and sends. The tests get their log from `startLog`, whose fake server
 * keeps the posted batches in `sent`; `peek` shows the open episode and the queue of ended ones.
 * Storage outlives a log, so starting a second one imitates a reload.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fakePage, restorePage } from '../../lib/fake-page.ts';
import { startConnectivityLog } from './connectivity-log.ts';

afterEach(restorePage);

/**
 * The async variant also lets promises settle between timers, so the replies to `fetch` are
 * handled.
 */
const advanceSeconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

/** Without `answer` the server confirms every episode. */
function startLog(answer?: () => Response) {
  const sent: { id: string; end_kind: string }[][] = [];
  const page = fakePage({
    fetch: vi.fn(async (_: string, { body }: { body: string }) => {
      const { episodes } = JSON.parse(body);
      sent.push(episodes);
      // An `answer` that returns undefined falls through to the confirmation, so a test can change
      // the server's mind midway.
      return (
        answer?.() ?? Response.json({ ok: true, accepted: episodes.map(({ id }: { id: string }) => id) })
      );
    }),
  });
  return { page, sent, log: startConnectivityLog() };
}

test('a lost connection is recorded, sent when the till is online again, and deleted when it is confirmed', async () => {
  const { log, sent } = startLog();
  log.observe(true);
  log.observe(false);
  await advanceSeconds(300);
  log.observe(true);
  expect(log.peek()).toMatchObject({ open: null, queue: [{ end_kind: 'online', unknown_tail_ms: null }] });
  await advanceSeconds(2);
  expect(sent).toHaveLength(1);
  expect(log.peek().queue).toEqual([]);

  log.observe(false);
  // Less than a second offline leaves no episode, unlike the 300 seconds above.
  await advanceSeconds(0.9);
  log.observe(true);
  expect(log.peek().queue).toEqual([]);
});

test('an offline episode continues after the page was reloaded', async () => {
  const { log } = startLog();
  log.observe(false);
  const { id } = log.peek().open!;
  await advanceSeconds(60);
  const reloaded = startConnectivityLog();
  reloaded.observe(false);
  expect(reloaded.peek().open).toMatchObject({ id, reloaded: true });
  reloaded.observe(true);
  expect(reloaded.peek().queue).toMatchObject([{ id, end_kind: 'reload' }]);
});

test('if the till is switched off while offline, the episode ends with its last heartbeat', async () => {
  const { log } = startLog();
  log.observe(false);
  await advanceSeconds(30);
  const { id, last_alive_at } = log.peek().open!;
  const night = 12 * 3600_000;
  // Moves the clock without firing timers, so no heartbeat runs during these 12 hours and they
  // become the unknown tail.
  vi.setSystemTime(last_alive_at + night);
  const morning = startConnectivityLog();
  morning.observe(false);
  const closedEpisode = { id, end_kind: 'unknown', ended_at: last_alive_at, unknown_tail_ms: night };
  expect(morning.peek()).toMatchObject({ queue: [closedEpisode], open: { started_on_load: true } });
});

test('an episode contains its possible causes: a missing network, and errors shortly before or during it', async () => {
  const { log, page } = startLog();
  log.observe(true);
  // This error comes 160 seconds before the loss and is left out; the next comes 60 seconds before
  // it and counts, which makes two with the timeout.
  log.noteError({ error: 'too old' });
  await advanceSeconds(100);
  log.noteError({ error: 'x'.repeat(400) });
  await advanceSeconds(60);
  page.setNetwork(false);
  log.observe(false);
  log.noteError({ error: 'timeout' });
  await advanceSeconds(30);
  page.setNetwork(true);
  log.observe(true);
  expect(log.peek().queue).toMatchObject([
    {
      first_error: 'x'.repeat(150),
      last_error: 'timeout',
      errors_n: 2,
      os_offline_seen: true,
      os_offline_ms: 30_000,
    },
  ]);
});

test('the queue is sent in batches, and keeps its episodes if the server refuses them', async () => {
  let isServerRefusing = true;
  const { log, sent, page } = startLog(() =>
    isServerRefusing ? Response.json({ ok: false }) : (undefined as never),
  );
  const queue = Array.from({ length: 45 }, (_, index) => ({ id: `e${index}`, ended_at: Date.now() }));
  // Stored after the log has started, so this also checks that the log picks up a queue it didn't
  // write itself.
  page.storage.set('posConn.queue', JSON.stringify(queue));
  log.observe(true);
  await advanceSeconds(2);
  expect([sent.length, log.peek().queue.length]).toEqual([1, 45]);
  isServerRefusing = false;
  await advanceSeconds(61);
  // Skips the refused batch; the 45 episodes then leave as 20, 20 and 5.
  expect(sent.slice(1).map((batch) => batch.length)).toEqual([20, 20, 5]);
  expect(log.peek().queue).toEqual([]);

  page.storage.set('posDebugDisabled', '1');
  log.observe(false);
  expect(log.peek().open).toBeNull();
});
