import { createServer as createHttp, type IncomingMessage, type RequestListener } from 'node:http';
import { createServer as createHttps } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { selfSignedCertificate } from '../../../practice-shop/certificate.ts';
import { sendRequest } from '../../server/send-request.ts';
import { kaspiRequest } from './kaspi.ts';
import { _isLocalIPv4, limitTimeout, readPortNumber } from './request-checks.ts';
import { terminalRawRequest } from './terminal-raw.ts';

let logged: string[];
beforeEach(() => {
  logged = [];
  for (const level of ['log', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...words) => void logged.push(words.join(' ')));
  }
});
afterEach(() => vi.restoreAllMocks());

async function startTerminal(protocol: 'http' | 'https', answer: RequestListener) {
  const server = protocol === 'https' ? createHttps(selfSignedCertificate(), answer) : createHttp(answer);
  const receivedRequests: IncomingMessage[] = [];
  server.on('request', (request) => receivedRequests.push(request));
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));
  const close = () => void server.close().closeAllConnections();
  onTestFinished(close);
  return { receivedRequests, close, port: (server.address() as AddressInfo).port };
}

test('only addresses of a local network are allowed, and the usual port is 8080', () => {
  const localAddresses =
    '10.0.0.5 172.16.0.1 172.31.0.1 192.168.1.50 169.254.7.7 100.64.0.1 100.127.0.1'.split(' ');
  const otherAddresses =
    '11.0.0.5 172.15.0.1 172.32.0.1 192.169.1.50 169.253.7.7 100.63.0.1 100.128.0.1'.split(' ');
  expect([...localAddresses, ...otherAddresses].filter(_isLocalIPv4)).toEqual(localAddresses);
  expect([undefined, null, '9090'].map(readPortNumber)).toEqual([8080, 8080, 9090]);
});

test('the page chooses the time limit of a request, within bounds', () => {
  const timeouts = [300_000, undefined, 0, 1, 900_000];
  expect(timeouts.map((ms) => limitTimeout(ms, 15_000, 600_000))).toEqual([
    300_000, 15_000, 15_000, 1000, 600_000,
  ]);
});

describe('a request to a Kaspi terminal', () => {
  const kaspiTerminal = (port: number) => ({
    ip_address: '127.0.0.1',
    port,
    access_token: 'A-secret',
    kaspi_device_terminal_id: '7',
  });

  test('empty parameters are left out, only a status has the terminal’s number, and other requests refuse its certificate', async () => {
    const { port, receivedRequests } = await startTerminal('https', (_, response) => response.end('{}'));
    await kaspiRequest(kaspiTerminal(port), '/v2/refund', {
      amount: 0,
      method: '',
      transactionId: null,
      name: 'a б&',
    });
    await kaspiRequest({ ...kaspiTerminal(port), access_token: '' }, '/v2/status');
    expect(
      receivedRequests.map(({ url, headers }) => [url, headers.accesstoken, headers.terminalid]),
    ).toEqual([
      ['/v2/refund?amount=0&name=a+%D0%B1%26', 'A-secret', undefined],
      ['/v2/status', undefined, '7'],
    ]);
    const url = new URL(`https://127.0.0.1:${port}/`);
    await expect(
      sendRequest({ url, method: 'GET', headers: {} }, { signal: AbortSignal.timeout(5000) }),
    ).rejects.toThrow(/self.signed/);
  });

  test.each([
    [200, '{"statusCode":0,"data":{"processId":"p1"}}', { processId: 'p1' }],
    [
      200,
      '{"statusCode":107,"errorText":"Busy","data":null}',
      { statusCode: 107, errorText: 'Busy', data: null },
    ],
    [500, '{"data":{"status":"wait"}}', { data: { status: 'wait' } }],
    [403, '<h1>No</h1>', { raw: '<h1>No</h1>', statusCode: 403 }],
    [302, '', { raw: '', statusCode: 302 }],
  ])('the page gets the answer %i %s, and the request is sent once', async (status, body, expected) => {
    const { port, receivedRequests } = await startTerminal('https', (_, response) =>
      response.writeHead(status, { location: '/v2/payment' }).end(body),
    );
    expect([
      await kaspiRequest(kaspiTerminal(port), '/v2/payment', { amount: 5 }),
      receivedRequests.length,
    ]).toEqual([expected, 1]);
  });

  test('a silent terminal, a broken connection and a closed port have different errors', async () => {
    const { port, receivedRequests, close } = await startTerminal(
      'https',
      ({ url }, response) => void (url === '/cut' && response.destroy()),
    );
    expect(await kaspiRequest(kaspiTerminal(port), '/v2/status', null, { timeoutMs: 1 })).toEqual({
      error: 'Terminal request timeout',
    });
    expect((await kaspiRequest(kaspiTerminal(port), '/cut')).error).toBe('socket hang up');
    expect(receivedRequests.filter(({ url }) => url === '/cut')).toHaveLength(1);
    close();
    expect((await kaspiRequest(kaspiTerminal(port), '/v2/status')).error).toBe(
      `connect ECONNREFUSED 127.0.0.1:${port}`,
    );
  });

  test('a token is sent to no other address, and is in no log and in no error', async () => {
    const { port } = await startTerminal('https', ({ url, headers }, response) =>
      response.end(JSON.stringify({ errorText: `Bad ${url} ${headers.accesstoken}` })),
    );
    const tokens = { refreshToken: 'R-secret' };
    const answers = [
      await kaspiRequest({ ...kaspiTerminal(port), ip_address: '' }, '/v2/revoke', tokens),
      await kaspiRequest({ ...kaspiTerminal(port), ip_address: '192.0.2.1' }, '/v2/revoke', tokens),
      await kaspiRequest({ ...kaspiTerminal(port), port: 70_000 }, '/v2/revoke', tokens),
      await kaspiRequest(kaspiTerminal(port), '@shop.test/?refreshToken=R-secret', tokens),
      await kaspiRequest(kaspiTerminal(port), '/v2/revoke', tokens),
    ];
    expect(answers.map(({ error, errorText }) => error ?? errorText)).toEqual([
      'Не указан IP терминала',
      'Неверный IP терминала',
      'Неверный порт терминала',
      `Invalid URL: https://127.0.0.1:${port}@shop.test/`,
      'Bad /v2/revoke?refreshToken=*** ***',
    ]);
    expect(logged.join()).not.toContain('secret');
  });
});

describe('a request to a terminal of any bank', () => {
  const ip = '127.0.0.1';

  test.each<[object, string]>([
    ...['127.0.0.001', '192.0.2.1', '172.32.0.1', '100.128.0.1', '0.0.0.0', 'localhost'].map(
      (ip): [object, string] => [{ ip }, 'EBADIP'],
    ),
    [{ ip, port: 80.5 }, 'EBADPORT'],
    [{ ip, protocol: 'ftp' }, 'EBADPROTO'],
    [{ ip, method: 'PUT' }, 'EBADMETHOD'],
    [{ ip, path: '@shop.test/' }, 'EBADPATH'],
    [{ ip, path: '/a\r\nb' }, 'EBADPATH'],
    [{ ip, body: 'я'.repeat(32_769) }, 'EBODYTOOBIG'],
    [{ ip, body: { amount: 1n } }, 'EEXCEPTION'],
    [{ ip, protocol: 'https', pfxBase64: 'AAAA' }, 'EEXCEPTION'],
  ])('request %# is refused before anything is sent', async (request, code) => {
    expect([await terminalRawRequest(request), logged]).toMatchObject([{ code }, []]);
  });

  test.each(['http', 'https'] as const)(
    'JSON is sent over %s, each request has its own connection, and no body is logged',
    async (protocol) => {
      const { port, receivedRequests } = await startTerminal(protocol, async (request, response) =>
        response.writeHead(500).end(await text(request)),
      );
      const sendRaw = (body: unknown) =>
        terminalRawRequest({ ip: ` ${ip} `, port: String(port), protocol, body });
      const body = { task: 'purchase', data: { card: '4400' } };
      expect(await sendRaw(body)).toEqual({ ok: true, status: 500, data: body });
      expect(await sendRaw('5')).toEqual({ ok: true, status: 500, data: null, raw: '5' });
      expect(receivedRequests[0]!.socket).not.toBe(receivedRequests[1]!.socket);
      // A simple terminal can't read a body in chunks, so it needs the length.
      expect(receivedRequests[0]!.headers).toMatchObject({
        'content-type': 'application/json',
        'content-length': String(JSON.stringify(body).length),
      });
      expect(logged.join()).not.toContain('card');
    },
  );

  test('the error code of a request that was sent differs from that of a request that was not', async () => {
    const { port, close } = await startTerminal('http', ({ url }, response) => {
      if (url === '/cut') response.destroy();
      if (url === '/long') response.end('x'.repeat(2 * 1024 * 1024 + 1));
      if (url !== '/trickle') return;
      const drip = setInterval(() => response.write(' '), 100);
      response.on('close', () => clearInterval(drip));
    });
    const sendRaw = (path: string, timeoutMs?: number) => terminalRawRequest({ ip, port, path, timeoutMs });
    expect(await sendRaw('/cut')).toEqual({ code: 'ECONNRESET', error: 'ECONNRESET socket hang up' });
    expect(await sendRaw('/long')).toMatchObject({ code: 'ERESPTOOBIG' });
    expect(await sendRaw('/trickle', 1)).toEqual({ code: 'ETIMEDOUT', error: 'Terminal request timeout' });
    close();
    expect(await sendRaw('/')).toEqual({
      code: 'ECONNREFUSED',
      error: `ECONNREFUSED connect ECONNREFUSED ${ip}:${port}`,
    });
  });
});
