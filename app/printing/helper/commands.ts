/*
 * Carries out one command line of the print helper on a `Spooler`: it lists printers, sends a
 * receipt, watches jobs or deletes old ones. `runCommand` reads the arguments, hands them to the
 * function for that command, and turns whatever is thrown there into an answer with `ok: false`.
 * Sending and purging first settle which queue is meant, and an empty name stands for the default
 * one. While sending, a separate line with a `stage` goes out ahead of the final answer.
 */
import { errorText } from '../../records/result.ts';
import { takeCensus } from './census.ts';
import { type Spooler, SpoolerError } from './spooler.ts';
import { watchJobs } from './watch-jobs.ts';

export interface HelperStreams {
  readInput(): Promise<Uint8Array>;
  /** Resolves when the line has left this process. */
  writeLine(line: object): Promise<void>;
}

/** Runs one command of the print helper. A failure is returned as an answer, not thrown. */
export async function runCommand(
  spooler: Spooler,
  args: string[],
  streams: HelperStreams,
): Promise<{ ok: boolean }> {
  const [command, queue = '', ...rest] = args;
  const [first = 0, second = 0, third = 0] = rest.map(Number);
  try {
    // Keep `await` in these returns. Without it, a rejected promise would leave the function
    // without passing through the `catch` below.
    if (command === 'list') return await takeCensus(spooler, queue === 'ids');
    // Missing numbers have become 0 and pass, but a word such as "abc" becomes NaN and ends in the
    // usage error.
    if (![first, second, third].every(Number.isFinite)) throw usageError();
    if (command === 'send') return await sendInput(spooler, queue, streams);
    if (command === 'watch') return await watchJobs(spooler, { queue, job: first, ms: second, since: third });
    // The age must be given. If it were left out, it would count as 0 and every waiting job would
    // be old enough to delete.
    if (command === 'purge' && rest.length) return await purgeOldJobs(spooler, queue, first);
    throw usageError();
  } catch (error) {
    return failureAnswer(error);
  }
}

/**
 * Errors other than `SpoolerError` get the general code FAILED and keep their own message.
 */
export function failureAnswer(error: unknown) {
  const { code, win32 } = error instanceof SpoolerError ? error : { code: 'FAILED', win32: undefined };
  return { ok: false, error: code, win32, message: errorText(error) };
}

const usageError = () =>
  new SpoolerError('USAGE', 'list [ids] | send QUEUE | watch QUEUE JOB MS SINCE | purge QUEUE SECONDS');

async function queueOrDefault(spooler: Spooler, queue: string): Promise<string> {
  const name = queue || (await spooler.defaultQueue());
  if (!name) throw new SpoolerError('NO_PRINTER', 'Принтер не выбран, и принтера по умолчанию нет');
  return name;
}

async function sendInput(spooler: Spooler, queue: string, { readInput, writeLine }: HelperStreams) {
  const bytes = await readInput();
  // Checked before the `write` line goes out, so empty input is not taken for a receipt that may
  // be on paper.
  if (!bytes.length) throw new SpoolerError('NO_DATA', 'Нечего печатать');
  const printer = await queueOrDefault(spooler, queue);
  // Report this before the first byte is sent. If this process then hangs or crashes, the till knows that the
  // receipt may be printed, and does not print it again.
  const job = await spooler.send(printer, bytes, () => writeLine({ stage: 'write' }));
  return { ok: true, job, printer };
}

async function purgeOldJobs(spooler: Spooler, queue: string, minimumAgeSec: number) {
  const printer = await queueOrDefault(spooler, queue);
  const counts = { deleted: 0, failed: 0, skipped: 0 };
  let firstError: unknown;
  for (const { id, queuedAt } of await spooler.jobs(printer)) {
    // With a minimum of 300 seconds, a job that has waited 299 seconds is skipped and one that has
    // waited 300 is deleted.
    if (Date.now() - queuedAt < minimumAgeSec * 1000) {
      counts.skipped++;
      continue;
    }
    // A job that can't be deleted is counted, and the loop goes on to the next one.
    try {
      await spooler.deleteJob(printer, id);
      counts.deleted++;
    } catch (error) {
      counts.failed++;
      firstError ??= error;
    }
  }
  // One failure is enough for `ok: false`, with the first error as the reason. The counts are
  // still included, so the caller sees how many jobs were deleted all the same.
  return { ...(counts.failed ? failureAnswer(firstError) : { ok: true }), ...counts };
}
