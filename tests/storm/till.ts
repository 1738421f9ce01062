import type { Worker } from 'node:worker_threads';
import { createTestHost } from '../../app/test-host.ts';
import { answerParent } from './child.ts';

/**
 * The till's host without its window: `node till.ts FOLDER CONFIG`. Its clock runs 25 times as fast. So
 * probes, uploads, synchronisations and time-outs come more often, but in their usual order.
 */
const CLOCK_SPEED = 25;
const [userDataPath, settings] = process.argv.slice(2);

const { setTimeout: realTimeout, setInterval: realInterval } = globalThis;
globalThis.setTimeout = ((run: () => void, ms = 0) =>
  realTimeout(run, ms / CLOCK_SPEED)) as typeof setTimeout;
globalThis.setInterval = ((run: () => void, ms = 0) =>
  realInterval(run, ms / CLOCK_SPEED)) as typeof setInterval;
for (const clock of [Date, performance]) {
  const now = clock.now.bind(clock);
  const start = now();
  clock.now = () => start + (now() - start) * CLOCK_SPEED;
}

const databaseWorkers = new Set<Worker>();
process.on('worker', (worker: Worker) => {
  databaseWorkers.add(worker);
  worker.on('exit', () => databaseWorkers.delete(worker));
});

const { host, handlers } = createTestHost({ userDataPath, settings: JSON.parse(settings!) });
host.config.setSelectedCashier({ id: 1 });
host.link.start();
host.sync.start();

const calls = {
  ready: () => host.database.init(),
  /** Ends the database thread, even in the middle of its work. */
  killWorker: () => Promise.all([...databaseWorkers].map((worker) => worker.terminate())),
  mode: () => host.database.getDbMode(),
  stock: async (barcode: string) => (await host.database.getProductByBarcode(barcode))?.stock_quantity,
};
answerParent((name) => (name in calls ? calls[name as 'stock'] : handlers[name as 'save-offline-sale']!));
