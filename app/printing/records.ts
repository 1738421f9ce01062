import type { IpcResult } from '../records/result.ts';

/**
 * The printer settings of this machine. Without `adopted_at`, the shop's values have
 * not been copied into them yet.
 */
export interface PrintSettings {
  /** Empty means the system's default printer. */
  printer_name?: string;
  paper_width?: number;
  auto_print?: boolean;
  left_padding?: number;
  right_padding?: number;
  adopted_at?: string;
}

export type PrintSettingsPatch = Omit<PrintSettings, 'adopted_at'> & { adopted?: boolean };

export interface PrintRequest {
  /**
   * A complete HTML document. Its scripts do not run. Pictures and fonts are
   * loaded only from `data:` addresses.
   */
  html: string;
  printerName?: string;
  silent?: boolean;
  copies?: number;
  /** Millimetres. */
  paperWidth?: number;
}

export type TestPrintRequest = string | Pick<PrintRequest, 'printerName' | 'paperWidth'>;

/**
 * `success` means that the print queue has accepted the job. If the job stays unprinted, the page gets a
 * `QueueProblem` later.
 */
export interface PrintResult extends IpcResult {
  /** The requested printer, if this machine has no printer of that name. */
  fallback_from?: string;
  printed_on?: string;
}

export interface Printer {
  name: string;
  displayName: string;
  isDefault: boolean;
  status: number;
}

/** The printers of this machine, as the operating system lists them. */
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
  /** False for a queue on another computer, whose state can be read only there. */
  details: boolean;
  usb_present: boolean | null;
  work_offline: boolean;
  status: string[];
  jobs: number;
  oldest_job_sec: number;
  job_list: { doc: string; status: string[]; age_sec: number }[];
}

/**
 * A USB port to which a printer is connected now. `mfg`, `mdl` and `cmd` (maker, model and command languages)
 * are known only if the printer was asked.
 */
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

/** A job that the print queue accepted, but that was not printed. */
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
  /** How many milliseconds the job has waited in the queue. */
  ms: number;
}
