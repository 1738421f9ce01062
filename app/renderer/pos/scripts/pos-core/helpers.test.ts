/*
 * Runs `fetchWithTimeout` against a real local HTTP server whose paths answer completely, never,
 * or only in part. The tests share one stubbed `window`, in which a failure leaves its time.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fetchWithTimeout } from './helpers.ts';

let server: Server;
let address: string;
/** With a host, requests keep to the short limits of these tests. */
const pageWindow: { posNetFailAt?: number; DesktopBridge: object } = { DesktopBridge: {} };

beforeAll(async () => {
  vi.stubGlobal('window', pageWindow);
  server = createServer(({ url }, response) => {
    // Without any answer, only the abort after 50 ms ends this request.
    if (url === '/silent') return;
    response.writeHead(url === '/missing' ? 404 : 200, { 'Content-Type': 'application/json' });
    // This sends the headers and half of the JSON, but never ends the body.
    if (url === '/stalled') response.write('{"shift":');
    else response.end('{"shift":null}');
  });
  // Port 0 lets the system pick a free port, so the address is known only after listening.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  vi.unstubAllGlobals();
  // The answer of `/stalled` is still open and could hold up `close`.
  server.closeAllConnections();
  server.close();
});

test('an error status is an answer, but silence is a failure whose time is noted', async () => {
  expect((await fetchWithTimeout(`${address}/missing`)).status).toBe(404);
  // Check this before the silent request, which sets the same field.
  expect(pageWindow.posNetFailAt).toBeUndefined();
  await expect(fetchWithTimeout(`${address}/silent`, {}, 50)).rejects.toMatchObject({ name: 'AbortError' });
  expect(pageWindow.posNetFailAt).toBeGreaterThan(0);
});

test('an answer counts as soon as it has begun, even if its body is not complete', async () => {
  expect((await fetchWithTimeout(`${address}/stalled`, {}, 5000)).ok).toBe(true);
});
