import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { DatabaseSync } from 'node:sqlite';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { BUILT_IN_PAGES } from '../app/shell/page-files.ts';
import { controlRoutes } from './control-routes.ts';
import { pairingCode } from './endpoints/pairing.ts';
import { answerWrongly, createFaults, type Misbehaviour } from './faults.ts';
import { Answer, createRouter, jsonAnswer, Refusal, type Routes, readJsonBody } from './http.ts';
import { jsonDigest } from './reports.ts';
import { findRoute } from './routes.ts';
import { schema, triggers } from './schema.ts';
import { fillShop } from './seed.ts';
import { readSettings, type Settings, saveSettings } from './settings.ts';
import { runInTransaction } from './transaction.ts';

export interface ShopOptions {
  /** Where the shop keeps its data; in memory when not given. */
  dataPath?: string;
  /** 0, or nothing: a free one. */
  port?: number;
  /** How many products the shop sells; it never has fewer than the 300 or so of its own. */
  products?: number;
  settings?: Partial<Settings>;
}

const gzipBuffer = promisify(gzip);

/** A request that the shop received, as tests count them. */
interface RequestLogEntry {
  method: string;
  path: string;
  query: string;
  /** 0 while unanswered, and for good when the answer was withheld. */
  status: number;
}

export interface Shop {
  /** "http://127.0.0.1:PORT" */
  url: string;
  /** The shop's data, to read back what it recorded or to change what it sells. */
  db: DatabaseSync;
  /** Where the built pages lie. */
  pages: string;
  requests: RequestLogEntry[];
  settings(): Settings;
  change(settings: Partial<Settings>): void;
  /** The code that pairs a till with this register (1, 2 or 3) now. */
  pairingCode(registerId?: number): string;
  misbehave(misbehaviour: Misbehaviour): void;
  /** Ends the misbehaviour asked for with this path, or all of it. */
  behave(path?: string): void;
  /** Ends all sessions, or those of one cashier, as an administrator may at any moment. */
  endSessions(cashierId?: number): void;
  /** Pulls the plug: open connections break and new ones are refused, until `plugIn`. */
  unplug(): Promise<void>;
  /** Back at the same address with the same data. */
  plugIn(): Promise<void>;
  /** Pages that are no part of a shop's server: neither faults nor the log touch them. `end` runs at `close`. */
  add(routes: Routes, end: () => Promise<unknown>): void;
  close(): Promise<void>;
}

/** The data file has other tables than this shop. Practice data are not worth a migration. */
export class OtherVersionError extends Error {}

export async function createShop(options: ShopOptions = {}): Promise<Shop> {
  const db = openShopData(options.dataPath ?? ':memory:', options.products ?? 0);
  if (options.settings) saveSettings(db, options.settings);
  const pages = BUILT_IN_PAGES;
  const faults = createFaults();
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
    const handlerFor = (find: typeof findRoute) => () =>
      answerSafely(() => {
        const route = find(method, path);
        if (!route) return jsonAnswer({ success: false, error: 'Не найдено' }, 404);
        const call = { db, pages, path, params: route.params, query, headers, body, origin };
        // A refused or failed request leaves nothing behind.
        return runInTransaction(db, () => route.handler(call));
      });

    if (path.startsWith('/practice/')) return sendAnswer(response, await handlerFor(findControlRoute)());
    const addedPage = addedPages.find(({ find }) => find(method, path));
    if (addedPage) return sendAnswer(response, await handlerFor(addedPage.find)());
    const entry: RequestLogEntry = { method, path, query: search, status: 0 };
    if (requests.push(entry) > 10_000) requests.shift();
    response.on('finish', () => {
      entry.status = response.statusCode;
    });
    const fault = faults.nextFault(path);
    if (fault) return answerWrongly(fault, url, response, handlerFor(findRoute));
    await sendAnswer(response, await handlerFor(findRoute)());
  }

  const server = createServer((request, response) => {
    serveRequest(request, response).catch((error) => {
      // Who has hung up in the middle of his request needs no answer.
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
    pairingCode: (registerId = 1) => pairingCode(db, registerId),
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

function openShopData(path: string, products: number): DatabaseSync {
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

/** Refusals and mistakes are answers too, so that a fault can spoil them like any other. */
async function answerSafely(handle: () => object): Promise<Answer> {
  try {
    // Only who asks a card terminal answers later, and outside of any transaction.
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

/** A catalogue travels packed, as from any real server. */
async function sendAnswer(response: ServerResponse, { status, headers, body }: Answer): Promise<void> {
  if (body.length < 100_000 || !response.req.headers['accept-encoding']?.includes('gzip')) {
    response.writeHead(status, headers).end(body);
    return;
  }
  const packed = await gzipBuffer(body, { level: 1 });
  response.writeHead(status, { ...headers, 'content-encoding': 'gzip' }).end(packed);
}
