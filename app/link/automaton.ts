import { type HostState, type ProbeResult, SYNC_SETTINGS } from '../host.ts';
import { CONN_PARAM_DEFAULTS, type ConnParams, readConnParams } from './conn-params.ts';

/** A shop without internet for the whole day must not knock every few seconds. */
const CONN_FAST_OFFLINE_MAX_MS = 120_000;
/** A longer gap between two probes means that the computer slept: a hold then proves nothing. */
const CONN_GAP_RESET_MS = 45_000;
const MAX_OFFLINE_MARKS = 50;

/** How the last finished probe ended; support reads it in the offline notice. */
export type ProbeKind = 'none' | 'ok' | 'not_json' | 'denied' | 'timeout' | 'aborted' | 'net_error';

/**
 * Decides online or offline by probes in a row, never by a single one. Every time in here is monotonic
 * milliseconds given by the caller, so that a changed system clock can't complete a hold.
 */
export interface Automaton {
  /** The state itself, `isOnline`, stands where the whole host reads it. */
  readonly host: Pick<HostState, 'isOnline'>;
  params: ConnParams;
  consecutiveConnectionFailures: number;
  consecutiveConnectionSuccesses: number;
  /** The first good probe of the current run while offline. */
  connHoldStartMono: number | null;
  connOfflineSinceMono: number | null;
  connLastProbeDoneMono: number | null;
  /** The latest times of going offline, oldest first. */
  connOfflineMarks: number[];
  /** Start of the stable online period, which any failed probe ends; by the steady clock. */
  connectionRestoredAt: number | null;
  connLastProbeKind: ProbeKind;
}

/** The one clock of the automaton. */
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

/** A server that sends no numbers, or none that make sense, gets the automaton's own. */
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

/** Counts one finished probe and answers the change that it brought. */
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

/** Sets the state at once, for pages whose next step looks at it before a cashier works. */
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

/** How long the link must have held before the till goes online: longer when it keeps breaking. */
function connRequiredHoldMs(conn: Automaton, now: number): number {
  const { online_hold_ms, flap_window_ms, flap_count, flap_holds_ms } = conn.params;
  conn.connOfflineMarks = conn.connOfflineMarks.filter((mark) => now - mark <= flap_window_ms);
  const extraOutages = conn.connOfflineMarks.length - flap_count;
  if (extraOutages < 0) return online_hold_ms;
  return Math.max(online_hold_ms, flap_holds_ms[extraOutages] ?? flap_holds_ms.at(-1) ?? 0);
}

/** Time from the start of one probe to the next: short in doubt, long while the link is calm. */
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
