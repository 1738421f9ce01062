import { type ProbeResult, SYNC_SETTINGS } from '../host.ts';
import { type Automaton, connMonoNow, connNextStepMs, connRegisterProbe } from './automaton.ts';

/** Instant refusals must not spin the loop. */
const CONN_MIN_GAP_MS = 250;

export interface ProbeLoop {
  runConnProbe(): Promise<ProbeResult>;
  scheduleConnProbe(delayMs: number): void;
  isProbing(): boolean;
}

/** Probes for the whole life of the program, one at a time, whoever asks for a probe. */
export function createProbeLoop(
  conn: Automaton,
  checkConnection: () => Promise<boolean>,
  connAfterProbe: (probe: ProbeResult) => Promise<void>,
): ProbeLoop {
  let connProbePromise: Promise<ProbeResult> | null = null;
  let connTimer: NodeJS.Timeout | null = null;
  let connTimerDueMono = 0;

  /** Who asks while a probe is in flight gets its result: one probe is one vote. */
  function runConnProbe(): Promise<ProbeResult> {
    connProbePromise ??= probeOnce().finally(() => {
      connProbePromise = null;
    });
    return connProbePromise;
  }

  async function probeOnce(): Promise<ProbeResult> {
    const wasOnline = conn.host.isOnline;
    const ok = await checkConnection().catch(() => false);
    const transition = connRegisterProbe(conn, ok, connMonoNow());
    connPullInTimer();
    const result = { ok, wasOnline, transition };
    // Not awaited: a page that asked must not wait for the session check and the syncs.
    void connAfterProbe(result);
    return result;
  }

  function scheduleConnProbe(delayMs: number): void {
    if (connTimer) clearTimeout(connTimer);
    connTimerDueMono = connMonoNow() + delayMs;
    connTimer = setTimeout(probeAndReschedule, delayMs);
  }

  async function probeAndReschedule(): Promise<void> {
    connTimer = null;
    const startedAt = connMonoNow();
    await runConnProbe().catch((error) => console.error('Ошибка цикла проверки соединения:', error));
    const now = connMonoNow();
    scheduleConnProbe(Math.max(CONN_MIN_GAP_MS, connNextStepMs(conn, now) - (now - startedAt)));
  }

  /** A failed probe of a page must not leave the loop asleep for the rest of a long step. */
  function connPullInTimer(): void {
    if (!connTimer || conn.params.base_step_ms <= SYNC_SETTINGS.checkIntervalMs) return;
    const now = connMonoNow();
    const step = connNextStepMs(conn, now);
    if (connTimerDueMono > now + step) scheduleConnProbe(step);
  }

  return { runConnProbe, scheduleConnProbe, isProbing: () => connProbePromise !== null };
}
