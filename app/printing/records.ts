import type { IpcResult } from '../records/result.ts';

/** The printer of this machine. A record without `adopted_at` has not taken over the shop's values yet. */
export interface PrintSettings {
  /** The empty text is the system's default printer. */
  printer_name?: string;
  paper_width?: number;
  auto_print?: boolean;
  left_padding?: number;
  right_padding?: number;
  adopted_at?: string;
}

export type PrintSettingsPatch = Omit<PrintSettings, 'adopted_at'> & { adopted?: boolean };

export interface PrintRequest {
  /** A whole document. Its scripts don't run, and pictures and fonts count only as `data:` addresses. */
  html: string;
  printerName?: string;
  silent?: boolean;
  copies?: number;
  /** Millimetres. */
  paperWidth?: number;
}

export type TestPrintRequest = string | Pick<PrintRequest, 'printerName' | 'paperWidth'>;

/** `success` says that the queue has the job; one that stays there comes later as a `QueueProblem`. */
export interface PrintResult extends IpcResult {
  /** The printer that was asked for, when this machine has none of that name. */
  fallback_from?: string;
  printed_on?: string;
}

export interface Printer {
  name: string;
  displayName: string;
  isDefault: boolean;
  status: number;
}

/** The machine's printers as its system sees them. */
export interface PrinterCensus {
  ok: true;
  v: string;
  default?: string;
  printers: CensusPrinter[];
  usb: UsbPort[];
  lpt: { port: string; pnp: string }[];
}

export interface CensusPrinter {
  name: string;
  port: string;
  driver: string;
  default: boolean;
  /** Saves to a file instead of printing. */
  virtual: boolean;
  /** False for a queue of another computer, whose state can be seen only there. */
  details: boolean;
  usb_present: boolean | null;
  work_offline: boolean;
  status: string[];
  jobs: number;
  oldest_job_sec: number;
  job_list: { doc: string; status: string[]; age_sec: number }[];
}

/** A USB port with a printer on it now. Maker, model and languages are known once the device was asked. */
export interface UsbPort {
  port: string;
  hwid: string;
  pnp: string;
  mfg?: string;
  mdl?: string;
  cmd?: string;
  asked: number;
}

export interface HelperStatus {
  helper: string | null;
  helperAvailable: boolean;
  helperVersion: string | null;
  running: number;
  lastError: string | null;
  lastOkAt: string | null;
}

export interface CensusResult extends IpcResult {
  data?: PrinterCensus;
  helper?: HelperStatus;
}

export interface PurgeResult extends IpcResult {
  deleted?: number;
  failed?: number;
  skipped?: number;
}

export type PrintKind = 'receipt' | 'test' | 'escpos' | 'escpos_probe' | 'escpos_dump';

export type QueueFate = 'stuck' | 'error' | 'open_failed' | 'no_printer';

export type QueueCause =
  QueueFate | 'virtual' | 'port_absent' | 'work_offline' | 'paused' | 'paper_out' | 'offline';

/** A job that the queue took and did not get rid of. */
export interface QueueProblem {
  kind: PrintKind;
  cause: QueueCause;
  fate: QueueFate;
  printer: string;
  port: string;
  is_default: boolean;
  usb_present: boolean | null;
  usb_ports: string[];
  jobs_in_queue: number;
  printer_status: string[];
  job_status: string[];
  job_status_text: string;
  message: string;
  /** How long the job stood in the queue. */
  ms: number;
}
