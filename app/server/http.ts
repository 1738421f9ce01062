import type { IncomingMessage } from 'node:http';
import { pipeline, type Readable } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { createGunzip } from 'node:zlib';
import type { AppConfig } from '../config/schema.ts';
import type { Host, Http, HttpOptions, ServerAnswer } from '../host.ts';
import { errorText } from '../records/result.ts';
import { addHiddenStatus, parseAnswer } from './answer.ts';
import { parseInSlices } from './json-slices.ts';
import { sendWithRedirects } from './send-request.ts';

const DEFAULT_TIMEOUT_MS = 30_000;
const LATE_TIMER_MS = 1_000;
const LATE_TIMER_GRACE_MS = 1_500;
/** A body with at least this many chunks, some hundred kilobytes, is parsed in small steps. */
const LARGE_BODY_CHUNKS = 8;
/** Several times the largest catalogue. A few compressed megabytes could otherwise fill the memory. */
const MAX_BODY_BYTES = 128 * 1024 * 1024;

/** The host's client for the server. */
export function createHttp(host: Pick<Host, 'state' | 'telemetry'>): Http {
  /** One function for each open request. It ends the request with the given error. */
  const activeRequests = new Set<(error: Error) => void>();

  function httpRequest(url: string, options: HttpOptions = {}): Promise<ServerAnswer> {
    const { promise, resolve, reject } = Promise.withResolvers<ServerAnswer>();
    const connection = new AbortController();
    const timeout = options.timeout || DEFAULT_TIMEOUT_MS;
    const startedAt = Date.now();
    let timer = setTimeout(handleTimer, timeout);
    activeRequests.add(endWithError);

    sendAndRead(url, options, connection.signal).then(
      (answer) => finishRequest(() => resolve(answer)),
      (error) =>
        finishRequest(() => {
          console.error('httpRequest error:', withoutQuery(url), errorText(error));
          reject(error);
        }),
    );
    return promise;

    /** Ends the request with its first result. Later results are ignored. */
    function finishRequest(settle: () => void): void {
      if (!activeRequests.delete(endWithError)) return;
      clearTimeout(timer);
      settle();
    }

    /**
     * Tells the caller the error first. Otherwise the caller would get the error of the closed connection.
     */
    function endWithError(error: Error): void {
      finishRequest(() => reject(error));
      connection.abort();
    }

    function handleTimer(): void {
      const late = Date.now() - startedAt - timeout;
      if (late <= LATE_TIMER_MS) {
        onTimeout();
        return;
      }
      // The process was busy, or the computer slept. The answer may already be here, so wait a little longer.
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
      // Over a slow connection, a large catalogue arrives in time only if it is compressed.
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

/**
 * Whether the host itself has cancelled the request, for example when the till went offline. This is neither
 * a network error nor a time-out.
 */
export function isAbortedRequestError(error: unknown): boolean {
  return (error as { code?: unknown } | null | undefined)?.code === 'ABORTED_OFFLINE';
}

function unpackBody(response: IncomingMessage): Readable {
  if (response.headers['content-encoding'] !== 'gzip') return response;
  // If the connection breaks, `pipeline` also ends the unpacked stream. Its reader gets the error, so the
  // callback has nothing to do.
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
    // Let other work run after each chunk. Otherwise a fast network would deliver megabytes without a pause.
    await nextTurn();
  }
  if (unparsedList || chunks.length >= LARGE_BODY_CHUNKS) {
    try {
      const value = await parseInSlices(chunks, unparsedList);
      if (value !== null) return addHiddenStatus(value, status);
    } catch {
      // The body is not JSON. `parseAnswer` returns it as text.
    }
  }
  return parseAnswer(status, new TextDecoder().decode(Buffer.concat(chunks)));
}

/** Removes the query, because it can have a session id, which must not be in the log. */
function withoutQuery(url: string): string {
  return url.split(/[?#]/, 1)[0] ?? '';
}
