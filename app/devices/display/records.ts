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
  /** Only there if the serial module can't be loaded. */
  load_error?: string | null;
  enabled?: boolean;
  port?: string;
  /** The display is switched off, so the serial module was not loaded. */
  skipped_load?: true;
  /** The display is switched on, but nothing is sent because the serial module is missing. */
  noop?: true;
  reason?: string;
  shown?: string;
}

/** Undefined if the bytes were sent. `skipped` if no port is open. */
export type DisplayFailure = { ok: false; skipped?: true; error?: string } | undefined;
