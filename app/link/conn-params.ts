import { SYNC_SETTINGS } from '../host.ts';

/** Settings for the probes and for going online and offline. The server sends them with each good probe. */
export interface ConnParams {
  /** Time between two probes while the connection is in doubt. */
  readonly fail_step_ms: number;
  /** How long all probes must succeed before the till goes online. */
  readonly online_hold_ms: number;
  readonly flap_window_ms: number;
  readonly flap_count: number;
  /**
   * Longer times than `online_hold_ms`, for a connection that often breaks. The first one counts after
   * `flap_count` outages within `flap_window_ms`, the second one after one more outage, and so on.
   */
  readonly flap_holds_ms: readonly number[];
  /** Unsent sales are uploaded after the first good probe, before the till is online again. */
  readonly upload_on_first_ok: boolean;
  /** Time between two probes while the connection is stable. */
  readonly base_step_ms: number;
  /** Pages may ask for a probe when one of their requests got no answer. */
  readonly doubt_probe: boolean;
}

export const CONN_PARAM_DEFAULTS: ConnParams = {
  fail_step_ms: SYNC_SETTINGS.checkIntervalMs,
  online_hold_ms: 0,
  flap_window_ms: 600_000,
  flap_count: 3,
  flap_holds_ms: [],
  upload_on_first_ok: false,
  base_step_ms: SYNC_SETTINGS.checkIntervalMs,
  doubt_probe: false,
};

/**
 * Together with a probe's time-out, this is less than `CONN_GAP_RESET_MS`. A longer time would look like a
 * computer that slept.
 */
const CONN_BASE_STEP_MAX_MS = 40_000;

/** Checks each number separately. An invalid number gets its default. */
export function readConnParams(raw: unknown): ConnParams {
  if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) return CONN_PARAM_DEFAULTS;
  const sent = raw as Record<string, unknown>;
  const defaults = CONN_PARAM_DEFAULTS;
  const { checkIntervalMs } = SYNC_SETTINGS;
  return {
    fail_step_ms: wholeNumberInRange(sent.fail_step_ms, 1_000, checkIntervalMs) ?? defaults.fail_step_ms,
    online_hold_ms: wholeNumberInRange(sent.online_hold_ms, 0, 300_000) ?? defaults.online_hold_ms,
    flap_window_ms: wholeNumberInRange(sent.flap_window_ms, 60_000, 3_600_000) ?? defaults.flap_window_ms,
    flap_count: wholeNumberInRange(sent.flap_count, 2, 20) ?? defaults.flap_count,
    flap_holds_ms: readHoldTimes(sent.flap_holds_ms) ?? defaults.flap_holds_ms,
    upload_on_first_ok: sent.upload_on_first_ok === true,
    base_step_ms:
      wholeNumberInRange(sent.base_step_ms, checkIntervalMs, CONN_BASE_STEP_MAX_MS) ?? defaults.base_step_ms,
    doubt_probe: sent.doubt_probe === true,
  };
}

/** Returns the value if it is a whole number within the bounds. A text such as "5000" does not count. */
export function wholeNumberInRange(value: unknown, min: number, max: number): number | undefined {
  return Number.isInteger(value) && (value as number) >= min && (value as number) <= max
    ? (value as number)
    : undefined;
}

function readHoldTimes(value: unknown): number[] | undefined {
  if (!Array.isArray(value) || value.length > 5) return undefined;
  return value.every((hold) => wholeNumberInRange(hold, 0, 600_000) !== undefined) ? [...value] : undefined;
}
