/*
 * Tests the probe loop on fake timers. Before each test a new loop gets its first probe planned 10
 * seconds ahead, and the fake check notes when it began and answers as the test has chosen. The
 * automaton is the real one, so the expected times follow from its step settings and the loop's
 * minimum pause.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Automaton, startingAutomaton } from './automaton.ts';
import { CONN_PARAM_DEFAULTS } from './conn-params.ts';
import { createProbeLoop, type ProbeLoop } from './probe-loop.ts';

let conn: Automaton;
let loop: ProbeLoop;
/** When each probe began, in seconds. Each test decides how long a probe takes and how it ends. */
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

it('the time to the next probe counts from the start of the last one, and two probes never run at once', async () => {
  answerProbe = () => resolveAfter(50, true);
  await vi.advanceTimersByTimeAsync(30_100);
  expect(probeTimes).toEqual([10, 20, 30]);

  conn.params = { ...CONN_PARAM_DEFAULTS, fail_step_ms: 3_000 };
  answerProbe = () => resolveAfter(3_000, false);
  await vi.advanceTimersByTimeAsync(16_500);
  // The probe at 40 s takes 3 s, which uses up the whole step, so only the minimum pause of 250 ms
  // is left: 43.25. That one ends at 46.25, which gives 46.5.
  expect(probeTimes.slice(3)).toEqual([40, 43.25, 46.5]);
});

it('a probe that throws counts as failed, and the next one follows', async () => {
  answerProbe = () => Promise.reject(new Error('broken'));
  await vi.advanceTimersByTimeAsync(40_000);
  expect(probeTimes).toEqual([10, 20, 30, 40]);
  expect(conn.host.isOnline).toBe(false);
});

it('two callers at the same time get the same probe, which counts once', async () => {
  answerProbe = () => resolveAfter(100, false);
  const [first, second] = [loop.runConnProbe(), loop.runConnProbe()];
  await vi.advanceTimersByTimeAsync(100);
  // `toBe` compares identity, so both callers must get the same result object.
  expect(await first).toBe(await second);
  expect(conn.consecutiveConnectionFailures).toBe(1);
});

it('after a failed probe for a page, the next regular probe comes earlier', async () => {
  conn.params = { ...CONN_PARAM_DEFAULTS, fail_step_ms: 3_000, base_step_ms: 40_000 };
  await vi.advanceTimersByTimeAsync(12_000);
  answerProbe = async () => false;
  await loop.runConnProbe();
  await vi.advanceTimersByTimeAsync(6_000);
  // After the good probe at 10 s the next one was due at 50 s. The failed one at 12 s moves it to
  // 15 s.
  expect(probeTimes).toEqual([10, 12, 15, 18]);
});
