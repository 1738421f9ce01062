import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { DatabaseSync } from 'node:sqlite';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { BUILT_IN_PAGES } from '../app/shell/page-files.ts';
import { controls } from './control.ts';
import { pairingCode } from './endpoints/pairing.ts';
import { answerWrongly, createFaults, type Misbehaviour } from './faults.ts';
import { Answer, json, Refusal, type Routes, readBody, router } from './http.ts';
import { digest } from './reports.ts';
import { findRoute } from './routes.ts';
import { schema, triggers } from './schema.ts';
import { fillShop } from './seed.ts';
import { readSettings, type Settings, saveSettings } from './settings.ts';
import { wholeOrNothing } from './transaction.ts';

export interface ShopOptions {
  /** Where the shop keeps its data; in memory when not given. */
  dataPath?: string;
  /** 0, or nothing: a free one. */
  port?: number;
  /** How many products the shop sells; it never has fewer than the 300 or so of its own. */
  products?: number;
  settings?: Partial<Settings>;
}

const pack = promisify(gzip);

/** A request that the shop received, as tests count them. */
interface LogEntry {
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
  requests: LogEntry[];
  settings(): Settings;
  change(settings: Partial<Settings>): void;
  /** The code that pairs a till with this register (1, 2 or 3) now. */
  pairingCode(registerId?: number): string;
  misbehave(how: Misbehaviour): void;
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
export class OtherVersion extends Error {}

export async function createShop(options: ShopOptions = {}): Promise<Shop> {
  const db = openData(options.dataPath ?? ':memory:', options.products ?? 0);
  if (options.settings) saveSettings(db, options.settings);
  const pages = BUILT_IN_PAGES;
  const faults = createFaults();
  const requests: LogEntry[] = [];

  const inside = {
    change: (settings: Partial<Settings>) => saveSettings(db, settings),
    misbehave: faults.misbehave,
    behave: faults.behave,
    endSessions(cashierId?: number) {
      db.prepare(
        'UPDATE sessions SET ended_at = ? WHERE ended_at IS NULL AND cashier_id = coalesce(?, cashier_id)',
      ).run(new Date().toISOString(), cashierId ?? null);
    },
  };
  const findControl = router(controls(inside));
  const added: { find: typeof findRoute; end(): Promise<unknown> }[] = [];

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', url = '/', headers } = request;
    const { pathname: path, search, searchParams: query } = new URL(url, 'http://shop');
    const body = await readBody(request);
    const origin = `http://${headers.host}`;
    const handleBy = (find: typeof findRoute) => () =>
      answerSafely(() => {
        const route = find(method, path);
        if (!route) return json({ success: false, error: 'Не найдено' }, 404);
        const call = { db, pages, path, params: route.params, query, headers, body, origin };
        // A refused or failed request leaves nothing behind.
        return wholeOrNothing(db, () => route.handler(call));
      });

    if (path.startsWith('/practice/')) return send(response, await handleBy(findControl)());
    const addition = added.find(({ find }) => find(method, path));
    if (addition) return send(response, await handleBy(addition.find)());
    const entry: LogEntry = { method, path, query: search, status: 0 };
    if (requests.push(entry) > 10_000) requests.shift();
    response.on('finish', () => {
      entry.status = response.statusCode;
    });
    const fault = faults.hitting(path);
    if (fault) return answerWrongly(fault, url, response, handleBy(findRoute));
    await send(response, await handleBy(findRoute)());
  }

  const server = createServer((request, response) => {
    serve(request, response).catch((error) => {
      // Who has hung up in the middle of his request needs no answer.
      if (!response.headersSent && !request.socket.destroyed) send(response, refusalOf(error));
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
    ...inside,
    url: `http://127.0.0.1:${port}`,
    db,
    pages,
    requests,
    settings: () => readSettings(db),
    pairingCode: (registerId = 1) => pairingCode(db, registerId),
    unplug,
    plugIn: () => listen(port),
    add: (routes, end) => void added.push({ find: router(routes), end }),
    async close() {
      await Promise.all(added.map(({ end }) => end()));
      if (server.listening) await unplug();
      db.close();
    },
  };
}

function openData(path: string, products: number): DatabaseSync {
  const db = new DatabaseSync(path, { timeout: 5000 });
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL');
  const version = Number.parseInt(digest([schema, triggers]).slice(0, 7), 16);
  const { user_version: found } = db.prepare('PRAGMA user_version').get() as { user_version: number };
  if (found === version) return db;
  if (found) {
    db.close();
    throw new OtherVersion(`${path} comes from another version of the practice shop`);
  }
  wholeOrNothing(db, () => {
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
    return result instanceof Answer ? result : json(result);
  } catch (error) {
    return refusalOf(error);
  }
}

function refusalOf(error: unknown): Answer {
  if (error instanceof Refusal) return error.answer;
  console.error('[practice-shop]', error);
  return json({ success: false, error: 'Ошибка сервера' }, 500);
}

/** A catalogue travels packed, as from any real server. */
async function send(response: ServerResponse, { status, headers, body }: Answer): Promise<void> {
  if (body.length < 100_000 || !response.req.headers['accept-encoding']?.includes('gzip')) {
    response.writeHead(status, headers).end(body);
    return;
  }
  const packed = await pack(body, { level: 1 });
  response.writeHead(status, { ...headers, 'content-encoding': 'gzip' }).end(packed);
}
