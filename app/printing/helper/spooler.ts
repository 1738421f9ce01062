import type { PrinterCensus, UsbPort } from '../records.ts';

export interface Queue {
  name: string;
  port: string;
  driver: string;
  virtual: boolean;
  /** False for a queue on another computer, whose state can be read only there. */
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

/**
 * The print queues of one operating system. A call that fails rejects. If the error is a
 * `SpoolerError`, its code tells the till what has failed.
 */
export interface Spooler {
  /** The name of the default queue, or the empty text when there is none. */
  defaultQueue(): Promise<string>;
  queues(): Promise<Queue[]>;
  queue(name: string): Promise<Queue>;
  /** The jobs that are not printed yet. */
  jobs(name: string): Promise<Job[]>;
  /**
   * Call `queues` or `queue` first, because with CUPS only they find the USB printers. Returns null if the
   * system does not list its USB ports. With `ask`, each printer is asked for its maker and model.
   */
  usbPorts(ask: boolean): Promise<UsbPort[] | null>;
  parallelPorts(): Promise<PrinterCensus['lpt']>;
  /** Returns the number of the job. `beforeWrite` must end before the first byte is sent. */
  send(name: string, bytes: Uint8Array, beforeWrite: () => Promise<void>): Promise<number>;
  deleteJob(name: string, job: number): Promise<void>;
}

/**
 * Use the codes `WRITE_FAILED` and `SHORT_WRITE` only if a part of the receipt may be on paper. After these
 * codes, the till does not print the receipt again in another way.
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

/**
 * Whether a printer is connected to this port now, or null if that is unknown. It is known only for the
 * system's own USB ports, not for the ports of a maker's driver.
 */
export function isUsbPresent(port: string, usbPorts: UsbPort[] | null): boolean | null {
  if (!usbPorts || !/^USB\d+$/i.test(port)) return null;
  return usbPorts.some((usb) => usb.port.toUpperCase() === port.toUpperCase());
}

/**
 * Reads maker, model and command languages from an IEEE 1284 device ID, such as
 * "MFG:Acme;CMD:ESC/POS;MDL:T-80;".
 */
export function parseDeviceId(id: string): Pick<UsbPort, 'mfg' | 'mdl' | 'cmd'> {
  const readField = (keys: string) => new RegExp(`(?:^|;)\\s*(?:${keys}):([^;]*)`, 'i').exec(id)?.[1]?.trim();
  return {
    mfg: readField('MFG|MANUFACTURER'),
    mdl: readField('MDL|MODEL'),
    cmd: readField('CMD|COMMAND SET'),
  };
}
