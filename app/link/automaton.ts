import { type HostState, type ProbeResult, SYNC_SETTINGS } from '../host.ts';
import { CONN_PARAM_DEFAULTS, type ConnParams, readConnParams } from './conn-params.ts';

/**
 * The time after going offline in which the till probes often. A shop can be without internet for the whole
 * day, and must not send a probe every few seconds.
 */
const CONN_FAST_OFFLINE_MAX_MS = 120_000;
/**
 * A longer gap between two probes means that the computer slept. Then nobody knows whether the connection was
 * stable, so the wait before going online starts again.
 */
const CONN_GAP_RESET_MS = 45_000;
const MAX_OFFLINE_MARKS = 50;

/** How the last finished probe ended. The page gets this when the till goes offline. */
export type ProbeKind = 'none' | 'ok' | 'not_json' | 'denied' | 'timeout' | 'aborted' | 'net_error';

/**
 * Everything that decides whether the till is online. A single probe can't take the till online or offline,
 * except by `connForceState`.
 */
export interface Automaton {
  /** The result, `isOnline`, is in the state that all modules read. */
  readonly host: Pick<HostState, 'isOnline'>;
  params: ConnParams;
  consecutiveConnectionFailures: number;
  consecutiveConnectionSuccesses: number;
  /** When the current series of good probes began. Only used while the till is offline. */
  connHoldStartMono: number | null;
  connOfflineSinceMono: number | null;
  connLastProbeDoneMono: number | null;
  /** The latest times at which the till went offline, oldest first. */
  connOfflineMarks: number[];
  /** Since when the till is online without a failed probe, by `steadyNow`. */
  connectionRestoredAt: number | null;
  connLastProbeKind: ProbeKind;
}

/**
 * The clock for all times in this file, except `connectionRestoredAt`. Changing the computer's clock does not
 * affect it.
 */
export function connMonoNow(): number {
  return performance.now();
}

export function startingAutomaton(host: Pick<HostState, 'isOnline'>): Automaton {
  return {
    host,
    params: CONN_PARAM_DEFAULTS,
    consecutiveConnectionFailures: 0,
    consecutiveConnectionSuccesses: 0,
    connHoldStartMono: null,
    connOfflineSinceMono: null,
    connLastProbeDoneMono: null,
    connOfflineMarks: [],
    connectionRestoredAt: null,
    connLastProbeKind: 'none',
  };
}

/** Applies the numbers from the server. If the server sends none, or invalid ones, the defaults are used. */
export function applyConnParams(conn: Automaton, raw: unknown): void {
  const params = readConnParams(raw);
  if (JSON.stringify(params) === JSON.stringify(conn.params)) return;
  conn.params = params;
  if (params === CONN_PARAM_DEFAULTS) {
    console.log('[conn] числа автомата сброшены к прежним (сервер не прислал conn)');
  } else {
    console.log('[conn] числа автомата с сервера:', JSON.stringify(params));
  }
}

/** Registers the result of a probe. Returns the till's new state, or null if it has not changed. */
export function connRegisterProbe(conn: Automaton, ok: boolean, now: number): ProbeResult['transition'] {
  const wasOnline = conn.host.isOnline;
  const slept = conn.connLastProbeDoneMono !== null && now - conn.connLastProbeDoneMono > CONN_GAP_RESET_MS;
  if (slept && conn.connHoldStartMono !== null) conn.connHoldStartMono = now;
  conn.connLastProbeDoneMono = now;

  if (ok) {
    conn.consecutiveConnectionFailures = 0;
    conn.consecutiveConnectionSuccesses++;
    if (!wasOnline) {
      conn.connHoldStartMono ??= now;
      const enough = conn.consecutiveConnectionSuccesses >= SYNC_SETTINGS.onlineThreshold;
      conn.host.isOnline = enough && now - conn.connHoldStartMono >= connRequiredHoldMs(conn, now);
    }
  } else {
    conn.consecutiveConnectionSuccesses = 0;
    conn.consecutiveConnectionFailures++;
    conn.connHoldStartMono = null;
    conn.connectionRestoredAt = null;
    if (conn.consecutiveConnectionFailures >= SYNC_SETTINGS.offlineThreshold) conn.host.isOnline = false;
  }

  if (conn.host.isOnline === wasOnline) return null;
  if (wasOnline) {
    conn.connOfflineSinceMono = now;
    conn.connOfflineMarks = [...conn.connOfflineMarks, now].slice(-MAX_OFFLINE_MARKS);
    return 'offline';
  }
  conn.connHoldStartMono = null;
  conn.connOfflineSinceMono = null;
  return 'online';
}

/**
 * Sets `isOnline` immediately, without waiting for several probes. Used while no POS page is open, because
 * `isOnline` decides which page opens next.
 */
export function connForceState(conn: Automaton, ok: boolean, now: number): void {
  conn.host.isOnline = ok;
  conn.connHoldStartMono = null;
  if (ok) {
    conn.connOfflineSinceMono = null;
  } else {
    conn.connectionRestoredAt = null;
    conn.connOfflineSinceMono ??= now;
  }
}

/** How long all probes must succeed before the till goes online. Longer if the connection often breaks. */
function connRequiredHoldMs(conn: Automaton, now: number): number {
  const { online_hold_ms, flap_window_ms, flap_count, flap_holds_ms } = conn.params;
  conn.connOfflineMarks = conn.connOfflineMarks.filter((mark) => now - mark <= flap_window_ms);
  const extraOutages = conn.connOfflineMarks.length - flap_count;
  if (extraOutages < 0) return online_hold_ms;
  return Math.max(online_hold_ms, flap_holds_ms[extraOutages] ?? flap_holds_ms.at(-1) ?? 0);
}

/**
 * Time from the start of one probe to the start of the next: short while the connection is in doubt, long
 * while it is stable.
 */
export function connNextStepMs(conn: Automaton, now: number): number {
  const ordinary = SYNC_SETTINGS.checkIntervalMs;
  const fast = Math.min(ordinary, conn.params.fail_step_ms);
  if (conn.host.isOnline) {
    return conn.consecutiveConnectionFailures > 0 ? fast : Math.max(ordinary, conn.params.base_step_ms);
  }
  const isRecovering = conn.consecutiveConnectionSuccesses > 0;
  const isRecentlyOffline =
    conn.connOfflineSinceMono !== null && now - conn.connOfflineSinceMono < CONN_FAST_OFFLINE_MAX_MS;
  return isRecovering || isRecentlyOffline ? fast : ordinary;
}
