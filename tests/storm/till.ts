import type { Worker } from 'node:worker_threads';
import type { Handlers } from '../../app/bridge/contract.ts';
import { type AppConfig, defaultConfig } from '../../app/config/schema.ts';
import { type Host, startingState } from '../../app/host.ts';
import { createHttp } from '../../app/link/http.ts';
import { createLink } from '../../app/link/link.ts';
import { createShopTime } from '../../app/link/shop-time.ts';
import { createTelemetry } from '../../app/link/telemetry.ts';
import { createLocalData } from '../../app/local-data/local-data.ts';
import { createDatabase } from '../../app/store/proxy.ts';
import { createSync } from '../../app/sync/sync.ts';
import { createUploads } from '../../app/sync/uploads/uploads.ts';
import { answerParent } from './child.ts';

/**
 * The till's host without its window: `node till.ts FOLDER CONFIG`. Its clock runs fast, so that probes,
 * uploads, synchronisations and time-outs come in their usual order, 25 times as often.
 */
const SPEED = 25;
const [userDataPath, settings] = process.argv.slice(2);

const { setTimeout: realTimeout, setInterval: realInterval } = globalThis;
globalThis.setTimeout = ((run: () => void, ms = 0) => realTimeout(run, ms / SPEED)) as typeof setTimeout;
globalThis.setInterval = ((run: () => void, ms = 0) => realInterval(run, ms / SPEED)) as typeof setInterval;
for (const clock of [Date, performance]) {
  const now = clock.now.bind(clock);
  const start = now();
  clock.now = () => start + (now() - start) * SPEED;
}

const databaseWorkers = new Set<Worker>();
process.on('worker', (worker: Worker) => {
  databaseWorkers.add(worker);
  worker.on('exit', () => databaseWorkers.delete(worker));
});

const config: AppConfig = { ...defaultConfig, ...JSON.parse(settings!) };
const handlers: Handlers = {};
const host = {
  version: '3.1.4',
  state: startingState(),
  // Nobody has signed in and no page is shown: the till sells offline and sends in the background.
  window: { current: () => null, push() {}, isOnPosOfflinePage: () => false },
  session: {},
  config: {
    load: () => ({ ...config }),
    save: (next: AppConfig) => Boolean(Object.assign(config, next)),
    getSelectedCashier: () => ({ id: 1 }),
  },
  handle: (more: Handlers) => void Object.assign(handlers, more),
} as unknown as Host;
host.telemetry = createTelemetry(host);
host.http = createHttp(host);
host.time = createShopTime(host);
host.database = createDatabase({ userDataPath: userDataPath!, config: host.config });
host.link = createLink(host);
host.uploads = createUploads(host);
host.sync = createSync(host);
createLocalData(host);
host.link.start();
host.sync.start();

const calls = {
  ready: () => host.database.init(),
  /** The database's thread ends in the middle of whatever it does. */
  killWorker: () => Promise.all([...databaseWorkers].map((worker) => worker.terminate())),
  mode: () => host.database.getDbMode(),
  stock: async (barcode: string) => (await host.database.getProductByBarcode(barcode))?.stock_quantity,
};
answerParent((name) => (name in calls ? calls[name as 'stock'] : handlers[name as 'save-offline-sale']!));
