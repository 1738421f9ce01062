import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import type { OfflineSale } from '../records/sale.ts';
import type { LocalDatabase } from '../store/database.ts';
import { createTestHost } from '../test-host.ts';

export interface Asked {
  path: string;
  query: string;
  headers: IncomingHttpHeaders;
  // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever was sent
  body: any;
}

/** An answer that is not JSON, such as a proxy's error page. */
export const page = (status: number, text: string) => ({ status, text });

/**
 * A till with a real database and real requests to a test server. A test writes the server's answer for each
 * path into `answers`: an object, a function that gets the request, or a promise that delays the answer. The
 * answer 'cut' breaks the connection.
 */
export async function createTestTill() {
  const answers: Record<string, unknown> = {};
  const asked: Asked[] = [];
  const server = createServer(async (request, response) => {
    const { pathname, search } = new URL(request.url ?? '/', 'http://shop');
    const path = pathname.replace('/api/cashier-app/', '');
    const question: Asked = {
      path,
      query: search,
      headers: request.headers,
      body: request.method === 'POST' ? await json(request) : undefined,
    };
    asked.push(question);
    const put = answers[path];
    const answer = (await (typeof put === 'function' ? put(question) : put)) ?? page(404, 'Not found');
    if (answer === 'cut') response.destroy();
    else if ('text' in answer) response.writeHead(answer.status).end(answer.text);
    else response.writeHead(answer.status ?? 200).end(JSON.stringify(answer));
  });
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));

  const userDataPath = mkdtempSync(join(tmpdir(), 'till-sync-'));
  const settings = {
    server_url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    shop_code: 'corner',
    token: 'secret',
    cash_register_id: 2,
    // Direct mode has the same operations and starts no thread. These tests check only what is requested and
    // stored.
    db_worker_enabled: false,
  };
  const { host, handlers, page: shown, pushed } = createTestHost({ userDataPath, settings });
  await host.database.init();
  const database = host.database;

  return {
    host,
    ...host,
    handlers,
    /** The page that the main window shows. */
    shown,
    answers,
    asked,
    /** The requests made to one endpoint. */
    askedFor: (path: string) => asked.filter((question) => question.path === path),
    /** The telemetry events raised so far. */
    events: () => pushed('pos-debug-event').map((event) => event.details),
    /** The next call of this operation fails, as if the database's worker thread had ended. */
    breakOnce(operation: keyof LocalDatabase) {
      host.database = new Proxy(database, {
        get(target, name: keyof LocalDatabase) {
          if (name !== operation) return target[name];
          host.database = database;
          return async () => {
            throw new Error('db-worker завершился (code=1)');
          };
        },
      });
    },
    async close() {
      await database.close();
      server.closeAllConnections();
      server.close();
      rmSync(userDataPath, { recursive: true, force: true });
    },
  };
}

export type TestTill = Awaited<ReturnType<typeof createTestTill>>;

/** A sale of one loaf of bread, paid in cash. */
export function someSale(number: number, more: Partial<OfflineSale> = {}): OfflineSale {
  return {
    operation_id: `OP-${number}`,
    receipt_number: `R-${number}`,
    items: [{ product_id: 1, name: 'Хлеб', quantity: 1, price: 200 }],
    total: 200,
    payment_method: 'cash',
    cash_received: 200,
    change_amount: 0,
    cashier_id: 1,
    cashier_name: 'Айгерим',
    register_id: 2,
    ...more,
  };
}
