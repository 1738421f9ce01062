/*
 * Runs `askServer` against a real HTTP server on the local machine, started once before the tests.
 * The requested path picks how that server behaves: a canned status and body, a redirect, a broken
 * or unfinished answer, or an echo of the request. The tests share one stubbed `window`, where
 * `askServer` notes the time of a failed request, so that field is cleared before each test.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { askServer, isTimedOut, NO_TIMEOUT } from './server.ts';

let server: Server;
let address: string;
/** With a host, requests keep to the short limits of these tests. */
const pageWindow: { posNetFailAt?: number; DesktopBridge: object } = { DesktopBridge: {} };
/**
 * `[]` is valid JSON but no record, so it must count as unreadable, like the HTML.
 */
const cannedAnswers: Record<string, [number, string]> = {
  '/refused': [409, '{"error":"занято"}'],
  '/expired': [401, ''],
  '/login': [200, '<html>'],
  '/gateway': [502, '<html>'],
  '/list': [200, '[]'],
};

beforeAll(async () => {
  vi.stubGlobal('window', pageWindow);
  server = createServer(async (request, response) => {
    const { url = '', method, headers } = request;
    const echo = JSON.stringify({ method, type: headers['content-type'], sent: await text(request) });
    const [status, body] = cannedAnswers[url] ?? [200, echo];
    // `/stalled` sends its status and half a body, so the time limit strikes while the body is
    // read, and the reply's status is still 0. `/silent` matches no branch and gets no answer.
    if (url === '/cut') response.destroy();
    else if (url === '/moved') response.writeHead(302, { Location: '/login' }).end();
    else if (url === '/stalled') response.write('{"shift":');
    else if (url === '/slow') setTimeout(() => response.end(body), 50);
    else if (url !== '/silent') response.writeHead(status).end(body);
  });
  // Port 0 lets the system pick a free port, so the address is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
beforeEach(() => {
  pageWindow.posNetFailAt = undefined;
});
afterAll(() => {
  vi.unstubAllGlobals();
  // `close` by itself waits for active connections to end.
  server.closeAllConnections();
  server.close();
});

test.each([
  ['/refused', 409, { error: 'занято' }, undefined, false],
  ['/expired', 401, {}, 'SyntaxError', true],
  ['/moved', 200, {}, 'SyntaxError', true],
  ['/gateway', 502, {}, 'SyntaxError', false],
  ['/list', 200, {}, 'SyntaxError', false],
  ['/cut', 0, {}, 'TypeError', false],
  ['/silent', 0, {}, 'AbortError', false],
  ['/stalled', 0, {}, 'AbortError', false],
])(
  '%s is not ok, and only a missing answer counts as a failed connection',
  async (path, status, answer, kind, signedOut) => {
    // Only the rows that expect `AbortError` get a limit, so a slow machine can't make the others
    // time out.
    const reply = await askServer(address + path, { timeoutMs: kind === 'AbortError' ? 100 : NO_TIMEOUT });
    // A `failure` of null becomes undefined here, as the row of `/refused` expects.
    expect({ ...reply, failure: reply.failure?.name }).toEqual({
      ok: false,
      status,
      answer,
      failure: kind,
      signedOut,
    });
    expect(pageWindow.posNetFailAt !== undefined).toBe(status === 0);
  },
);

test('a cancelled request ends immediately, and does not count as a slow or failed connection', async () => {
  const cancel = new AbortController();
  const ask = () => askServer(`${address}/silent`, { timeoutMs: NO_TIMEOUT, signal: cancel.signal });
  const running = ask();
  cancel.abort();
  // The second request starts with a signal that is already aborted and fires no more event.
  // Without the check of `signal.aborted` in `askServer`, it would wait for ever.
  for (const reply of [await running, await ask()]) {
    expect([reply.status, isTimedOut(reply), pageWindow.posNetFailAt]).toEqual([0, false, undefined]);
  }
});

test('a body is sent as JSON, and a request can wait without a time limit', async () => {
  // The answer comes after 50 ms. A timer set to `Infinity` would fire almost at once and cancel
  // the request, so this also proves that no timer is set.
  expect(await askServer(`${address}/slow`, { body: { amount: 500 }, timeoutMs: NO_TIMEOUT })).toMatchObject({
    ok: true,
    answer: { method: 'POST', type: 'application/json', sent: '{"amount":500}' },
  });
});
