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
  /** Its number in the print queue; 0 on the other ways. */
  job?: number;
  /** It failed after bytes had gone out: the receipt may be on paper, and must not be printed a second time. */
  written?: true;
}

export interface RawPrintStatus extends Omit<HelperStatus, 'running'> {
  platform: string;
  serialportAvailable: boolean;
}

/** How this machine prints past the driver. Every POS page keeps a copy. */
export interface EscposSettings extends Partial<TransportOptions> {
  /** In the printer's own font. */
  enabled?: boolean;
  /** Dot by dot; wins over `enabled`. */
  raster?: boolean;
  /** Without it neither of the two counts. */
  modeChosen?: boolean;
  /** The till never again changes the mode by itself. */
  autoRasterDone?: 0 | 1 | boolean;
  /** The till changed to raster by itself on that day, from that mode. */
  autoRaster?: { at?: string; from?: number } | null | false;
  encoding?: string;
  paperWidth?: number;
  /** The table's number as it last stood in the window. */
  codepage?: number | null;
  /** The table's number for each printer by its name. */
  codepages?: Record<string, number>;
  /** `codepage` is older than `codepages`, and serves every printer that has no number. */
  legacyCodepage?: boolean;
  font?: number;
  cut?: boolean;
  drawer?: boolean;
}

export type PageOrigin = 'online' | 'offline';

/** The two POS pages have a storage each; this record in `config.json` is what both follow. */
export interface EscposRecord {
  data?: EscposSettings;
  /** When the online page first gave its copy. Until then there is no `data`. */
  adopted_at?: string;
  adopted_from?: 'online' | 'online-empty';
  updated_at?: string;
  updated_by?: PageOrigin;
  /** The server's switch, which the offline page learns only here. */
  auto_raster_flag?: boolean;
  /** What the offline page's copy held before it first followed the record. */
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
