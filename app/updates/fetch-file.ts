/** One large file over HTTPS. A village line may take an hour for it, so only silence is limited, never the whole. */
import type { IncomingMessage } from 'node:http';
import { errorText } from '../records/result.ts';
import { sendRequest } from '../server/send-request.ts';

const MAX_REDIRECTS = 3;

/** How long nothing may come, and the error after that. */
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
  /** Of this answer's body; 0 when the server does not say. */
  length: number;
  chunks: AsyncIterable<Buffer>;
}

/** The connection is closed once `readResponse` has ended, however much it has read. */
export async function fetchFile<Result>(
  address: string,
  headers: Record<string, string>,
  limits: SilenceLimits,
  readResponse: (arriving: FileResponse) => Promise<Result>,
): Promise<Result> {
  const connection = new AbortController();
  const { signal } = connection;

  /** Only the wait for the line counts: a slow disk is no silence. */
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
      // What came before the break and was not read yet need not come again.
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

/** Tells each whole percent once; nothing while the total is unknown. */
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
