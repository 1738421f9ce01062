import type { CensusPrinter, PrinterCensus } from '../records.ts';
import { isUsbPresent, type Spooler } from './spooler.ts';

const HELPER_VERSION = '1.0';
/** A queue that nobody looked at for a month holds thousands. */
const LISTED_JOBS = 20;

export async function list(spooler: Spooler, ids: boolean): Promise<PrinterCensus> {
  const usual = await spooler.defaultQueue();
  const queues = await Promise.all(
    (await spooler.queues()).map(async (queue) => ({
      queue,
      // Another computer may take minutes to say that it is off, and one locked queue must not hide the rest.
      jobs: queue.details ? await spooler.jobs(queue.name).catch(() => []) : [],
    })),
  );
  // Cheap printers lose the receipt under way when they are asked who they are.
  const usb = await spooler.usbPorts(ids && queues.every(({ jobs }) => !jobs.length));

  const printers = queues.map(({ queue, jobs }): CensusPrinter => {
    const listed = jobs.map(({ doc, status, queuedAt }) => ({
      doc,
      status,
      age_sec: Math.max(0, Math.floor((Date.now() - queuedAt) / 1000)),
    }));
    return {
      ...queue,
      default: queue.name === usual,
      usb_present: queue.details ? isUsbPresent(queue.port, usb) : null,
      jobs: jobs.length,
      oldest_job_sec: Math.max(0, ...listed.map((job) => job.age_sec)),
      job_list: listed.slice(0, LISTED_JOBS),
    };
  });
  const lpt = await spooler.parallelPorts();
  return { ok: true, v: HELPER_VERSION, default: usual, printers, usb: usb ?? [], lpt };
}
