/*
 * Builds a till for tests that need real settings and a real database but no network. Requests to
 * the server end in the mock `server`, whose answers a test can make with `reply`, and `ask` calls
 * the handlers as a page would. The caller has to call `close` at the end, which also deletes the
 * folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import type { RequestHandlers, RequestName } from '../bridge/contract.ts';
import { systemProtection } from '../config/protection.ts';
import { createConfigStore } from '../config/store.ts';
import type { HttpOptions, ServerAnswer } from '../host.ts';
import { parseAnswer } from '../server/answer.ts';
import { createTestHost } from '../test-host.ts';

type HandlerOf<Name extends RequestName> = NonNullable<RequestHandlers[Name]>;

/** A till with real settings and a real local database. The test decides what the server answers. */
export async function createTestTill() {
  const userDataPath = mkdtempSync(join(tmpdir(), 'till-'));
  const protection = await systemProtection(userDataPath);
  const config = createConfigStore({ userDataPath, protection, log: { warn() {}, error() {} } });
  const { host, handlers, page, serverPosShown } = createTestHost({ userDataPath, config, protection });
  const { database } = host;
  page.url = 'file:///till/pos_offline/pos_offline.html';

  const server = vi.fn<(url: string, options?: HttpOptions) => ServerAnswer | Promise<ServerAnswer>>();
  // The async wrapper lets a test return a plain answer or throw: the caller gets a promise either
  // way, and a thrown error becomes a rejection.
  host.http.httpRequest = async (url, options) => server(url, options);

  // The loaded settings are spread first, so the ones not named here keep their values.
  host.config.save({
    ...host.config.load(),
    server_url: 'https://127.0.0.1:1',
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
    serverPosShown,
    /** Sends a bridge request as a page does. */
    async ask<Name extends RequestName>(
      name: Name,
      ...args: Parameters<HandlerOf<Name>>
    ): Promise<Awaited<ReturnType<HandlerOf<Name>>>> {
      const handler = handlers[name] as (...args: unknown[]) => never;
      return handler(...args);
    },
    async close() {
      // The database has to be closed before its folder is deleted, because Windows refuses to
      // delete open files.
      await database.close();
      rmSync(userDataPath, { recursive: true });
    },
  };
}

/** A server's answer, as `httpRequest` returns it. */
export function reply(status: number, body: object | string): ServerAnswer {
  // A text is passed on unchanged, so a test can also answer with something that is not JSON.
  return parseAnswer(status, typeof body === 'string' ? body : JSON.stringify(body));
}
