import { errorText } from '../../records/result.ts';
import { list } from './list.ts';
import { type Spooler, SpoolerError } from './spooler.ts';
import { watch } from './watch.ts';

export interface Streams {
  read(): Promise<Uint8Array>;
  /** Ends when the line has left this process. */
  say(line: object): Promise<void>;
}

/** The answer to one command line; a failure is an answer too. */
export async function answer(spooler: Spooler, args: string[], streams: Streams): Promise<{ ok: boolean }> {
  const [command, queue = '', ...rest] = args;
  const [first = 0, second = 0, third = 0] = rest.map(Number);
  try {
    if (command === 'list') return await list(spooler, queue === 'ids');
    if (![first, second, third].every(Number.isFinite)) throw usage();
    if (command === 'send') return await send(spooler, queue, streams);
    if (command === 'watch') return await watch(spooler, { queue, job: first, ms: second, since: third });
    if (command === 'purge' && rest.length) return await purge(spooler, queue, first);
    throw usage();
  } catch (error) {
    return failure(error);
  }
}

export function failure(error: unknown) {
  const { code, win32 } = error instanceof SpoolerError ? error : { code: 'FAILED', win32: undefined };
  return { ok: false, error: code, win32, message: errorText(error) };
}

const usage = () =>
  new SpoolerError('USAGE', 'list [ids] | send QUEUE | watch QUEUE JOB MS SINCE | purge QUEUE SECONDS');

async function queueOrDefault(spooler: Spooler, queue: string): Promise<string> {
  const name = queue || (await spooler.defaultQueue());
  if (!name) throw new SpoolerError('NO_PRINTER', 'Принтер не выбран, и принтера по умолчанию нет');
  return name;
}

async function send(spooler: Spooler, queue: string, { read, say }: Streams) {
  const bytes = await read();
  if (!bytes.length) throw new SpoolerError('NO_DATA', 'Нечего печатать');
  const printer = await queueOrDefault(spooler, queue);
  // Said before the bytes go: if this process hangs or dies over them, the till must not print a second copy.
  const job = await spooler.send(printer, bytes, () => say({ stage: 'write' }));
  return { ok: true, job, printer };
}

async function purge(spooler: Spooler, queue: string, minimumAgeSec: number) {
  const printer = await queueOrDefault(spooler, queue);
  const counts = { deleted: 0, failed: 0, skipped: 0 };
  let firstError: unknown;
  for (const { id, queuedAt } of await spooler.jobs(printer)) {
    if (Date.now() - queuedAt < minimumAgeSec * 1000) {
      counts.skipped++;
      continue;
    }
    try {
      await spooler.remove(printer, id);
      counts.deleted++;
    } catch (error) {
      counts.failed++;
      firstError ??= error;
    }
  }
  return { ...(counts.failed ? failure(firstError) : { ok: true }), ...counts };
}
