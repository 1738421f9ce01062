import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import type { Handlers, RequestName } from '../bridge/contract.ts';
import { systemProtection } from '../config/protection.ts';
import { createConfigStore } from '../config/store.ts';
import {
  type Host,
  type HttpOptions,
  type MainWindow,
  type ServerAnswer,
  startingState,
  type Uploads,
} from '../host.ts';
import { createShopTime } from '../link/shop-time.ts';
import { parseAnswer } from '../server/answer.ts';
import { createHttp } from '../server/http.ts';
import type { ShellWindow } from '../shell/shell.ts';
import { createDatabase } from '../store/proxy.ts';
import { withConcealedSession } from './saved-session.ts';

type Call<Name extends RequestName> = NonNullable<Handlers[Name]>;

/** A till for tests: real settings and a real local database in a folder of its own, a server that is scripted. */
export async function createTestTill() {
  const userDataPath = mkdtempSync(join(tmpdir(), 'till-'));
  const handlers: Handlers = {};
  const quiet = { log() {}, warn() {}, error() {} };
  const host = {
    state: startingState(),
    handle: (part) => Object.assign(handlers, part),
  } as Partial<Host> as Host;

  const protection = await systemProtection(userDataPath);
  host.config = createConfigStore({ userDataPath, protection, log: quiet });
  host.time = createShopTime(host);
  const database = createDatabase({ userDataPath, config: host.config, log: quiet });
  host.database = withConcealedSession(database, protection);

  const server = vi.fn<(url: string, options?: HttpOptions) => ServerAnswer | Promise<ServerAnswer>>();
  host.http = { ...createHttp(host), httpRequest: async (url, options) => server(url, options) };

  const window = { isDestroyed: () => false } as ShellWindow;
  const showServerPos = vi.fn();
  host.window = {
    current: () => window,
    isOnPosOfflinePage: () => true,
    showServerPos,
  } as Partial<MainWindow> as MainWindow;

  host.uploads = { forgetRejections() {} } as Partial<Uploads> as Uploads;

  host.config.save({
    ...host.config.load(),
    server_url: 'https://shop.test',
    shop_code: 'myshop',
    token: 'shop-token',
    store_id: 2,
    cash_register_id: 3,
    cash_register_name: 'Касса 3',
  });

  return {
    host,
    userDataPath,
    server,
    showServerPos,
    /** Sends a bridge request as a page does. */
    async ask<Name extends RequestName>(
      name: Name,
      ...args: Parameters<Call<Name>>
    ): Promise<Awaited<ReturnType<Call<Name>>>> {
      const handler = handlers[name] as (...args: unknown[]) => never;
      return handler(...args);
    },
    async close() {
      await database.close();
      rmSync(userDataPath, { recursive: true });
    },
  };
}

/** A server's answer as the request wrapper hands it out. */
export function reply(status: number, body: object | string): ServerAnswer {
  return parseAnswer(status, typeof body === 'string' ? body : JSON.stringify(body));
}
