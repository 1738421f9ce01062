import type { ProductRow } from '../../records/product.ts';
import type { DriverState, FailedAnswer } from '../records.ts';

export const DEFAULT_BAUD = 9600;
/** The most common first: the search tries them in this order. */
export const KNOWN_BAUDS: readonly number[] = [DEFAULT_BAUD, 115200, 19200, 38400, 57600, 4800];

export interface ScannerChoice {
  /** `trap`: the scanner is a keyboard. `serial`: it has a port of its own, and keys still count. */
  mode: 'trap' | 'serial';
  port: string;
  baud: number;
}

export interface ScannerConfig extends ScannerChoice {
  /** Null while the display is off. */
  display_port: string | null;
  bauds: readonly number[];
}

export interface ScannerCode {
  code: string;
  source: 'serial';
  port: string;
  baud: number;
  /** It ended with CR or LF, or with a silence. */
  reason: 'suffix' | 'idle';
  /** From the local catalogue, null when it lacks the code. Unsaid, nobody has looked. */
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
  /** The settings did not reach the disk: the old ones hold. */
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
      /** In percent, rounded: to show, not to judge by. */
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

/** Something that Windows takes for a keyboard. */
export interface InputDevice {
  name: string;
  device_id: string;
  status: string;
  vid: string;
  pid: string;
  /** Only of those who make scanners. */
  vendor: string;
  usb: boolean;
}

export type InputDeviceList = FailedAnswer | { ok: true; devices: InputDevice[] };
