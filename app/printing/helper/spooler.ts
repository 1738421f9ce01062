import type { PrinterCensus, UsbPort } from '../records.ts';

export interface Queue {
  name: string;
  port: string;
  driver: string;
  virtual: boolean;
  /** False for a queue of another computer. */
  details: boolean;
  work_offline: boolean;
  status: string[];
}

export interface Job {
  id: number;
  doc: string;
  status: string[];
  statusText: string;
  /** Milliseconds since 1970. */
  queuedAt: number;
}

/** The print queues of one operating system. What fails throws a `SpoolerError`. */
export interface Spooler {
  /** The empty text when there is none. */
  defaultQueue(): Promise<string>;
  queues(): Promise<Queue[]>;
  queue(name: string): Promise<Queue>;
  /** The jobs that have not reached the paper yet. */
  jobs(name: string): Promise<Job[]>;
  /** Called after the queues were read. Null where the system doesn't tell. With `ask`, each printer is asked who it is. */
  usbPorts(ask: boolean): Promise<UsbPort[] | null>;
  parallelPorts(): Promise<PrinterCensus['lpt']>;
  /** Answers the job's number. `beforeWrite` is called, and waited for, before the first byte can leave. */
  send(name: string, bytes: Uint8Array, beforeWrite: () => Promise<void>): Promise<number>;
  deleteJob(name: string, job: number): Promise<void>;
}

/**
 * After `WRITE_FAILED` and `SHORT_WRITE` the till does not print the receipt again by another way, for a part of
 * it may be on paper. They are for that case alone.
 */
export class SpoolerError extends Error {
  readonly code: string;
  readonly win32: number | undefined;
  constructor(code: string, message: string, win32?: number) {
    super(message);
    this.code = code;
    this.win32 = win32;
  }
}

export const RAW_JOB_TITLE = 'Torvel: чек';

/** Only the system's own USB ports can be told empty; a maker's driver keeps its port to itself. */
export function isUsbPresent(port: string, usbPorts: UsbPort[] | null): boolean | null {
  if (!usbPorts || !/^USB\d+$/i.test(port)) return null;
  return usbPorts.some((usb) => usb.port.toUpperCase() === port.toUpperCase());
}

/** Maker, model and command languages from an IEEE 1284 device ID: "MFG:Acme;CMD:ESC/POS;MDL:T-80;". */
export function parseDeviceId(id: string): Pick<UsbPort, 'mfg' | 'mdl' | 'cmd'> {
  const readField = (keys: string) => new RegExp(`(?:^|;)\\s*(?:${keys}):([^;]*)`, 'i').exec(id)?.[1]?.trim();
  return {
    mfg: readField('MFG|MANUFACTURER'),
    mdl: readField('MDL|MODEL'),
    cmd: readField('CMD|COMMAND SET'),
  };
}
