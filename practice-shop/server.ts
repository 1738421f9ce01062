import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { DatabaseSync } from 'node:sqlite';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { BUILT_IN_PAGES } from '../app/shell/page-files.ts';
import { controlRoutes } from './control-routes.ts';
import { findOrCreatePairingCode } from './endpoints/pairing.ts';
import { answerWrongly, createFaultPlan, type Misbehaviour } from './faults.ts';
import { Answer, createRouter, jsonAnswer, Refusal, type Routes, readJsonBody } from './http.ts';
import { checkRequest, cutAnswer, dropExtras } from './keep-contract.ts';
import { jsonDigest } from './reports.ts';
import { findRoute } from './routes.ts';
import { schema, triggers } from './schema.ts';
import { fillShop } from './seed.ts';
import { readSettings, type Settings, saveSettings } from './settings.ts';
import { runInTransaction } from './transaction.ts';

export interface ShopOptions {
  /** The file for the shop's data. Without it, the data are only in memory. */
  dataPath?: string;
  /** With 0, or without a value, the shop takes a free port. */
  port?: number;
  /** How many products the shop sells. It always has at least its own products, about 300. */
  products?: number;
  settings?: Partial<Settings>;
}

const gzipBuffer = promisify(gzip);

/** A request that the shop received. Tests read and count these entries. */
interface RequestLogEntry {
  method: string;
  path: string;
  query: string;
  /** 0 until the answer is sent. It stays 0 if a fault held the answer back. */
  status: number;
}

export interface Shop {
  /** "http://127.0.0.1:PORT" */
  url: string;
  /** The shop's database, to read what was recorded or to change what the shop sells. */
  db: DatabaseSync;
  /** The folder of the built pages. */
  pages: string;
  requests: RequestLogEntry[];
  settings(): Settings;
  change(settings: Partial<Settings>): void;
  /** The current code that pairs a till with this register (1, 2 or 3). */
  pairingCode(registerId?: number): string;
  misbehave(misbehaviour: Misbehaviour): void;
  /** Ends the faults that were ordered for this path, or all faults. */
  behave(path?: string): void;
  /** Ends all sessions, or the sessions of one cashier. An administrator can do this at any moment. */
  endSessions(cashierId?: number): void;
  /** Breaks open connections and refuses new ones until `plugIn`. */
  unplug(): Promise<void>;
  /** Accepts connections again, at the same address and with the same data. */
  plugIn(): Promise<void>;
  /**
   * Adds pages that a real shop's server does not have. They get no faults and are not in `requests`. `end`
   * runs at `close`.
   */
  add(routes: Routes, end: () => Promise<unknown>): void;
  close(): Promise<void>;
}

/** The data file has other tables than this version of the shop. Practice data are not worth a migration. */
export class OtherVersionError extends Error {}

export async function createShop(options: ShopOptions = {}): Promise<Shop> {
  const db = openOrCreateShopData(options.dataPath ?? ':memory:', options.products ?? 0);
  if (options.settings) saveSettings(db, options.settings);
  const pages = BUILT_IN_PAGES;
  const faults = createFaultPlan();
  const requests: RequestLogEntry[] = [];

  const shopControls = {
    change: (settings: Partial<Settings>) => saveSettings(db, settings),
    misbehave: faults.misbehave,
    behave: faults.behave,
    endSessions(cashierId?: number) {
      db.prepare(
        'UPDATE sessions SET ended_at = ? WHERE ended_at IS NULL AND cashier_id = coalesce(?, cashier_id)',
      ).run(new Date().toISOString(), cashierId ?? null);
    },
  };
  const findControlRoute = createRouter(controlRoutes(shopControls));
  const addedPages: { find: typeof findRoute; end(): Promise<unknown> }[] = [];

  async function serveRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', url = '/', headers } = request;
    const { pathname: path, search, searchParams: query } = new URL(url, 'http://shop');
    const body = await readJsonBody(request);
    const origin = `http://${headers.host}`;
    const { extras } = readSettings(db);
    const handlerFor = (find: typeof findRoute) => async () => {
      const answer = await answerSafely(() => {
        const route = find(method, path);
        if (!route) return jsonAnswer({ success: false, error: 'Не найдено' }, 404);
        const call = { db, pages, path, params: route.params, query, headers, body, origin };
        checkRequest(method, call);
        // If the request is refused or fails, its changes in the database are undone.
        return runInTransaction(db, () => route.handler(extras ? call : dropExtras(method, call)));
      });
      return cutAnswer(method, path, answer, extras);
    };

    if (path.startsWith('/practice/')) return sendAnswer(response, await handlerFor(findControlRoute)());
    const addedPage = addedPages.find(({ find }) => find(method, path));
    if (addedPage) return sendAnswer(response, await handlerFor(addedPage.find)());
    const entry: RequestLogEntry = { method, path, query: search, status: 0 };
    if (requests.push(entry) > 10_000) requests.shift();
    response.on('finish', () => {
      entry.status = response.statusCode;
    });
    const fault = faults.takeNextFault(path);
    if (fault) return answerWrongly(fault, url, response, handlerFor(findRoute));
    await sendAnswer(response, await handlerFor(findRoute)());
  }

  const server = createServer((request, response) => {
    serveRequest(request, response).catch((error) => {
      // A client that has closed its connection during the request needs no answer.
      if (!response.headersSent && !request.socket.destroyed) sendAnswer(response, errorAnswer(error));
    });
  });
  const listen = (port: number) =>
    new Promise<void>((done, fail) => {
      server.once('error', fail).listen(port, '127.0.0.1', () => {
        server.off('error', fail);
        done();
      });
    });
  const unplug = () =>
    new Promise<void>((done) => {
      server.close(() => done());
      server.closeAllConnections();
    });

  await listen(options.port ?? 0);
  const { port } = server.address() as AddressInfo;
  return {
    ...shopControls,
    url: `http://127.0.0.1:${port}`,
    db,
    pages,
    requests,
    settings: () => readSettings(db),
    pairingCode: (registerId = 1) => findOrCreatePairingCode(db, registerId),
    unplug,
    plugIn: () => listen(port),
    add: (routes, end) => void addedPages.push({ find: createRouter(routes), end }),
    async close() {
      await Promise.all(addedPages.map(({ end }) => end()));
      if (server.listening) await unplug();
      db.close();
    },
  };
}

function openOrCreateShopData(path: string, products: number): DatabaseSync {
  const db = new DatabaseSync(path, { timeout: 5000 });
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL');
  const version = Number.parseInt(jsonDigest([schema, triggers]).slice(0, 7), 16);
  const { user_version: storedVersion } = db.prepare('PRAGMA user_version').get() as { user_version: number };
  if (storedVersion === version) return db;
  if (storedVersion) {
    db.close();
    throw new OtherVersionError(`${path} comes from another version of the practice shop`);
  }
  runInTransaction(db, () => {
    db.exec(schema);
    fillShop(db, products);
    db.exec(`${triggers}; PRAGMA user_version = ${version}`);
  });
  return db;
}

/** Turns refusals and errors into answers too, so that a fault can spoil them like any other answer. */
async function answerSafely(handle: () => object): Promise<Answer> {
  try {
    // Only requests to a card terminal return a promise. They continue after the transaction has ended.
    const result = await handle();
    return result instanceof Answer ? result : jsonAnswer(result);
  } catch (error) {
    return errorAnswer(error);
  }
}

function errorAnswer(error: unknown): Answer {
  if (error instanceof Refusal) return error.answer;
  console.error('[practice-shop]', error);
  return jsonAnswer({ success: false, error: 'Ошибка сервера' }, 500);
}

/** Long answers such as the catalogue are compressed, as on any real server. */
async function sendAnswer(response: ServerResponse, { status, headers, body }: Answer): Promise<void> {
  if (body.length < 100_000 || !response.req.headers['accept-encoding']?.includes('gzip')) {
    response.writeHead(status, headers).end(body);
    return;
  }
  const packed = await gzipBuffer(body, { level: 1 });
  response.writeHead(status, { ...headers, 'content-encoding': 'gzip' }).end(packed);
}
