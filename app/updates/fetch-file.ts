/** One large file over HTTPS. A village line may take an hour for it, so only silence is limited, never the whole. */
import type { IncomingMessage } from 'node:http';
import { errorText } from '../records/result.ts';
import { send } from '../server/send.ts';

const MAX_REDIRECTS = 3;

/** How long nothing may come, and the error after that. */
interface Silence {
  ms: number;
  error: string;
}

export interface Patience {
  answer: Silence;
  body: Silence;
}

export interface Arriving {
  status: number;
  /** Of this answer's body; 0 when the server does not say. */
  length: number;
  chunks: AsyncIterable<Buffer>;
}

/** The connection is closed once `take` has ended, however much it has read. */
export async function fetchFile<Result>(
  address: string,
  headers: Record<string, string>,
  patience: Patience,
  take: (arriving: Arriving) => Promise<Result>,
): Promise<Result> {
  const connection = new AbortController();
  const { signal } = connection;

  /** Only the wait for the line counts: a slow disk is no silence. */
  async function within<Value>({ ms, error }: Silence, wait: Promise<Value>): Promise<Value> {
    const silence = Promise.withResolvers<never>();
    const timer = setTimeout(() => silence.reject(new Error(error)), ms);
    try {
      return await Promise.race([wait, silence.promise]);
    } finally {
      clearTimeout(timer);
    }
  }

  async function* chunksOf(response: IncomingMessage): AsyncIterable<Buffer> {
    const source = response[Symbol.asyncIterator]();
    try {
      for (;;) {
        const { done, value } = await within(patience.body, source.next());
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
      const response = await within(patience.answer, send({ url, method: 'GET', headers }, { signal }));
      const status = response.statusCode ?? 0;
      const { location, 'content-length': length } = response.headers;
      if (status < 300 || status > 399 || !location) {
        return await take({ status, length: Number(length) || 0, chunks: chunksOf(response) });
      }
      response.destroy();
      if (redirects === MAX_REDIRECTS) throw new Error('Слишком много редиректов');
      url = redirected(location, url);
    }
  } finally {
    connection.abort();
  }
}

function redirected(location: string, from: URL): URL {
  try {
    return new URL(location, from);
  } catch (error) {
    throw new Error(`Некорректный redirect: ${errorText(error)}`);
  }
}

/** Tells each whole percent once; nothing while the total is unknown. */
export function percentTeller(total: number, tell: (percent: number) => void): (received: number) => void {
  let told = -1;
  return (received) => {
    const percent = Math.min(100, Math.round((received / total) * 100));
    if (total <= 0 || percent === told) return;
    told = percent;
    tell(percent);
  };
}
