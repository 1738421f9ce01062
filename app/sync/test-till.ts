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

/** An answer that is no JSON, such as a proxy's error page. */
export const page = (status: number, text: string) => ({ status, text });

/**
 * A till with its real database and real requests. The server beside it gives the answers that a test puts
 * down for a path, or what a function makes of the request; a promise holds the answer back.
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
    // The same operations without a thread to start: this is about what is asked and stored.
    db_worker_enabled: false,
  };
  const { host, handlers, page: shown, pushed } = createTestHost({ userDataPath, settings });
  await host.database.init();
  const database = host.database;

  return {
    host,
    ...host,
    handlers,
    /** The page that stands in the window. */
    shown,
    answers,
    asked,
    /** The requests made to one endpoint. */
    askedFor: (path: string) => asked.filter((question) => question.path === path),
    /** The telemetry events raised so far. */
    events: () => pushed('pos-debug-event').map((event) => event.details),
    /** The next call of this operation fails, as when the database's worker dies under it. */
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

/** A sale of one bread for cash. */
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
