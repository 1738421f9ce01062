/**
 * Downloads a large file over HTTPS. On a slow connection this may take an hour. So there is a limit for the
 * time without any data, but none for the whole download.
 */
import type { IncomingMessage } from 'node:http';
import { errorText } from '../records/result.ts';
import { sendRequest } from '../server/send-request.ts';

const MAX_REDIRECTS = 3;

/** How long no data may come, and the error after that time. */
interface SilenceLimit {
  ms: number;
  error: string;
}

export interface SilenceLimits {
  answer: SilenceLimit;
  body: SilenceLimit;
}

export interface FileResponse {
  status: number;
  /** The length of this answer's body in bytes; 0 if the server does not name it. */
  length: number;
  chunks: AsyncIterable<Buffer>;
}

/** The connection is closed when `readResponse` has ended, even if it has not read everything. */
export async function fetchFile<Result>(
  address: string,
  headers: Record<string, string>,
  limits: SilenceLimits,
  readResponse: (response: FileResponse) => Promise<Result>,
): Promise<Result> {
  const connection = new AbortController();
  const { signal } = connection;

  /** Limits only the wait for the server. The time that a slow disk needs to save the data does not count. */
  async function limitSilence<Value>({ ms, error }: SilenceLimit, wait: Promise<Value>): Promise<Value> {
    const silence = Promise.withResolvers<never>();
    const timer = setTimeout(() => silence.reject(new Error(error)), ms);
    try {
      return await Promise.race([wait, silence.promise]);
    } finally {
      clearTimeout(timer);
    }
  }

  async function* readChunks(response: IncomingMessage): AsyncIterable<Buffer> {
    const source = response[Symbol.asyncIterator]();
    try {
      for (;;) {
        const { done, value } = await limitSilence(limits.body, source.next());
        if (done) return;
        yield value;
      }
    } catch (error) {
      // Return what had arrived before the connection broke, so that it need not be downloaded again.
      for (let rest = response.read(); rest; rest = response.read()) yield rest;
      throw error;
    }
  }

  try {
    let url = new URL(encodeURI(address));
    for (let redirects = 0; ; redirects++) {
      if (url.protocol !== 'https:') throw new Error(`Protocol "${url.protocol}" not supported`);
      const response = await limitSilence(
        limits.answer,
        sendRequest({ url, method: 'GET', headers }, { signal }),
      );
      const status = response.statusCode ?? 0;
      const { location, 'content-length': length } = response.headers;
      if (status < 300 || status > 399 || !location) {
        return await readResponse({ status, length: Number(length) || 0, chunks: readChunks(response) });
      }
      response.destroy();
      if (redirects === MAX_REDIRECTS) throw new Error('Слишком много редиректов');
      url = redirectTarget(location, url);
    }
  } finally {
    connection.abort();
  }
}

function redirectTarget(location: string, from: URL): URL {
  try {
    return new URL(location, from);
  } catch (error) {
    throw new Error(`Некорректный redirect: ${errorText(error)}`);
  }
}

/** Reports each whole percent once. Reports nothing if the total is unknown. */
export function createPercentReporter(
  total: number,
  report: (percent: number) => void,
): (received: number) => void {
  let lastPercent = -1;
  return (received) => {
    const percent = Math.min(100, Math.round((received / total) * 100));
    if (total <= 0 || percent === lastPercent) return;
    lastPercent = percent;
    report(percent);
  };
}
