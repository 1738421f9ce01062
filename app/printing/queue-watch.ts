import type { Host } from '../host.ts';
import type { WatchAnswer } from './helper/watch-jobs.ts';
import type { PrintHelper } from './print-helper.ts';
import type { PrintKind, QueueCause, QueueFate, QueueProblem } from './records.ts';

const QUEUE_WATCH_MS = 25_000;
const QUEUE_WATCH_NETWORK_MS = 60_000;

/**
 * Watches whether a job is printed. Job 0 means every job that was queued after `since`, because printing
 * through a driver returns no job number. Never rejects.
 */
export type WatchQueue = (kind: PrintKind, printer: string, job?: number, since?: number) => Promise<void>;

/** If several things are wrong, returns the one that must be repaired first. */
export function queueCause(answer: WatchAnswer): QueueCause {
  if (answer.fate === 'no_printer' || answer.fate === 'open_failed') return answer.fate;
  if (answer.virtual) return 'virtual';
  if (answer.usb_present === false) return 'port_absent';
  if (answer.work_offline) return 'work_offline';
  const words = [...(answer.printer_status ?? []), ...(answer.job_status ?? [])];
  const statusWord = (['paused', 'paper_out', 'offline'] as const).find((word) => words.includes(word));
  return statusWord ?? (answer.fate === 'error' ? 'error' : 'stuck');
}

function toQueueProblem(kind: PrintKind, printer: string, answer: WatchAnswer): QueueProblem {
  return {
    kind,
    cause: queueCause(answer),
    fate: answer.fate as QueueFate,
    printer: answer.printer || printer,
    port: answer.port ?? '',
    is_default: Boolean(answer.is_default),
    usb_present: answer.usb_present ?? null,
    usb_ports: (answer.usb ?? []).map(({ port }) => port),
    jobs_in_queue: answer.jobs_in_queue ?? 0,
    printer_status: answer.printer_status ?? [],
    job_status: answer.job_status ?? [],
    job_status_text: (answer.job_status_text ?? '').slice(0, 80),
    message: (answer.message ?? '').slice(0, 120),
    ms: answer.ms ?? 0,
  };
}

/** A print queue accepts jobs even without a printer. Only a watch shows that nothing was printed. */
export function createQueueWatch(
  host: Pick<Host, 'window' | 'telemetry'>,
  helper: Pick<PrintHelper, 'available' | 'watch'>,
): WatchQueue {
  const watchedQueues = new Set<string>();
  let helperFailReported = false;
  const trackFailure = (details: object) =>
    host.telemetry.trackDebugEvent('pos.print.result', { success: false, ...details });

  function reportProblem(kind: PrintKind, printer: string, answer: WatchAnswer): void {
    // Without a `fate`, or with `helper_failed`, the print helper itself has failed. That
    // says nothing about the receipt.
    if (answer.fate && answer.fate !== 'helper_failed') {
      const problem = toQueueProblem(kind, printer, answer);
      trackFailure({
        reason: problem.cause,
        via: kind,
        slow: false,
        focus_lost: false,
        ...problem,
        kind: 'queue',
      });
      host.window.push('print-queue-problem', problem);
    } else if (!helperFailReported) {
      helperFailReported = true;
      trackFailure({
        kind: 'helper',
        reason: (answer.error ?? '').slice(0, 120),
        printer: printer.slice(0, 60),
      });
    }
  }

  return async (kind, printer = '', job = 0, since = 0) => {
    const key = printer.toLowerCase();
    if (!helper.available() || watchedQueues.has(key)) return;
    watchedQueues.add(key);
    try {
      const watchMs = printer.startsWith('\\\\') ? QUEUE_WATCH_NETWORK_MS : QUEUE_WATCH_MS;
      const answer = await helper.watch(printer, job, watchMs, since);
      if (!answer.ok) reportProblem(kind, printer, answer);
    } catch {
      // Ignore errors, because the watch only explains problems. It must never disturb printing.
    } finally {
      watchedQueues.delete(key);
    }
  };
}
