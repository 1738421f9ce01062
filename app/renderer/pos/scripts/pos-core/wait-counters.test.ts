/*
 * Tests the flags and the waiting counters against a fake page with its own storage and clock.
 * Each test first loads the scripts with the globals and stored values it needs, then moves the
 * clock or passes in errors and looks at what reached the mocks. The page is restored after each
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fakePage, restorePage } from '../../lib/fake-page.ts';

afterEach(restorePage);

/** The scripts read the storage while they load, so each test loads them again. */
async function loadScripts(globals: Record<string, unknown> = {}, stored: Record<string, string> = {}) {
  // The page and its stored values must be ready before the imports below, which already read
  // them.
  const page = fakePage(globals);
  for (const [key, value] of Object.entries(stored)) page.storage.set(key, value);
  return { page, ...(await import('./flags.ts')), ...(await import('./wait-counters.ts')) };
}

test('a behaviour is on unless the server has switched it off, also right after a reload', async () => {
  const { posFlag, posApplyFlags } = await loadScripts(
    { POS_FLAGS: { b: false } },
    { posFlags: '{"a":false}' },
  );
  // The stored flags win over `POS_FLAGS`, so "b" stays on here.
  expect([posFlag('a'), posFlag('b')]).toEqual([false, true]);
  posApplyFlags({ a: 0, b: 'false', c: '0', d: null, e: 'off', f: '' });
  // Only 0, "false" and "0" switch a flag off; "g" was never named and is on.
  expect([...'abcdefg'].filter(posFlag)).toEqual(['d', 'e', 'f', 'g']);
  for (const nothing of [undefined, 'text', ['a']]) posApplyFlags(nothing);
  expect(posFlag('a')).toBe(false);
  // An empty record is valid, unlike the values above, and clears the earlier switches.
  posApplyFlags({});
  expect(posFlag('a')).toBe(true);
});

test('the counters of a day are sent in a few events, also the last ones before midnight', async () => {
  const posDebugTrack = vi.fn();
  const { posWaitNote, startSendingCounters, posApplyFlags } = await loadScripts({ posDebugTrack });
  startSendingCounters();
  posWaitNote(['scan_n', 'scan_t100', '']);
  posWaitNote('scan_n');
  // Both the first sending at 120,000 ms and the repeated one at 600,000 ms fall into this span.
  // The second finds nothing new, hence one event.
  await vi.advanceTimersByTimeAsync(600_000);
  const firstSummary = { day: '2026-12-21', scan_n: 2, scan_t100: 1, register: '', online: true };
  expect(posDebugTrack.mock.calls).toEqual([['pos.conn.wait_summary', firstSummary]]);

  vi.setSystemTime(new Date('2026-12-21T23:58:00'));
  posWaitNote('scan_n');
  vi.setSystemTime(new Date('2026-12-22T00:05:00'));
  // The first count of the new day sends the old day's counters, with `scan_n` at 2 + 1 = 3.
  posWaitNote('sale_local');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(posDebugTrack.mock.calls.slice(1).map(([, details]) => details)).toEqual([
    { ...firstSummary, scan_n: 3 },
    { day: '2026-12-22', sale_local: 1, register: '', online: true },
  ]);

  posApplyFlags({ conn_metrics: false });
  posWaitNote('scan_n');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(posDebugTrack).toHaveBeenCalledTimes(3);
});

test('the host checks the connection only after a request without an answer', async () => {
  const connDoubt = vi.fn(async () => ({ probed: true }));
  const { posConnDoubt, posNetErrKind } = await loadScripts({ DesktopBridge: { connDoubt } });
  const errors = [
    new DOMException('', 'AbortError'),
    new TypeError('Failed to fetch'),
    new SyntaxError('JSON'),
    new Error('HTTP 401'),
    undefined,
  ];
  expect(errors.map(posNetErrKind)).toEqual(['to', 'net', 'parse', 'http', 'oth']);
  for (const error of errors) posConnDoubt(error, 'scan');
  // Just the time-out and the failed fetch reach the host.
  expect(connDoubt.mock.calls).toEqual([['scan'], ['scan']]);
});
