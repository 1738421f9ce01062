import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { catalogue } from './endpoints/catalogue.ts';
import { frame } from './endpoints/frame.ts';
import { homePage } from './endpoints/home.ts';
import { referenceLists } from './endpoints/lists.ts';
import { pages } from './endpoints/pages.ts';
import { pairing, pairingCode } from './endpoints/pairing.ts';
import { shifts } from './endpoints/shifts.ts';
import { signingIn } from './endpoints/sign-in.ts';
import { uploads } from './endpoints/uploads.ts';
import { answerWrongly, createFaults, type Misbehaviour } from './faults.ts';
import { Answer, json, Refusal, readBody, router } from './http.ts';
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
  /** Where the built pages lie. */
  pages?: string;
}

/** A request that the shop received, as tests count them. */
export interface LogEntry {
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
  close(): Promise<void>;
}

const findRoute = router({
  ...homePage,
  ...pairing,
  ...signingIn,
  ...catalogue,
  ...referenceLists,
  ...uploads,
  ...pages,
  ...frame,
  ...shifts,
});

export async function createShop(options: ShopOptions = {}): Promise<Shop> {
  const db = openData(options.dataPath ?? ':memory:', options.products ?? 0);
  if (options.settings) saveSettings(db, options.settings);
  const faults = createFaults();
  const requests: LogEntry[] = [];

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const method = request.method ?? 'GET';
    const { pathname, search, searchParams } = new URL(request.url ?? '/', 'http://shop');
    const entry: LogEntry = { method, path: pathname, query: search, status: 0 };
    requests.push(entry);
    response.on('finish', () => {
      entry.status = response.statusCode;
    });

    const body = await readBody(request);
    const handle = (): Answer => {
      const route = findRoute(method, pathname);
      if (!route) return json({ success: false, error: 'Не найдено' }, 404);
      const call = {
        db,
        pages: options.pages ?? join(import.meta.dirname, '..', 'build', 'renderer'),
        path: pathname,
        params: route.params,
        query: searchParams,
        headers: request.headers,
        body,
        origin: `http://${request.headers.host}`,
      };
      // A refused or failed request leaves nothing behind.
      return wholeOrNothing(db, () => {
        const result = route.handler(call);
        return result instanceof Answer ? result : json(result);
      });
    };

    const fault = faults.hitting(pathname);
    if (fault) return answerWrongly(fault, request.url ?? '/', response, handle);
    const { status, headers, body: text } = handle();
    response.writeHead(status, headers).end(text);
  }

  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => {
      if (response.headersSent || response.destroyed) return;
      const { status, headers, body } = error instanceof Refusal ? error.answer : failure(error);
      response.writeHead(status, headers).end(body);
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
    url: `http://127.0.0.1:${port}`,
    db,
    requests,
    settings: () => readSettings(db),
    change: (settings) => saveSettings(db, settings),
    pairingCode: (registerId = 1) => pairingCode(db, registerId),
    misbehave: faults.misbehave,
    behave: faults.behave,
    endSessions(cashierId) {
      db.prepare(
        'UPDATE sessions SET ended_at = ? WHERE ended_at IS NULL AND cashier_id = coalesce(?, cashier_id)',
      ).run(new Date().toISOString(), cashierId ?? null);
    },
    unplug,
    plugIn: () => listen(port),
    async close() {
      if (server.listening) await unplug();
      db.close();
    },
  };
}

function openData(path: string, products: number): DatabaseSync {
  const db = new DatabaseSync(path);
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL');
  const empty = !db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'settings'").get();
  if (empty) {
    wholeOrNothing(db, () => {
      db.exec(schema);
      fillShop(db, products);
      db.exec(triggers);
    });
  }
  return db;
}

function failure(error: unknown): Answer {
  console.error('[practice-shop]', error);
  return json({ success: false, error: 'Ошибка сервера' }, 500);
}
