import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Automaton, startingAutomaton } from './automaton.ts';
import { CONN_PARAM_DEFAULTS } from './conn-params.ts';
import { createProbeLoop, type ProbeLoop } from './probe-loop.ts';

let conn: Automaton;
let loop: ProbeLoop;
/** When each probe began, in seconds; how long it takes and how it ends is up to the test. */
let probeTimes: number[];
let answerProbe: () => Promise<boolean>;

beforeEach(() => {
  vi.useFakeTimers();
  const start = Date.now();
  probeTimes = [];
  answerProbe = async () => true;
  conn = startingAutomaton({ isOnline: true });
  loop = createProbeLoop(
    conn,
    () => {
      probeTimes.push((Date.now() - start) / 1000);
      return answerProbe();
    },
    async () => {},
  );
  loop.scheduleConnProbe(10_000);
});

afterEach(() => {
  vi.useRealTimers();
});

function resolveAfter<T>(ms: number, result: T): Promise<T> {
  return new Promise((resolve) => setTimeout(resolve, ms, result));
}

it('counts the step from the start of a probe, and never runs two at once', async () => {
  answerProbe = () => resolveAfter(50, true);
  await vi.advanceTimersByTimeAsync(30_100);
  expect(probeTimes).toEqual([10, 20, 30]);

  conn.params = { ...CONN_PARAM_DEFAULTS, fail_step_ms: 3_000 };
  answerProbe = () => resolveAfter(3_000, false);
  await vi.advanceTimersByTimeAsync(16_500);
  expect(probeTimes.slice(3)).toEqual([40, 43.25, 46.5]);
});

it('goes on after a probe that throws, which counts as failed', async () => {
  answerProbe = () => Promise.reject(new Error('broken'));
  await vi.advanceTimersByTimeAsync(40_000);
  expect(probeTimes).toEqual([10, 20, 30, 40]);
  expect(conn.host.isOnline).toBe(false);
});

it('gives everybody who asks meanwhile the same probe and counts one vote', async () => {
  answerProbe = () => resolveAfter(100, false);
  const [first, second] = [loop.runConnProbe(), loop.runConnProbe()];
  await vi.advanceTimersByTimeAsync(100);
  expect(await first).toBe(await second);
  expect(conn.consecutiveConnectionFailures).toBe(1);
});

it('wakes from a long step when a page found the link in doubt', async () => {
  conn.params = { ...CONN_PARAM_DEFAULTS, fail_step_ms: 3_000, base_step_ms: 40_000 };
  await vi.advanceTimersByTimeAsync(12_000);
  answerProbe = async () => false;
  await loop.runConnProbe();
  await vi.advanceTimersByTimeAsync(6_000);
  expect(probeTimes).toEqual([10, 12, 15, 18]);
});
