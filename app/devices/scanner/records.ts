import type { ProductRow } from '../../records/product.ts';
import type { DriverState, FailedAnswer } from '../records.ts';

export const DEFAULT_BAUD = 9600;
/** The most common first: the search tries them in this order. */
export const KNOWN_BAUDS: readonly number[] = [DEFAULT_BAUD, 115200, 19200, 38400, 57600, 4800];

export interface ScannerChoice {
  /**
   * `trap`: the scanner types like a keyboard. `serial`: it sends codes through a serial port, and a scanner
   * that types works as well.
   */
  mode: 'trap' | 'serial';
  port: string;
  baud: number;
}

export interface ScannerConfig extends ScannerChoice {
  /** The port of the customer display. Null if the display is switched off. */
  display_port: string | null;
  bauds: readonly number[];
}

export interface ScannerCode {
  code: string;
  source: 'serial';
  port: string;
  baud: number;
  /** `suffix`: the code ended with CR or LF. `idle`: no more bytes came. */
  reason: 'suffix' | 'idle';
  /**
   * The product from the local database. Null if the database does not have the code. Missing if there was no
   * search, or if the search failed or took too long.
   */
  product?: ProductRow | null;
}

export interface ScannerStats {
  codes: number;
  bytes: number;
  last_code: string | null;
  last_code_at: string | null;
  reopens: number;
}

export interface ScannerStatus extends DriverState {
  enabled: boolean;
  port: string | null;
  baud: number;
  is_open: boolean;
  opened_at: string | null;
  last_error: string | null;
  stats: ScannerStats;
}

export interface ScannerApplied {
  ok: boolean;
  enabled: boolean;
  port?: string | null;
  baud?: number;
  error?: string;
  load_error?: string;
  /** The new settings were not saved, so the old ones are still used. */
  unsaved?: true;
}

export interface ProbeOptions {
  port?: string;
  baud?: number;
  ms?: number;
}

export type ScannerProbeResult =
  | FailedAnswer
  | {
      ok: true;
      port: string;
      baud: number;
      bytes: number;
      text: string;
      hex: string;
      /** In percent, rounded for the screen. `readable` is decided by the exact number. */
      printable: number;
      readable: boolean;
      verdict: string;
    };

export interface FindOptions {
  waitMs?: number;
  perBaudMs?: number;
  exclude?: string[];
}

export type ScannerFindResult =
  | { ok: true; port: string; baud: number; sample: string; retried_baud?: true; tried: string[] }
  | (FailedAnswer & { tried?: string[]; port?: string; ports_total?: number });

/** A device that Windows uses as a keyboard. */
export interface InputDevice {
  name: string;
  device_id: string;
  status: string;
  vid: string;
  pid: string;
  /** Only filled for known makers of scanners. */
  vendor: string;
  usb: boolean;
}

export type InputDeviceList = FailedAnswer | { ok: true; devices: InputDevice[] };
