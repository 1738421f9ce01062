import { flushCompileCache } from 'node:module';
import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../records/result.ts';
import type { FromWorker, ToWorker } from './messages.ts';
import { isDamage } from './salvage.ts';
import { serveDatabase } from './serve.ts';
import { inSlices, isLong, rowsOf } from './transfer.ts';

const host = parentPort!;
const database = serveDatabase(workerData.file);
/** Long lists by the call that will follow them, each at its argument's place. */
const arrived = new Map<number, unknown[][]>();

const tell = (message: FromWorker) => host.postMessage(message);

host.on('message', (message: ToWorker) => {
  if (message.type === 'rpc') void answer(message);
  else if (message.type === 'rpc-slice') takeSlice(message);
});

function takeSlice({ id, arg, slice }: Extract<ToWorker, { type: 'rpc-slice' }>): void {
  const lists = arrived.get(id) ?? [];
  arrived.set(id, lists);
  lists[arg] ??= [];
  for (const row of rowsOf(slice)) lists[arg].push(row);
}

async function answer({ id, method, args }: Extract<ToWorker, { type: 'rpc' }>): Promise<void> {
  const lists = arrived.get(id) ?? [];
  arrived.delete(id);
  let isDamaged = false;
  try {
    const called = database.call(
      method,
      args.map((value, arg) => lists[arg] ?? value),
    );
    const result = called instanceof Promise ? await called : called;
    tell({ type: 'rpc-result', id, ...(isLong(result) ? { slices: await cut(result) } : { result }) });
  } catch (error) {
    const { stack } = error as Error;
    tell({ type: 'rpc-result', id, error: { message: errorText(error), stack } });
    isDamaged = isDamage(error);
  }
  // The next start finds the damage and repairs it; the host then knows that it reads a new database.
  if (isDamaged || database.isDamaged()) process.exit(1);
}

async function cut(list: unknown[]): Promise<Uint8Array[]> {
  const slices: Uint8Array[] = [];
  for await (const slice of inSlices(list)) slices.push(slice);
  return slices;
}

try {
  database.call('init', []);
  tell({ type: 'ready' });
} catch (error) {
  tell({ type: 'init-error', error: errorText(error) });
}

// For the next start, like the host's own files.
flushCompileCache();
