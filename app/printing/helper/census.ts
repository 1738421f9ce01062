import type { CensusPrinter, PrinterCensus } from '../records.ts';
import { isUsbPresent, type Spooler } from './spooler.ts';

const HELPER_VERSION = '1.0';
/** The list of jobs is cut, because a queue that nobody looked at for a month can hold thousands. */
const MAX_LISTED_JOBS = 20;

export async function takeCensus(spooler: Spooler, withDeviceIds: boolean): Promise<PrinterCensus> {
  const defaultQueue = await spooler.defaultQueue();
  const queues = await Promise.all(
    (await spooler.queues()).map(async (queue) => ({
      queue,
      // Don't read the jobs of another computer's queue: if that computer is off, the answer may take
      // minutes. If one queue can't be read, the others are still listed.
      jobs: queue.details ? await spooler.jobs(queue.name).catch(() => []) : [],
    })),
  );
  // Ask the printers for their device ids only while no job is waiting. Cheap printers lose the receipt that
  // they are printing when they are asked.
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
