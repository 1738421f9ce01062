/*
 * Turns runs of the helper program into results for the host. Each request becomes a list of
 * arguments for `runs.run`, which reports the parsed answer, a timeout or a start error, and the
 * methods translate that into a result with a readable text. `list` and `send` also note their
 * last error or success in `lastResults`, which `getStatus` joins with the runner's own status.
 * `watch` and `purge` leave those notes alone.
 */
import type { WatchAnswer } from './helper/watch-jobs.ts';
import { createHelperRunner, type HelperAnswer, type HelperRun } from './helper-runner.ts';
import type { CensusResult, HelperStatus, PrinterCensus, PurgeResult } from './records.ts';

/**
 * `job` is 0 if the helper gave no number, and `printer` is then still the requested name if the
 * helper named none.
 */
export type SendResult = { success: true; job: number; printer: string } | { success: false; error: string };
export type PrintHelper = ReturnType<typeof createPrintHelper>;

const NO_ANSWER_TEXT = 'Помощник печати не ответил';
const UNCLEAR_ANSWER_TEXT = 'Помощник печати ответил непонятно';

const toSeconds = (ms: number) => Math.round(ms / 1000);

/**
 * For example, `SHORT_WRITE` with `win32` 5 and the message «Отказано» gives `ERR:SHORT_WRITE
 * win32=5: Отказано`. A `win32` of 0 is left out.
 */
const helperErrorText = ({ error, win32, message }: HelperAnswer) =>
  `ERR:${error || 'UNKNOWN'}${win32 ? ` win32=${win32}` : ''}${message ? `: ${message}` : ''}`;

/**
 * The pages read the code of this error. After `WRITE_FAILED`, `SHORT_WRITE` and `WRITE_TIMEOUT` the receipt
 * may be printed already, so they do not print it again.
 */
function findSendError(
  { json, wrote, timedOut, startError, code }: HelperRun,
  queue: string,
  ms: number,
): string | null {
  if (startError) return `ERR:HELPER_START ${startError}`;
  // A timeout is checked before the answer, so an answer from a run that timed out is not used.
  if (timedOut && wrote) {
    return `ERR:WRITE_TIMEOUT Очередь «${queue || 'по умолчанию'}» не приняла чек за ${toSeconds(ms)} с`;
  }
  if (timedOut) return `ERR:HELPER_TIMEOUT ${NO_ANSWER_TEXT} за ${toSeconds(ms)} с`;
  // Only a strict `true` is a success; `ok: 1` becomes an error.
  if (json) return json.ok === true ? null : helperErrorText(json);
  // Node gives no exit code for a process that was ended by a signal, so the text then leaves it
  // out.
  const exit = code === null ? '' : ` (код ${code})`;
  return `ERR:${wrote ? 'WRITE_FAILED' : 'HELPER_EMPTY'} Помощник печати завершился без ответа${exit}`;
}

/**
 * Gives the host access to the print queues. Failures are returned, not thrown. An empty queue
 * name means the default printer.
 */
export function createPrintHelper() {
  const { status, ...runs } = createHelperRunner();
  const lastResults: Pick<HelperStatus, 'helperVersion' | 'lastError' | 'lastOkAt'> = {
    helperVersion: null,
    lastError: null,
    lastOkAt: null,
  };

  // Keeps the error for `getStatus`. A later success sets `lastOkAt` but does not clear
  // `lastError`.
  function noteFailure(error: string) {
    lastResults.lastError = error;
    return { success: false as const, error };
  }

  return {
    ...runs,
    getStatus: (): HelperStatus => ({ ...status(), ...lastResults }),

    async list(timeoutMs = 10_000, { ids = false } = {}): Promise<CensusResult> {
      const { json, timedOut, startError } = await runs.run(ids ? ['list', 'ids'] : ['list'], { timeoutMs });
      if (startError) return noteFailure(startError);
      if (timedOut) return noteFailure(`${NO_ANSWER_TEXT} за ${toSeconds(timeoutMs)} с (список принтеров)`);
      if (json?.ok !== true) return noteFailure(json ? helperErrorText(json) : UNCLEAR_ANSWER_TEXT);
      // An answer without a version keeps the one that is already known.
      lastResults.helperVersion = json.v ?? lastResults.helperVersion;
      lastResults.lastOkAt = new Date().toISOString();
      return { success: true, data: json as PrinterCensus };
    },

    async send(queue: string, bytes: Uint8Array, timeoutMs = 20_000): Promise<SendResult> {
      const run = await runs.run(['send', queue], { input: bytes, timeoutMs });
      const error = findSendError(run, queue, timeoutMs);
      if (error) return noteFailure(error);
      lastResults.lastOkAt = new Date().toISOString();
      return { success: true, job: run.json?.job || 0, printer: run.json?.printer || queue };
    },

    /** Job 0 means every job that was queued after `since`. */
    async watch(queue: string, job = 0, watchMs = 25_000, since = 0): Promise<WatchAnswer> {
      // The order must match the command line of the helper: queue, job, milliseconds, since.
      const args = ['watch', queue, job, watchMs, since].map(String);
      // The helper may go on for 6 s after the watch to wait for a late job. With 25 s it can need
      // a little over 31 s, and it is stopped at 35 s.
      const { json, timedOut, startError } = await runs.run(args, { timeoutMs: watchMs + 10_000 });
      // An answer with `ok: false` is passed on as it is. Its shape is not checked, so `fate` can
      // be missing.
      if (json && !timedOut) return json as WatchAnswer;
      const error = startError ?? (timedOut ? `${NO_ANSWER_TEXT} (слежка за очередью)` : UNCLEAR_ANSWER_TEXT);
      return { ok: false, fate: 'helper_failed', error };
    },

    async purge(queue: string, minimumAgeSec = 20): Promise<PurgeResult> {
      // 7.9 becomes 7 and -5 becomes 0. `NaN` and infinity become 20, so the helper gets a whole
      // number of seconds.
      const age = Number.isFinite(minimumAgeSec) ? Math.max(0, Math.floor(minimumAgeSec)) : 20;
      const { json, timedOut, startError } = await runs.run(['purge', queue, String(age)]);
      // After a timeout or without an answer, the counts are all 0.
      const answer = (!timedOut && json) || {};
      const counts = {
        deleted: answer.deleted || 0,
        failed: answer.failed || 0,
        skipped: answer.skipped || 0,
      };
      if (answer.ok === true) return { success: true, ...counts };
      // The helper's message is preferred to its error code. The counts are returned with the
      // error too, because some jobs may have been deleted before the failure.
      const error =
        startError ?? (timedOut ? NO_ANSWER_TEXT : answer.message || answer.error || UNCLEAR_ANSWER_TEXT);
      return { success: false, ...counts, error };
    },
  };
}
