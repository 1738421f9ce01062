import { DatabaseSync } from 'node:sqlite';
import { parentPort, workerData } from 'node:worker_threads';

/** The least that a lookup in a worker thread can do: one message in, one row read, one message out. */
const lookup = new DatabaseSync(workerData).prepare('SELECT * FROM products_a WHERE barcode = ?');
parentPort!.on('message', (barcode) => parentPort!.postMessage(lookup.get(barcode)));
parentPort!.postMessage('ready');
