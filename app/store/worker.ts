import { flushCompileCache } from 'node:module';
import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../records/result.ts';
import { isLongList, readSlice, serializeInSlices } from './list-slices.ts';
import { isDamageError } from './salvage.ts';
import { serveDatabase } from './serve.ts';
import type { MessageFromWorker, MessageToWorker } from './worker-messages.ts';

const hostPort = parentPort!;
const database = serveDatabase(workerData.file);
/**
 * Long lists that arrived before their call. The key is the call's id. Each list is at the position of its
 * argument.
 */
const receivedLists = new Map<number, unknown[][]>();

const sendToHost = (message: MessageFromWorker) => hostPort.postMessage(message);

hostPort.on('message', (message: MessageToWorker) => {
  if (message.type === 'rpc') void answerCall(message);
  else if (message.type === 'rpc-slice') receiveSlice(message);
});

function receiveSlice({ id, arg, slice }: Extract<MessageToWorker, { type: 'rpc-slice' }>): void {
  const lists = receivedLists.get(id) ?? [];
  receivedLists.set(id, lists);
  lists[arg] ??= [];
  for (const row of readSlice(slice)) lists[arg].push(row);
}

async function answerCall({ id, method, args }: Extract<MessageToWorker, { type: 'rpc' }>): Promise<void> {
  const lists = receivedLists.get(id) ?? [];
  receivedLists.delete(id);
  let isDamaged = false;
  try {
    const called = database.call(
      method,
      args.map((value, arg) => lists[arg] ?? value),
    );
    const result = called instanceof Promise ? await called : called;
    sendToHost({
      type: 'rpc-result',
      id,
      ...(isLongList(result) ? { slices: await sliceList(result) } : { result }),
    });
  } catch (error) {
    const { stack } = error as Error;
    sendToHost({ type: 'rpc-result', id, error: { message: errorText(error), stack } });
    isDamaged = isDamageError(error);
  }
  // End this thread. The next one finds the damage at its start and repairs the file, and the host notices
  // that the database was opened again.
  if (isDamaged || database.isDamaged()) process.exit(1);
}

async function sliceList(list: unknown[]): Promise<Uint8Array[]> {
  const slices: Uint8Array[] = [];
  for await (const slice of serializeInSlices(list)) slices.push(slice);
  return slices;
}

try {
  database.call('init', []);
  sendToHost({ type: 'ready' });
} catch (error) {
  sendToHost({ type: 'init-error', error: errorText(error) });
}

// Save the compiled code now, so that the next start is faster.
flushCompileCache();
