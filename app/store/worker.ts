import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../records/result.ts';
import type { FromWorker, ToWorker } from './messages.ts';
import { isDamage } from './salvage.ts';
import { serveDatabase } from './serve.ts';
import { inSlices, isLong, rowsOf } from './transfer.ts';

const host = parentPort!;
const database = serveDatabase(workerData.userDataPath);
/** Long lists of calls that have not come yet, by call and argument. */
const lists = new Map<string, unknown[]>();

const tell = (message: FromWorker) => host.postMessage(message);

function takeLists(id: number, args: unknown[]): unknown[] {
  return args.map((value, at) => {
    const list = lists.get(`${id}/${at}`);
    lists.delete(`${id}/${at}`);
    return list ?? value;
  });
}

async function cut(list: unknown[]): Promise<Uint8Array[]> {
  const slices: Uint8Array[] = [];
  for await (const slice of inSlices(list)) slices.push(slice);
  return slices;
}

async function answer(id: number, method: string, args: unknown[]): Promise<void> {
  try {
    const called = database.call(method, args);
    const result = called instanceof Promise ? await called : called;
    if (isLong(result)) tell({ type: 'rpc-result', id, slices: await cut(result) });
    else tell({ type: 'rpc-result', id, result });
  } catch (error) {
    const { stack } = error as Error;
    tell({ type: 'rpc-result', id, error: { message: errorText(error), stack } });
    // The next start finds the damage and repairs it; the host then knows that it reads a new database.
    if (isDamage(error)) process.exit(1);
  }
}

host.on('message', (message: ToWorker) => {
  if (message.type === 'rpc-slice') {
    const key = `${message.id}/${message.arg}`;
    const list = lists.get(key) ?? [];
    for (const row of rowsOf(message.slice)) list.push(row);
    lists.set(key, list);
  } else if (message.type === 'rpc') {
    void answer(message.id, message.method, takeLists(message.id, message.args));
  }
});

try {
  database.call('init', []);
  tell({ type: 'ready' });
} catch (error) {
  tell({ type: 'init-error', error: errorText(error) });
}
