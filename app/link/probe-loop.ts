import { type ProbeResult, SYNC_SETTINGS } from '../host.ts';
import { type Automaton, connMonoNow, connNextStepMs, connRegisterProbe } from './automaton.ts';

/** Minimum pause after a probe, even if the probe took longer than the planned time to the next one. */
const CONN_MIN_GAP_MS = 250;

export interface ProbeLoop {
  runConnProbe(): Promise<ProbeResult>;
  scheduleConnProbe(delayMs: number): void;
  isProbing(): boolean;
}

/** Sends probes as long as the program runs, only one at a time. */
export function createProbeLoop(
  conn: Automaton,
  checkConnection: () => Promise<boolean>,
  connAfterProbe: (probe: ProbeResult) => Promise<void>,
): ProbeLoop {
  let connProbePromise: Promise<ProbeResult> | null = null;
  let connTimer: NodeJS.Timeout | null = null;
  let connTimerDueMono = 0;

  /** If a probe is already running, the caller gets its result, and the probe counts only once. */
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
    // Not awaited, because a page that started the probe must not wait for the session check and the syncs.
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

  /**
   * Starts the next regular probe earlier if the connection has become doubtful. The probe was planned while
   * the connection was stable, so it would come late.
   */
  function connPullInTimer(): void {
    if (!connTimer || conn.params.base_step_ms <= SYNC_SETTINGS.checkIntervalMs) return;
    const now = connMonoNow();
    const step = connNextStepMs(conn, now);
    if (connTimerDueMono > now + step) scheduleConnProbe(step);
  }

  return { runConnProbe, scheduleConnProbe, isProbing: () => connProbePromise !== null };
}
