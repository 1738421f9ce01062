import { DatabaseSync } from 'node:sqlite';
import { parentPort, workerData } from 'node:worker_threads';

/**
 * The simplest possible lookup in a worker thread: one message in, one row read, one message out. The till's
 * lookup is compared with it.
 */
const lookup = new DatabaseSync(workerData).prepare('SELECT * FROM products_a WHERE barcode = ?');
parentPort!.on('message', (barcode) => parentPort!.postMessage(lookup.get(barcode)));
parentPort!.postMessage('ready');
