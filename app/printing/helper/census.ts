import type { CensusPrinter, PrinterCensus } from '../records.ts';
import { isUsbPresent, type Spooler } from './spooler.ts';

const HELPER_VERSION = '1.0';
/** A queue that nobody looked at for a month holds thousands. */
const MAX_LISTED_JOBS = 20;

export async function takeCensus(spooler: Spooler, withDeviceIds: boolean): Promise<PrinterCensus> {
  const defaultQueue = await spooler.defaultQueue();
  const queues = await Promise.all(
    (await spooler.queues()).map(async (queue) => ({
      queue,
      // Another computer may take minutes to say that it is off, and one locked queue must not hide the rest.
      jobs: queue.details ? await spooler.jobs(queue.name).catch(() => []) : [],
    })),
  );
  // Cheap printers lose the receipt under way when they are asked who they are.
  const usb = await spooler.usbPorts(withDeviceIds && queues.every(({ jobs }) => !jobs.length));

  const printers = queues.map(({ queue, jobs }): CensusPrinter => {
    const listed = jobs.map(({ doc, status, queuedAt }) => ({
      doc,
      status,
      age_sec: Math.max(0, Math.floor((Date.now() - queuedAt) / 1000)),
    }));
    return {
      ...queue,
      default: queue.name === defaultQueue,
      usb_present: queue.details ? isUsbPresent(queue.port, usb) : null,
      jobs: jobs.length,
      oldest_job_sec: Math.max(0, ...listed.map((job) => job.age_sec)),
      job_list: listed.slice(0, MAX_LISTED_JOBS),
    };
  });
  const lpt = await spooler.parallelPorts();
  return { ok: true, v: HELPER_VERSION, default: defaultQueue, printers, usb: usb ?? [], lpt };
}
