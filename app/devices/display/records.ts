import type { DriverState } from '../records.ts';

export const DEFAULT_DISPLAY_PORT = 'COM2';

export interface DisplayConfig {
  enabled: boolean;
  port: string;
}

export interface DisplayStatus extends DriverState {
  enabled: boolean;
  port: string | null;
  is_open: boolean;
  last_shown: string;
}

export interface DisplayAnswer {
  ok: boolean;
  error?: string;
  /** Present only when the serial module is missing. */
  load_error?: string | null;
  enabled?: boolean;
  port?: string;
  /** Switched off: the serial module was left alone. */
  skipped_load?: true;
  /** Switched on, but without the serial module nothing will be sent. */
  noop?: true;
  reason?: string;
  shown?: string;
}

/** Nothing when the bytes went out; `skipped` when there is no open port. */
export type DisplayFailure = { ok: false; skipped?: true; error?: string } | undefined;
