/** Translates what the Windows print spooler says about queues and jobs. Calls no Windows function. */
import type { Job, Queue } from '../helper/spooler.ts';

export interface PrinterInfo {
  name: string;
  port: string | null;
  driver: string | null;
  attributes: number;
  status: number;
}

export interface JobInfo {
  id: number;
  document: string | null;
  statusText: string | null;
  status: number;
  /** A SYSTEMTIME in UTC: year, month, weekday, day, hour, minute, second, millisecond. */
  submitted: ArrayLike<number>;
}

const printerStatusBits = {
  paused: 0x1,
  error: 0x2,
  pending_deletion: 0x4,
  paper_jam: 0x8,
  paper_out: 0x10,
  paper_problem: 0x40,
  offline: 0x80,
  busy: 0x200,
  printing: 0x400,
  not_available: 0x1000,
  user_intervention: 0x100000,
  door_open: 0x400000,
};
const jobStatusBits = {
  paused: 0x1,
  error: 0x2,
  deleting: 0x4,
  spooling: 0x8,
  printing: 0x10,
  offline: 0x20,
  paper_out: 0x40,
  blocked: 0x200,
  user_intervention: 0x400,
};
/**
 * Jobs that were printed, deleted or sent to the printer. A queue that keeps its
 * printed documents still lists them.
 */
const FINISHED_JOB_BITS = 0x80 | 0x100 | 0x1000;
const [NETWORK, WORK_OFFLINE, FAX] = [0x10, 0x400, 0x4000];

const FILE_PORT = /^(FILE:|PORTPROMPT:|nul:?$|SHRFAX:|XPSPort:|[a-z]:\\)|\.(pdf|xps)$/i;
const FILE_DRIVER = /\b(PDF|XPS Document|OneNote)/i;
/** Ports of real printers. Their drivers may have "PDF" in their names too. */
const DEVICE_PORT = /^(USB|COM\d|LPT\d|WSD|IP_|\d+\.)/i;

const statusWords = (bits: Record<string, number>, status: number) =>
  Object.keys(bits).filter((word) => status & bits[word]!);

export function queueFromInfo({ name, attributes, status, ...info }: PrinterInfo): Queue {
  const [port, driver] = [info.port ?? '', info.driver ?? ''];
  const savesToFile = FILE_PORT.test(port) || (FILE_DRIVER.test(driver) && !DEVICE_PORT.test(port));
  return {
    name,
    port,
    driver,
    virtual: savesToFile || Boolean(attributes & FAX),
    details: !(attributes & NETWORK && name.startsWith('\\\\')),
    work_offline: Boolean(attributes & WORK_OFFLINE),
    status: statusWords(printerStatusBits, status),
  };
}

export const remoteQueue = (name: string): Queue => ({
  ...queueFromInfo({ name, port: '', driver: '', attributes: 0, status: 0 }),
  details: false,
});

export function waitingJobs(jobs: JobInfo[]): Job[] {
  return jobs
    .filter(({ status }) => !(status & FINISHED_JOB_BITS) || status & jobStatusBits.error)
    .map(({ id, document, status, statusText, submitted }) => {
      const [year = 0, month = 0, , ...rest] = Array.from(submitted);
      return {
        id,
        doc: document ?? '',
        status: statusWords(jobStatusBits, status),
        statusText: statusText ?? '',
        queuedAt: Date.UTC(year, month - 1, ...rest),
      };
    });
}
