import type { BlockDoc } from '../../receipts/blocks.ts';
import type { IpcResult } from '../../records/result.ts';
import type { HelperStatus } from '../records.ts';
import type { RenderOptions } from './render.ts';
import type { ReplacedLetters } from './text-encoding.ts';

/** Where the bytes go. */
export interface TransportOptions {
  /** "spooler", "tcp", "serial" or "file". */
  transport: string;
  printerName: string;
  host: string;
  port: number;
  /** A serial port, or the name of a file in the till's folder `prints`. */
  path: string;
  baudRate: number;
}

export type DirectRequest<Own> = Partial<TransportOptions> & Own;
export type PrintDocRequest = DirectRequest<RenderOptions & { doc?: BlockDoc }>;

export interface RawSendResult extends IpcResult, Partial<ReplacedLetters> {
  transport?: string;
  bytes?: number;
  /** The job's number in the print queue; 0 for the other transports. */
  job?: number;
  /**
   * Sending failed, but some bytes may have left the till before that. The receipt may be printed already,
   * so it must not be printed again.
   */
  written?: true;
}

export interface RawPrintStatus extends Omit<HelperStatus, 'running'> {
  platform: string;
  serialportAvailable: boolean;
}

/** How this machine prints without the printer's driver. Every POS page keeps a copy of these settings. */
export interface EscposSettings extends Partial<TransportOptions> {
  /** Print text in the printer's own font. */
  enabled?: boolean;
  /** Print papers as pictures. Takes priority over `enabled`. */
  raster?: boolean;
  /** If this is not set, `enabled` and `raster` have no effect. */
  modeChosen?: boolean;
  /** If this is set, the till never again changes the mode by itself. */
  autoRasterDone?: 0 | 1 | boolean;
  /** When the till changed to `raster` by itself, and which mode it had before. */
  autoRaster?: { at?: string; from?: number } | null | false;
  encoding?: string;
  paperWidth?: number;
  /** The number of the letter table that the settings window showed last. */
  codepage?: number | null;
  /** The number of the letter table for each printer, by the printer's name. */
  codepages?: Record<string, number>;
  /**
   * `codepage` was saved before `codepages` existed. It is used for every
   * printer without a number of its own.
   */
  legacyCodepage?: boolean;
  font?: number;
  cut?: boolean;
  drawer?: boolean;
}

export type PageOrigin = 'online' | 'offline';

/**
 * The online and the offline POS page each store a copy of these settings. Both copies follow the settings in
 * `config.json`, which are described here.
 */
export interface EscposRecord {
  data?: EscposSettings;
  /** When the online page first sent its copy. Until then there is no `data`. */
  adopted_at?: string;
  adopted_from?: 'online' | 'online-empty';
  updated_at?: string;
  updated_by?: PageOrigin;
  /** The server's switch for the automatic change to `raster`. The offline page can read it only here. */
  auto_raster_flag?: boolean;
  /** The offline page's own settings, from the time before it used those in `config.json`. */
  offline_seen?: EscposSettings & { invalid?: true };
  offline_seen_at?: string;
}

export interface EscposSaveRequest {
  origin?: PageOrigin;
  adopt?: boolean;
  data?: unknown;
  flags?: { auto_raster?: unknown };
  offline_seen?: unknown;
}

export type EscposSaveResult =
  | { ok: true; record: EscposRecord; changed: boolean; skipped?: 'not_adopted'; error?: undefined }
  | { ok: false; record: EscposRecord | null; error: string };
