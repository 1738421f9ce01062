import { PassThrough } from 'node:stream';
import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../records/result.ts';
import type { FromWorker, ToWorker } from './messages.ts';
import { isDamage } from './salvage.ts';
import { serveDatabase } from './serve.ts';
import { inSlices, isLong, rowsOf } from './transfer.ts';

type Call = Extract<ToWorker, { type: 'rpc' }>;

const host = parentPort!;
const database = serveDatabase(workerData.userDataPath);
/** Long lists that are still arriving, by call and argument. */
const arriving = new Map<string, PassThrough>();

const tell = (message: FromWorker) => host.postMessage(message);

host.on('message', (message: ToWorker) => {
  if (message.type === 'rpc') void answer(message);
  else if (message.type === 'rpc-slice') takeSlice(message);
});

function takeSlice({ id, arg, slice }: Extract<ToWorker, { type: 'rpc-slice' }>): void {
  const list = arriving.get(`${id}/${arg}`);
  if (slice) {
    list?.write(slice);
  } else {
    list?.end();
    arriving.delete(`${id}/${arg}`);
  }
}

async function answer(message: Call): Promise<void> {
  const { id, method } = message;
  let isDamaged = false;
  try {
    const args = message.long ? await withLists(message) : message.args;
    const called = database.call(method, args);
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

/** Most operations need their lists whole; a catalogue is stored while it is still arriving. */
async function withLists({ id, method, args, long }: Call): Promise<unknown[]> {
  const lists = long!.map((arg) => {
    const list = new PassThrough({ objectMode: true });
    arriving.set(`${id}/${arg}`, list);
    return { arg, list };
  });
  const complete = [...args];
  for (const { arg, list } of lists) {
    complete[arg] =
      method === 'syncProducts' && arg === 0 ? unpacked(list) : (await list.toArray()).flatMap(rowsOf);
  }
  return complete;
}

/** Unpacks no more than is being written: a sale must not wait until the last slice is unpacked. */
async function* unpacked(slices: AsyncIterable<Uint8Array>): AsyncGenerator<unknown[]> {
  for await (const slice of slices) yield rowsOf(slice);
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
