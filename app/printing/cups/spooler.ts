/*
 * Implements the print helper's spooler on top of CUPS: it reads queues, jobs and USB devices,
 * sends raw bytes and deletes jobs. Attributes from CUPS are translated into the helper's words,
 * and failures to send or delete into `SpoolerError` codes. `usbDevices` is shared by the queue
 * and port lists, so that a device has the same port name in both.
 */
import { errorText } from '../../records/result.ts';
import { parseDeviceId, type Queue, RAW_JOB_TITLE, type Spooler, SpoolerError } from '../helper/spooler.ts';
import { cupsAddress } from './address.ts';
import { CupsError, createCupsClient, isNotFound } from './client.ts';
import {
  attributesOfGroup,
  firstText,
  type IppAttributes,
  IppGroup,
  IppOperation,
  JobState,
  PrinterState,
  RAW_FORMAT,
  toValueList,
} from './ipp.ts';

/**
 * CUPS is asked for these attributes only, so one that `queueFromAttributes` starts to read must
 * be added here too.
 */
const QUEUE_ATTRIBUTES = [
  'printer-name',
  'device-uri',
  'printer-make-and-model',
  'printer-type',
  'printer-state',
  'printer-state-reasons',
  'printer-is-accepting-jobs',
];
const JOB_ATTRIBUTES = ['job-id', 'job-name', 'job-state', 'job-printer-state-message', 'time-at-creation'];
const REMOTE_PRINTER = 0x2;

/**
 * The pages know the status words that the print helper uses on Windows. The two tables below translate the
 * states of CUPS into these words.
 */
const statusByReason: Record<string, string> = {
  paused: 'paused',
  'media-empty': 'paper_out',
  'media-needed': 'paper_out',
  'media-jam': 'paper_jam',
  'cover-open': 'door_open',
  'door-open': 'door_open',
  offline: 'offline',
  'timed-out': 'offline',
  'connecting-to-device': 'offline',
};
/**
 * States without an entry, such as pending, give an empty status list.
 */
const statusByJobState: Record<number, string[]> = {
  [JobState.held]: ['paused'],
  [JobState.processing]: ['printing'],
  [JobState.stopped]: ['error'],
};

/**
 * The address is determined once, when the spooler is created, and its client has no abort signal.
 */
export function createCupsSpooler(address = cupsAddress()): Spooler {
  const cups = createCupsClient(address);
  const usbDevices: string[] = [];

  /**
   * Windows names a printer's port, but CUPS its address. USB addresses get numbers in the order in which
   * this process finds them, such as "USB001".
   */
  function portName(uri: string): string {
    // An address that has no host or can't be parsed is used whole as the port name.
    if (!uri.startsWith('usb:')) return URL.parse(uri)?.hostname || uri;
    // Entries are never removed or reordered, because the position is the port number: the first
    // address gives `USB001`, and it keeps that name after the device is unplugged.
    if (!usbDevices.includes(uri)) usbDevices.push(uri);
    return `USB${String(usbDevices.indexOf(uri) + 1).padStart(3, '0')}`;
  }

  function queueFromAttributes(printer: IppAttributes): Queue {
    const uri = firstText(printer['device-uri']);
    const reasons = toValueList(printer['printer-state-reasons']).map(String);
    // The severity ending is cut off before the lookup: `media-empty-warning` gives `paper_out`.
    // An unknown reason gives `error` if it ends in `-error`, and otherwise false, which is
    // filtered out below.
    const words = reasons.map(
      (reason) =>
        statusByReason[reason.replace(/-(error|warning|report)$/, '')] ??
        (reason.endsWith('-error') && 'error'),
    );
    // A stopped printer is called paused only if no reason explains the stop. This must come
    // before `not_available` is added, because that word would count as an explanation.
    if (printer['printer-state'] === PrinterState.stopped && !words.some(Boolean)) words.push('paused');
    if (printer['printer-is-accepting-jobs'] === false) words.push('not_available');
    // A missing `printer-type` becomes NaN, which `&` treats as 0, so the printer counts as local.
    // The set removes repeated words, since `media-empty` and `media-needed` both give
    // `paper_out`.
    return {
      name: firstText(printer['printer-name']),
      port: portName(uri),
      driver: firstText(printer['printer-make-and-model']),
      virtual: /^(file|cups-pdf):/.test(uri),
      details: !(Number(printer['printer-type']) & REMOTE_PRINTER),
      work_offline: reasons.includes('hold-new-jobs'),
      status: [...new Set(words.filter((word) => word !== false))],
    };
  }

  return {
    defaultQueue: cups.defaultPrinter,
    // Without printers, this list is empty, whereas `queue` below fails for a name that CUPS
    // doesn't know.
    queues: async () => (await cups.printers(QUEUE_ATTRIBUTES)).map(queueFromAttributes),
    queue: async (name) => queueFromAttributes(await cups.printerAttributes(name, QUEUE_ATTRIBUTES)),

    async jobs(printer) {
      const answer = await cups.sendIppRequest(IppOperation.getJobs, {
        printer,
        attributes: { 'requested-attributes': JOB_ATTRIBUTES },
      });
      // The creation time is multiplied by 1000 to turn seconds into milliseconds.
      return attributesOfGroup(answer, IppGroup.job).map((job) => ({
        id: Number(job['job-id']),
        doc: firstText(job['job-name']),
        status: statusByJobState[Number(job['job-state'])] ?? [],
        statusText: firstText(job['job-printer-state-message']),
        queuedAt: Number(job['time-at-creation']) * 1000,
      }));
    },

    async usbPorts(ask) {
      // The list fills up as queues are read, so the answer is null until a queue with a USB
      // address has been seen.
      if (!usbDevices.length) return null;
      // Most systems give this list to administrators only, so this request may fail.
      const attributes = { 'include-schemes': 'usb', timeout: 2 };
      const answer = await cups.sendIppRequest(IppOperation.getDevices, { attributes }).catch(() => null);
      if (!answer) return null;
      // Null above means that the devices are unknown, while an empty list means that none were
      // found. A device without a queue gets the next free port number here.
      return attributesOfGroup(answer, IppGroup.printer).map((device) => ({
        port: portName(firstText(device['device-uri'])),
        hwid: '',
        pnp: firstText(device['device-info']),
        ...(ask && parseDeviceId(firstText(device['device-id']))),
        asked: Number(ask),
      }));
    },

    parallelPorts: async () => [],

    async send(printer, bytes, beforeWrite) {
      // The printer is looked up before `beforeWrite` runs, so `OPEN_FAILED` means that no bytes
      // were sent. An error from `beforeWrite` itself is passed on unchanged and also stops the
      // job.
      await cups.printerAttributes(printer, ['printer-name']).catch((error) => {
        throw new SpoolerError('OPEN_FAILED', errorText(error));
      });
      await beforeWrite();
      return cups.print(printer, RAW_JOB_TITLE, RAW_FORMAT, bytes).catch((error) => {
        // If CUPS has not answered, it may have accepted the job. `WRITE_FAILED` says
        // that the paper may be printed.
        throw new SpoolerError(
          error instanceof CupsError ? 'START_FAILED' : 'WRITE_FAILED',
          errorText(error),
        );
      });
    },

    async deleteJob(printer, job) {
      await cups
        .sendIppRequest(IppOperation.cancelJob, { printer, attributes: { 'job-id': job } })
        .catch((error) => {
          // A job that CUPS no longer knows counts as deleted, so deleting it twice does no harm.
          if (!isNotFound(error)) throw new SpoolerError('DELETE_FAILED', errorText(error));
        });
    },
  };
}
