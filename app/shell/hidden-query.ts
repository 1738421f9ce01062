import type { Protocol } from 'devtools-protocol';

/**
 * When the host opens a page of the server, the query contains the cashier's session. The browser writes
 * every address that it knows to its files, in the history and in the cache. So the browser knows only
 * `shownUrl`, and the query is added to the request on its way to the server.
 */
export interface HiddenQuery {
  shownUrl: string;
  query: string;
}

export function hideQuery(url: string): HiddenQuery {
  return { shownUrl: url.split(/[?#]/)[0]!, query: new URL(url).search };
}

/**
 * Adds the query to a request, and the header `If-Range`. The header keeps the answer out of the browser's
 * cache, because the POS page contains the access keys of the card terminals. It has no other effect, because
 * the request asks for no range.
 */
export function requestWithQuery({ url, headers }: Protocol.Network.Request, query: string) {
  const all = Object.entries({ ...headers, 'If-Range': '"none"' });
  return { url: url + query, headers: all.map(([name, value]) => ({ name, value })) };
}

/**
 * Whether a redirect contains values of the query. A server that has moved repeats the query in the new
 * address, so it must be hidden there too.
 */
export function repeatsQueryValue(target: URL, query: string): boolean {
  const targetValues = [...target.searchParams.values()];
  return [...new URLSearchParams(query).values()].some((secret) =>
    targetValues.some((value) => value.includes(secret)),
  );
}
