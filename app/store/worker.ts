import { flushCompileCache } from 'node:module';
import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../records/result.ts';
import { isLongList, readSlice, serializeInSlices } from './list-slices.ts';
import { isDamageError } from './salvage.ts';
import { serveDatabase } from './serve.ts';
import type { MessageFromWorker, MessageToWorker } from './worker-messages.ts';

const hostPort = parentPort!;
const database = serveDatabase(workerData.file);
/** Long lists by the call that will follow them, each at its argument's place. */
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
  // The next start finds the damage and repairs it; the host then knows that it reads a new database.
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

// For the next start, like the host's own files.
flushCompileCache();
