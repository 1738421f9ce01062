import type { IncomingMessage } from 'node:http';
import { pipeline, type Readable } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { createGunzip } from 'node:zlib';
import type { AppConfig } from '../config/schema.ts';
import type { Host, Http, HttpOptions, ServerAnswer } from '../host.ts';
import { errorText } from '../records/result.ts';
import { parseAnswer, withStatus } from './answer.ts';
import { parseInSlices } from './json-slices.ts';
import { sendWithRedirects } from './send-request.ts';

const DEFAULT_TIMEOUT_MS = 30_000;
const LATE_TIMER_MS = 1_000;
const LATE_TIMER_GRACE_MS = 1_500;
/** Some hundred kilobytes, as the network hands them over. */
const LARGE_BODY_CHUNKS = 8;
/** Several times the largest catalogue. A few packed kilobytes can unpack to more than the till's memory. */
const MAX_BODY_BYTES = 128 * 1024 * 1024;

/** The host's one client for the shop server. */
export function createHttp(host: Pick<Host, 'state' | 'telemetry'>): Http {
  /** One entry for each request in flight: it ends that request with the given error. */
  const activeRequests = new Set<(error: Error) => void>();

  function httpRequest(url: string, options: HttpOptions = {}): Promise<ServerAnswer> {
    const { promise, resolve, reject } = Promise.withResolvers<ServerAnswer>();
    const connection = new AbortController();
    const timeout = options.timeout || DEFAULT_TIMEOUT_MS;
    const startedAt = Date.now();
    let timer = setTimeout(handleTimer, timeout);
    activeRequests.add(endWithError);

    sendAndRead(url, options, connection.signal).then(
      (answer) => finish(() => resolve(answer)),
      (error) =>
        finish(() => {
          console.error('httpRequest error:', withoutQuery(url), errorText(error));
          reject(error);
        }),
    );
    return promise;

    /** The first outcome wins; whatever comes later finds no entry and is ignored. */
    function finish(settle: () => void): void {
      if (!activeRequests.delete(endWithError)) return;
      clearTimeout(timer);
      settle();
    }

    /** The caller learns the reason before the cut connection can report anything. */
    function endWithError(error: Error): void {
      finish(() => reject(error));
      connection.abort();
    }

    function handleTimer(): void {
      const late = Date.now() - startedAt - timeout;
      if (late <= LATE_TIMER_MS) {
        onTimeout();
        return;
      }
      // This process stood still (heavy work, a sleeping computer): the answer may already be waiting.
      console.warn(
        `httpRequest: таймер опоздал на ${late} мс (процесс был занят) — ждём ответ ещё 1,5 с:`,
        withoutQuery(url),
      );
      timer = setTimeout(onTimeout, LATE_TIMER_GRACE_MS);
    }

    function onTimeout(): void {
      endWithError(new Error('Request timeout'));
    }
  }

  async function sendAndRead(url: string, options: HttpOptions, signal: AbortSignal): Promise<ServerAnswer> {
    const from = new URL(url);
    const request = {
      url: from,
      method: options.method ?? 'GET',
      // On a slow line a large catalogue arrives within the time-out only like this.
      headers: { 'Accept-Encoding': 'gzip', ...options.headers },
      body: options.body,
    };
    const response = await sendWithRedirects(request, { signal }, (status, { method, url: to }) => {
      console.log('httpRequest redirect:', status, from.host, '->', to.host);
      host.telemetry.trackDebugEvent('pos.http.redirect', { status, method, from: from.host, to: to.host });
    });
    const status = response.statusCode ?? 0;
    console.log('httpRequest:', withoutQuery(url), 'status:', status);
    return readAnswer(status, response, options.unparsedList);
  }

  function abortInflightRequests(reason: string): void {
    if (activeRequests.size === 0) return;
    console.log('Отмена', activeRequests.size, 'активных запросов', `(${reason})`);
    for (const end of [...activeRequests]) {
      const message = reason ? `Request aborted (${reason})` : 'Request aborted';
      end(Object.assign(new Error(message), { code: 'ABORTED_OFFLINE' }));
    }
  }

  function shopHeaders(config: AppConfig): Record<string, string> {
    return {
      'X-Shop-Code': config.shop_code,
      'X-Cashier-Token': config.token,
      'X-Store-Id': String(host.state.currentStoreId || config.store_id || 1),
    };
  }

  return { httpRequest, abortInflightRequests, isAbortedRequestError, shopHeaders };
}

/** The host itself cut the request on going offline: neither a network failure nor a time-out. */
export function isAbortedRequestError(error: unknown): boolean {
  return (error as { code?: unknown } | null | undefined)?.code === 'ABORTED_OFFLINE';
}

function unpackBody(response: IncomingMessage): Readable {
  if (response.headers['content-encoding'] !== 'gzip') return response;
  // A broken connection ends the reading too; whoever reads gets the error.
  return pipeline(response, createGunzip({ chunkSize: 64 * 1024 }), () => {});
}

async function readAnswer(
  status: number,
  response: IncomingMessage,
  unparsedList?: string,
): Promise<ServerAnswer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of unpackBody(response)) {
    size += chunk.length;
    if (size > MAX_BODY_BYTES) throw new Error('Ответ сервера слишком велик');
    chunks.push(chunk);
    // A fast network would else hand over megabytes without a pause for anybody else.
    await nextTurn();
  }
  if (unparsedList || chunks.length >= LARGE_BODY_CHUNKS) {
    try {
      const value = await parseInSlices(chunks, unparsedList);
      if (value !== null) return withStatus(value, status);
    } catch {
      // No JSON after all.
    }
  }
  return parseAnswer(status, new TextDecoder().decode(Buffer.concat(chunks)));
}

/** The query can carry a session id, which must not reach the log. */
function withoutQuery(url: string): string {
  return url.split(/[?#]/, 1)[0] ?? '';
}
