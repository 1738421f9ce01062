import { setTimeout as sleep } from 'node:timers/promises';
import { errorText } from '../../records/result.ts';
import type { QueueFate } from '../records.ts';
import { isUsbPresent, type Job, type Spooler } from './spooler.ts';

const CHECK_INTERVAL_MS = 250;
/** A shorter error is ignored. A printer that wakes up reports an error for a moment, and then prints. */
const MAX_ERROR_MS = 3000;
/**
 * A receipt that came near the end of the watch still gets up to this time to be printed. The till kills the
 * helper 10 s after the end of the watch, so this time must be shorter.
 */
const LATE_JOB_MS = 6000;
/** CUPS gives the time of a job only in whole seconds, so a job can seem to be older than it is. */
const CLOCK_SLACK_MS = 1000;

/** The result of a watch. If a job was not printed, the other fields may explain why. */
export interface WatchAnswer {
  ok: boolean;
  fate: QueueFate | 'done' | 'helper_failed';
  error?: string;
  printer?: string;
  port?: string;
  is_default?: boolean;
  virtual?: boolean;
  usb_present?: boolean;
  work_offline?: boolean;
  usb?: { port: string }[];
  jobs_in_queue?: number;
  printer_status?: string[];
  job_status?: string[];
  job_status_text?: string;
  message?: string;
  ms?: number;
}

export interface WatchRequest {
  queue: string;
  /** The number of the job; 0 means every job that was queued after `since`. */
  job: number;
  ms: number;
  since: number;
}

const steadyClock = { now: () => performance.now(), sleep: (ms: number): Promise<void> => sleep(ms) };

export async function watchJobs(
  spooler: Spooler,
  wanted: WatchRequest,
  clock = steadyClock,
): Promise<WatchAnswer> {
  const defaultQueue = await spooler.defaultQueue();
  const printer = wanted.queue || defaultQueue;
  if (!printer) return { ok: false, fate: 'no_printer' };
  const printerFields = { printer, is_default: printer.toLowerCase() === defaultQueue.toLowerCase() };
  try {
    const unprinted = await findUnprintedJob(spooler, { ...wanted, queue: printer }, clock);
    if (!unprinted) return { ok: true, fate: 'done' };
    const queue = await spooler.queue(printer);
    const usb = await spooler.usbPorts(false);
    return {
      ok: false,
      fate: unprinted.job.status.includes('error') ? 'error' : 'stuck',
      ...printerFields,
      port: queue.port,
      virtual: queue.virtual,
      usb_present: (queue.details ? isUsbPresent(queue.port, usb) : null) ?? undefined,
      work_offline: queue.work_offline,
      usb: usb ?? [],
      jobs_in_queue: unprinted.inQueue,
      printer_status: queue.status,
      job_status: unprinted.job.status,
      job_status_text: unprinted.job.statusText,
      ms: Math.round(unprinted.waitedMs),
    };
  } catch (error) {
    return { ok: false, fate: 'open_failed', ...printerFields, message: errorText(error) };
  }
}

async function findUnprintedJob(spooler: Spooler, wanted: WatchRequest, clock: typeof steadyClock) {
  const isWatched = ({ id, queuedAt }: Job) =>
    wanted.job ? id === wanted.job : queuedAt >= wanted.since - CLOCK_SLACK_MS;
  const start = clock.now();
  const firstSeen = new Map<number, number>();
  let lastWithoutError = start;

  for (; ; await clock.sleep(CHECK_INTERVAL_MS)) {
    const all = await spooler.jobs(wanted.queue);
    const watched = all.filter(isWatched);
    const now = clock.now();
    for (const { id } of watched) if (!firstSeen.has(id)) firstSeen.set(id, now);

    const failing = watched.find(({ status }) => status.includes('error'));
    const job = failing ?? watched[0];
    if (!job) return null;
    if (!failing) lastWithoutError = now;
    const waitedMs = now - firstSeen.get(job.id)!;
    const overtime = now - start - wanted.ms;
    const isStuck = overtime >= 0 && waitedMs >= Math.min(wanted.ms / 2, LATE_JOB_MS);
    if (isStuck || now - lastWithoutError >= MAX_ERROR_MS) return { job, waitedMs, inQueue: all.length };
    // New jobs keep coming, but each of them was printed in time, so the printer works.
    if (overtime > LATE_JOB_MS) return null;
  }
}
