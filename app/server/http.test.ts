/*
 * Tests the HTTP client over real connections to small servers on this computer, so that broken
 * connections, compression and time-outs are real too. One client serves all tests. The hooks
 * therefore empty the recorded events, silence the console and close the servers around each test.
 * Most tests start a server with `startServer`, send a request to the address it returns, and
 * check the answer, the error or the log.
 */
import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { Worker } from 'node:worker_threads';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { initialHostState } from '../host.ts';
import { createHttp } from './http.ts';

/**
 * Filled by the telemetry stub below, as pairs of event name and details.
 */
const events: [string, unknown][] = [];
const state = initialHostState();
const http = createHttp({
  state,
  telemetry: {
    trackDebugEvent: (type, details) => events.push([type, details]),
    trackSyncError() {},
    isHeard: () => false,
  },
});

const servers: Server[] = [];

/**
 * Port 0 lets the system choose a free port. The port can be read only after `listening`, because
 * `address()` returns null before.
 */
async function startServer(listener: RequestListener): Promise<string> {
  const server = createServer(listener).listen(0, '127.0.0.1');
  servers.push(server);
  await once(server, 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

beforeEach(() => {
  // The telemetry stub keeps using this array, so it is emptied in place and not replaced.
  events.length = 0;
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  // `splice(0)` returns the servers and empties the list in one step, so `servers[0]` is the first
  // server of the current test.
  for (const server of servers.splice(0)) {
    server.close();
    // Some listeners never answer, and `close` alone does not end a connection with an open
    // request.
    server.closeAllConnections();
  }
});

/**
 * Reads the calls from the console spies, so it works only between `beforeEach` and `afterEach`.
 */
function loggedText(): string {
  return [console.log, console.warn, console.error]
    .flatMap((log) => vi.mocked(log).mock.calls)
    .map((line) => line.join(' '))
    .join('\n');
}

describe('an answer', () => {
  it('an answer is the JSON body for any status, and the status is a hidden field', async () => {
    const url = await startServer((_, response) =>
      response.writeHead(500).end('{"success":false,"error":"Ой"}'),
    );
    const answer = await http.httpRequest(url);
    expect(answer.__httpStatus).toBe(500);
    // `JSON.stringify` skips fields that are not enumerable, so the text is the same as the server
    // sent.
    expect(JSON.stringify(answer)).toBe('{"success":false,"error":"Ой"}');
  });

  // `null` is valid JSON, but callers read fields of the answer without a check, so it is returned
  // as text too. The million brackets are a list that never ends, which must give text and not a
  // failed request.
  it.each([
    [502, '<html>Bad gateway</html>'],
    [204, ''],
    [200, 'null'],
    [200, '['.repeat(1_000_000)],
  ])('an answer that is not JSON (status %i) is returned as text', async (statusCode, raw) => {
    const url = await startServer((_, response) => response.writeHead(statusCode).end(raw));
    expect(await http.httpRequest(url)).toEqual({ raw, statusCode });
  });

  it('a letter stays whole even if its bytes arrive in two pieces', async () => {
    // The text before the name takes 9 bytes, and `Қ` takes bytes 9 and 10. A cut after 10 bytes
    // therefore splits this letter.
    const bytes = Buffer.from('{"name":"Қант"}');
    const url = await startServer((_, response) => {
      response.write(bytes.subarray(0, 10));
      setTimeout(() => response.end(bytes.subarray(10)), 30);
    });
    expect(await http.httpRequest(url)).toEqual({ name: 'Қант' });
  });

  it('a compressed answer is unpacked, and an incomplete one is an error', async () => {
    const packed = gzipSync('{"success":true}');
    const url = await startServer(({ url, headers }, response) => {
      expect(headers['accept-encoding']).toBe('gzip');
      response.writeHead(200, { 'Content-Encoding': 'gzip', 'Content-Length': packed.length });
      // The header promises the full length, but the connection closes after 25 bytes.
      if (url === '/cut') response.write(packed.subarray(0, 25), () => response.destroy());
      else response.end(packed);
    });
    expect(await http.httpRequest(url)).toEqual({ success: true });
    await expect(http.httpRequest(`${url}/cut`)).rejects.toThrow();
  });

  it('an answer that becomes too large when it is unpacked is refused', async () => {
    // The 20 blocks unpack to 320 MB, while the limit is 128 MB, so the ninth block exceeds it.
    // Blanks before `{}` are valid JSON, so only the size can be the reason for the error.
    const blanks = gzipSync(Buffer.alloc(16 * 1024 * 1024, ' '));
    const url = await startServer((_, response) => {
      response.writeHead(200, { 'Content-Encoding': 'gzip' });
      response.end(Buffer.concat([...Array(20).fill(blanks), gzipSync('{}')]));
    });
    await expect(http.httpRequest(url)).rejects.toThrow('Ответ сервера слишком велик');
  });

  it('an answer that breaks off in the middle is an error', async () => {
    const url = await startServer((_, response) => {
      response.writeHead(200, { 'Content-Length': 100 });
      // These 16 bytes are complete JSON, but the header promised 100. The request must fail
      // although the part that arrived could be parsed.
      response.write('{"success":true}', () => response.destroy());
    });
    await expect(http.httpRequest(url)).rejects.toThrow();
  });
});

it('the log has no session ids, and no answers that may have data of the shop', async () => {
  const url = await startServer((request, response) =>
    response.end(request.url?.startsWith('/page') ? '<!DOCTYPE html>Portal' : 'token=secret'),
  );
  // Here `secret` is in the query and also in the body. The log gets the address without its
  // query, and for a body that is not a page only the status and length.
  await http.httpRequest(`${url}/verify?session_id=secret`);
  await http.httpRequest(`${url}/page`);
  expect(loggedText()).toContain('/verify status: 200');
  expect(loggedText()).toContain('Portal');
  expect(loggedText()).not.toContain('secret');
});

describe('a request without an answer', () => {
  it('a time-out ends the request and closes its connection', async () => {
    const closed = vi.fn();
    const url = await startServer((_, response) => void response.on('close', closed));
    const error = await http.httpRequest(url, { timeout: 50 }).catch((reason) => reason);
    expect(error.message).toBe('Request timeout');
    // Without a code, a time-out can be told from a request that the host cancelled, which has
    // `ABORTED_OFFLINE`.
    expect(error.code).toBeUndefined();
    await expect.poll(() => closed).toHaveBeenCalled();
  });

  it('when the till goes offline, all requests end at once', async () => {
    let arrived = 0;
    const url = await startServer((request, response) => {
      arrived++;
      // This request already has its headers and half a body, so it is cancelled while the body is
      // being read.
      if (request.url === '/body') response.write('{"half":');
    });
    // `catch` is attached at once, so each rejection is handled and `Promise.all` below returns
    // the errors as values.
    const pending = ['/', '/', '/body'].map((path) => http.httpRequest(url + path).catch((reason) => reason));
    await expect.poll(() => arrived).toBe(3);
    http.abortInflightRequests('переход в оффлайн');
    for (const error of await Promise.all(pending)) {
      expect(error.message).toBe('Request aborted (переход в оффлайн)');
      expect(http.isAbortedRequestError(error)).toBe(true);
    }
    // The first call has logged a line. Without open requests, the second must return before it
    // logs.
    vi.mocked(console.log).mockClear();
    http.abortInflightRequests('ещё раз');
    expect(console.log).not.toHaveBeenCalled();
  });

  it('an invalid address and a closed port are errors at once', async () => {
    await expect(http.httpRequest('/api/cashier-app/connect')).rejects.toThrow('Invalid URL');
    const url = await startServer(() => {});
    // Closing the server leaves an address with a port where nothing listens any more.
    servers[0]!.close();
    await expect(http.httpRequest(url)).rejects.toThrow('ECONNREFUSED');
  });
});

it('after the process was blocked, a request waits a little longer for its answer', async () => {
  // The server runs in its own thread, because this thread is blocked below.
  const worker = new Worker(
    `const server = require('node:http').createServer((request, response) => {
       setTimeout(() => response.end('{"success":true}'), 300);
     }).listen(0, '127.0.0.1', () => require('node:worker_threads').parentPort.postMessage(server.address().port));`,
    { eval: true },
  );
  const [port] = await once(worker, 'message');
  const request = http.httpRequest(`http://127.0.0.1:${port}`, { timeout: 200 });
  // The request leaves before the thread is blocked. The block then ends about 1400 ms after the
  // start, so the timer for 200 ms is about 1200 ms late. That is more than the allowed 1000 ms,
  // so the client waits 1500 ms longer instead of failing.
  await new Promise((resolve) => setTimeout(resolve, 100));
  // Nobody changes or notifies this memory, so the call simply blocks the thread for 1300 ms.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1300);
  expect(await request).toEqual({ success: true });
  await worker.terminate();
});

describe('a redirect', () => {
  it('a redirect gets the whole request, and support is told about it', async () => {
    const target = await startServer(async (request, response) =>
      response.end(JSON.stringify({ method: request.method, body: await text(request) })),
    );
    const moved = await startServer((_, response) =>
      response.writeHead(308, { Location: `${target}/connect` }).end('moved'),
    );
    const answer = await http.httpRequest(moved, { method: 'POST', body: '{"a":1}' });
    expect(answer).toEqual({ method: 'POST', body: '{"a":1}' });
    const [from, to] = [new URL(moved).host, new URL(target).host];
    // Exactly one event is expected, and it has only the hosts, without the path `/connect`.
    expect(events).toEqual([['pos.http.redirect', { status: 308, method: 'POST', from, to }]]);
  });

  it('redirects in a circle end with an error', async () => {
    // The relative address leads back to the same server, which redirects again. The client gives
    // up after the first request and 20 repeated ones.
    const url = await startServer((_, response) => response.writeHead(302, { Location: '/again' }).end());
    await expect(http.httpRequest(url)).rejects.toThrow('Too many redirects');
  });
});
