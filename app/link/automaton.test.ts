/*
 * Drives the online/offline automaton with a simulated clock, without timers or network.
 * `createTestAutomaton` keeps one automaton and one `now`; registering probes and sleeping move
 * that time forward, while `nextStep` and `force` just read it. Calls within a test therefore
 * build on each other, and their order matters. The last test checks the parsing of the server's
 * numbers by itself.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import {
  applyConnParams,
  connForceState,
  connNextStepMs,
  connRegisterProbe,
  startingAutomaton,
} from './automaton.ts';
import { CONN_PARAM_DEFAULTS, readConnParams } from './conn-params.ts';

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

/**
 * The hold grows with the outages inside the window: the third outage takes index 3 - 3 = 0, so 30
 * s, the fourth 60 s, the fifth 120 s.
 */
const longHoldParams = { flap_count: 3, flap_holds_ms: [30_000, 60_000, 120_000] };

/**
 * `probe('++-')` registers two good probes and a failed one, `step` milliseconds apart. It returns the
 * changes between online and offline, each under the number of its probe.
 */
function createTestAutomaton(params?: Record<string, unknown>) {
  const conn = startingAutomaton({ isOnline: true });
  // Without `params` this changes nothing, because the automaton already starts with the defaults.
  applyConnParams(conn, params);
  let now = 0;

  function probe(votes: string, step = 10_000): Record<number, string> {
    const changes: Record<number, string> = {};
    [...votes].forEach((vote, index) => {
      // The clock moves before the vote, so the first probe happens at `step`, not at 0.
      now += step;
      const change = connRegisterProbe(conn, vote === '+', now);
      // The numbers start again at 1 with each call of `probe`, although the automaton and the
      // clock carry on.
      if (change) changes[index + 1] = change;
    });
    return changes;
  }

  return {
    conn,
    probe,
    /** Registers a good probe each second. Returns after how many seconds the till was online. */
    secondsToOnline(): number {
      // The first good probe counts as second 0, so three good probes in a row give 2. The loop
      // has no other exit: call it only while the till is offline.
      for (let seconds = 0; ; seconds++) if (probe('+', 1_000)[1]) return seconds;
    },
    sleep(ms: number) {
      now += ms;
    },
    nextStep: () => connNextStepMs(conn, now),
    force: (ok: boolean) => connForceState(conn, ok, now),
  };
}

describe('online or offline', () => {
  it('the till goes online or offline with the third equal probe in a row, not earlier', () => {
    expect(createTestAutomaton().probe('--+--+---++-++-+++')).toEqual({ 9: 'offline', 18: 'online' });
  });

  it('the till goes online only after a minute of good probes, and a failed one starts the minute again', () => {
    const { probe } = createTestAutomaton({ online_hold_ms: 60_000 });
    // The failure at 90 s clears the hold. It starts again at 100 s, so the last probe here, at
    // 150 s, has 50 s, and the next one reaches 60 s.
    expect(probe('---+++++-++++++')).toEqual({ 3: 'offline' });
    expect(probe('+')).toEqual({ 1: 'online' });
  });

  it('after the computer has slept, the minute of good probes starts again', () => {
    const { probe, sleep } = createTestAutomaton({ online_hold_ms: 60_000 });
    probe('---+++');
    sleep(3_600_000);
    // The first probe after the gap restarts the hold at its own time. The sixth is 50 s later,
    // the seventh 60 s.
    expect(probe('++++++')).toEqual({});
    expect(probe('+')).toEqual({ 1: 'online' });
  });

  it('the more often the connection breaks, the longer the till waits; after an hour it forgets that', () => {
    const { probe, secondsToOnline, sleep } = createTestAutomaton({
      ...longHoldParams,
      flap_window_ms: 3_600_000,
    });
    const seconds = [1, 2, 3, 4, 5, 6].map(() => {
      probe('---');
      return secondsToOnline();
    });
    // Two outages are below `flap_count`, so three good probes suffice. The sixth outage has no
    // entry of its own and uses the last one, 120 s.
    expect(seconds).toEqual([2, 2, 30, 60, 120, 120]);
    sleep(3_600_000);
    probe('---');
    expect(secondsToOnline()).toBe(2);
  });

  it('in a day of random failures, the till changes only after three equal probes', () => {
    const { conn, probe } = createTestAutomaton(longHoldParams);
    let random = 7;
    let votes = '';
    for (let second = 0; second < 86_400; second += 3) {
      // A fixed seed gives the same votes in each run. The product stays below 2^53, so the
      // arithmetic is exact.
      random = (random * 48_271) % 2_147_483_647;
      // Hours alternate: about 90% good probes in the first, 30% in the second.
      const up = random % 100 < (second % 7_200 < 3_600 ? 90 : 30);
      votes += up ? '+' : '-';
      const change = probe(up ? '+' : '-', 3_000)[1];
      if (change) expect(votes.slice(-3)).toBe(change === 'online' ? '+++' : '---');
      // This also covers failures that report no change because the till is already offline.
      if (votes.endsWith('---')) expect(conn.host.isOnline).toBe(false);
    }
    expect(conn.connOfflineMarks.length).toBeLessThanOrEqual(50);
  });
});

describe('the time until the next probe', () => {
  it('the next probe comes soon after a failure, and later while all is well', () => {
    const { probe, nextStep } = createTestAutomaton({ fail_step_ms: 3_000, base_step_ms: 40_000 });
    expect(nextStep()).toBe(40_000);
    probe('-');
    expect(nextStep()).toBe(3_000);
    probe('--', 3_000);
    expect(nextStep()).toBe(3_000);
    // Exactly 120 s after going offline no longer counts as recent, so the ordinary step applies
    // until a good probe arrives.
    probe('-', 120_000);
    expect(nextStep()).toBe(10_000);
    probe('+');
    expect(nextStep()).toBe(3_000);
  });

  it('the till probes often only in the first two minutes offline', () => {
    const { force, sleep, nextStep } = createTestAutomaton({ fail_step_ms: 3_000 });
    force(false);
    sleep(119_000);
    // A repeated `force(false)` must keep the time of the first one, otherwise the two minutes
    // would start again here.
    force(false);
    expect(nextStep()).toBe(3_000);
    sleep(1_000);
    expect(nextStep()).toBe(10_000);
  });
});

it('an invalid number from the server gets its default, and the other numbers are used', () => {
  const defaults = CONN_PARAM_DEFAULTS;
  // `toBe` matters: `applyConnParams` recognises the defaults by identity when it chooses its log
  // message.
  expect(readConnParams([])).toBe(defaults);
  expect(readConnParams({ fail_step_ms: '5000', flap_count: 2.5, base_step_ms: 40_001 })).toEqual(defaults);
  expect(readConnParams({ doubt_probe: 1, online_hold_ms: 5_000 })).toEqual({
    ...defaults,
    online_hold_ms: 5_000,
  });
  expect(readConnParams({ flap_holds_ms: [1, 2, 3, 4, 5] }).flap_holds_ms).toEqual([1, 2, 3, 4, 5]);
  // One hold too many, or one out of range, discards the whole list and not just that entry.
  expect(readConnParams({ flap_holds_ms: [1, 2, 3, 4, 5, 6] }).flap_holds_ms).toEqual([]);
  expect(readConnParams({ flap_holds_ms: [600_001] }).flap_holds_ms).toEqual([]);
});
