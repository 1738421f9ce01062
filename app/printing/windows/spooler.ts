import koffi from 'koffi';
import { RAW_JOB_TITLE, type Spooler, SpoolerError } from '../helper/spooler.ts';
import { parallelPorts, usbPorts } from './ports.ts';
import { type JobInfo, type PrinterInfo, queueFromInfo, remoteQueue, waitingJobs } from './queue-records.ts';
import {
  CONNECTED_PRINTERS,
  defaultPrinter,
  type Handle,
  LOCAL_PRINTERS,
  lastWindowsError,
  openQueue,
  printerNames,
  readPrinters,
  readRecords,
  winspool,
  withPrinter,
} from './winspool.ts';

const structFields = (type: string, names: string) =>
  Object.fromEntries(names.split(' ').map((name) => [name, type]));

export const PRINTER_INFO_2 = koffi.struct({
  ...structFields('str16', 'server name share port driver comment location'),
  devmode: 'void *',
  ...structFields('str16', 'separator processor datatype parameters'),
  security: 'void *',
  ...structFields('uint32', 'attributes priority defaultPriority from until status jobs pagesAMinute'),
});
export const JOB_INFO_1 = koffi.struct({
  id: 'uint32',
  ...structFields('str16', 'printer machine user document datatype statusText'),
  ...structFields('uint32', 'status priority position pages pagesPrinted'),
  submitted: koffi.array('uint16', 8),
});
const DOC_INFO_1 = koffi.struct(structFields('str16', 'title file datatype'));

const getPrinter = winspool.func(
  'int __stdcall GetPrinterW(void *printer, uint32 level, void *info, uint32 size, _Out_ uint32 *needed)',
);
const enumJobs = winspool.func(
  'int __stdcall EnumJobsW(void *printer, uint32 first, uint32 most, uint32 level, void *list, uint32 size, _Out_ uint32 *needed, _Out_ uint32 *count)',
);
const setJob = winspool.func(
  'int __stdcall SetJobW(void *printer, uint32 job, uint32 level, void *info, uint32 command)',
);
const startDoc = winspool.func('__stdcall', 'StartDocPrinterW', 'uint32', [
  'void *',
  'uint32',
  koffi.pointer(DOC_INFO_1),
]);
const writePrinter = winspool.func(
  'int __stdcall WritePrinter(void *printer, void *bytes, uint32 size, _Out_ uint32 *written)',
);
const startPage = winspool.func('int __stdcall StartPagePrinter(void *printer)');
const endPage = winspool.func('int __stdcall EndPagePrinter(void *printer)');
const endDoc = winspool.func('int __stdcall EndDocPrinter(void *printer)');
const abortPrinter = winspool.func('int __stdcall AbortPrinter(void *printer)');

const ALL_JOBS = 0xffff;
const DELETE_JOB = 5;

function writeDocument(printer: Handle, bytes: Uint8Array): void {
  const written = [0];
  if (!writePrinter(printer, bytes, bytes.length, written)) throw lastWindowsError('WRITE_FAILED');
  if (written[0] !== bytes.length) {
    throw new SpoolerError('SHORT_WRITE', `Очередь приняла ${written[0]} из ${bytes.length} байт`);
  }
  if (!endPage(printer) || !endDoc(printer)) throw lastWindowsError('WRITE_FAILED');
}

export function createWindowsSpooler(): Spooler {
  return {
    defaultQueue: async () => defaultPrinter(),

    async queues() {
      const localQueues = readPrinters<PrinterInfo>(LOCAL_PRINTERS, 2, PRINTER_INFO_2).map(queueFromInfo);
      const others = printerNames(CONNECTED_PRINTERS).filter(
        (name) => !localQueues.some((queue) => queue.name === name),
      );
      return [...localQueues, ...others.map(remoteQueue)];
    },

    queue: async (name) =>
      withPrinter(name, (printer) => {
        const [info] = readRecords<PrinterInfo>('OPEN_FAILED', PRINTER_INFO_2, (list, size, needed) =>
          getPrinter(printer, 2, list, size, needed),
        );
        return queueFromInfo(info!);
      }),

    jobs: async (name) =>
      withPrinter(name, (printer) =>
        waitingJobs(
          readRecords<JobInfo>('JOBS_FAILED', JOB_INFO_1, (...list) =>
            enumJobs(printer, 0, ALL_JOBS, 1, ...list),
          ),
        ),
      ),

    usbPorts,
    parallelPorts: async () => parallelPorts(),

    async send(name, bytes, beforeWrite) {
      const { printer, close } = openQueue(name);
      try {
        const job = startDoc(printer, 1, { title: RAW_JOB_TITLE, file: null, datatype: 'RAW' });
        if (!job || !startPage(printer)) throw lastWindowsError('START_FAILED');
        await beforeWrite();
        writeDocument(printer, bytes);
        return job;
      } catch (error) {
        // Cancel the job. Otherwise closing the queue would print half a receipt.
        abortPrinter(printer);
        throw error;
      } finally {
        close();
      }
    },

    deleteJob: async (name, job) =>
      withPrinter(name, (printer) => {
        if (!setJob(printer, job, 0, null, DELETE_JOB)) throw lastWindowsError('DELETE_FAILED');
      }),
  };
}
