import { errorText } from '../../records/result.ts';
import { type Queue, RAW_TITLE, readDeviceId, type Spooler, SpoolerError } from '../helper/spooler.ts';
import { cupsAddress } from './address.ts';
import { CupsRefusal, cupsClient, isNotFound } from './client.ts';
import {
  type Attributes,
  Group,
  groupsOf,
  JobState,
  Operation,
  PrinterState,
  RAW_FORMAT,
  textOf,
  valuesOf,
} from './ipp.ts';

const OF_QUEUE = [
  'printer-name',
  'device-uri',
  'printer-make-and-model',
  'printer-type',
  'printer-state',
  'printer-state-reasons',
  'printer-is-accepting-jobs',
];
const OF_JOB = ['job-id', 'job-name', 'job-state', 'job-printer-state-message', 'time-at-creation'];
const REMOTE = 0x2;

/** The pages know Windows' words for what a printer can suffer from. */
const reasonWords: Record<string, string> = {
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
const jobWords: Record<number, string[]> = {
  [JobState.held]: ['paused'],
  [JobState.processing]: ['printing'],
  [JobState.stopped]: ['error'],
};

export function cupsSpooler(address = cupsAddress()): Spooler {
  const cups = cupsClient(address);
  const usbDevices: string[] = [];

  /** CUPS has addresses where Windows has ports. USB devices are numbered as they are met in this run. */
  function portOf(uri: string): string {
    if (!uri.startsWith('usb:')) return URL.parse(uri)?.hostname || uri;
    if (!usbDevices.includes(uri)) usbDevices.push(uri);
    return `USB${String(usbDevices.indexOf(uri) + 1).padStart(3, '0')}`;
  }

  function queueOf(printer: Attributes): Queue {
    const uri = textOf(printer['device-uri']);
    const reasons = valuesOf(printer['printer-state-reasons']).map(String);
    const words = reasons.map(
      (reason) =>
        reasonWords[reason.replace(/-(error|warning|report)$/, '')] ?? (reason.endsWith('-error') && 'error'),
    );
    if (printer['printer-state'] === PrinterState.stopped && !words.some(Boolean)) words.push('paused');
    if (printer['printer-is-accepting-jobs'] === false) words.push('not_available');
    return {
      name: textOf(printer['printer-name']),
      port: portOf(uri),
      driver: textOf(printer['printer-make-and-model']),
      virtual: /^(file|cups-pdf):/.test(uri),
      details: !(Number(printer['printer-type']) & REMOTE),
      work_offline: reasons.includes('hold-new-jobs'),
      status: [...new Set(words.filter((word) => word !== false))],
    };
  }

  return {
    defaultQueue: cups.defaultPrinter,
    queues: async () => (await cups.printers(OF_QUEUE)).map(queueOf),
    queue: async (name) => queueOf(await cups.printer(name, OF_QUEUE)),

    async jobs(printer) {
      const answer = await cups.ask(Operation.getJobs, {
        printer,
        attributes: { 'requested-attributes': OF_JOB },
      });
      return groupsOf(answer, Group.job).map((job) => ({
        id: Number(job['job-id']),
        doc: textOf(job['job-name']),
        status: jobWords[Number(job['job-state'])] ?? [],
        statusText: textOf(job['job-printer-state-message']),
        queuedAt: Number(job['time-at-creation']) * 1000,
      }));
    },

    async usbPorts(ask) {
      if (!usbDevices.length) return null;
      // Most systems tell this to administrators only.
      const attributes = { 'include-schemes': 'usb', timeout: 2 };
      const answer = await cups.ask(Operation.getDevices, { attributes }).catch(() => null);
      if (!answer) return null;
      return groupsOf(answer, Group.printer).map((device) => ({
        port: portOf(textOf(device['device-uri'])),
        hwid: '',
        pnp: textOf(device['device-info']),
        ...(ask && readDeviceId(textOf(device['device-id']))),
        asked: Number(ask),
      }));
    },

    parallelPorts: async () => [],

    async send(printer, bytes, beforeWrite) {
      await cups.printer(printer, ['printer-name']).catch((error) => {
        throw new SpoolerError('OPEN_FAILED', errorText(error));
      });
      await beforeWrite();
      return cups.print(printer, RAW_TITLE, RAW_FORMAT, bytes).catch((error) => {
        // Without an answer nobody knows whether the queue has the job.
        throw new SpoolerError(
          error instanceof CupsRefusal ? 'START_FAILED' : 'WRITE_FAILED',
          errorText(error),
        );
      });
    },

    async remove(printer, job) {
      await cups.ask(Operation.cancelJob, { printer, attributes: { 'job-id': job } }).catch((error) => {
        if (!isNotFound(error)) throw new SpoolerError('DELETE_FAILED', errorText(error));
      });
    },
  };
}
