import type { Protocol } from 'devtools-protocol';

/**
 * A query of the host holds the cashier's session, and the browser writes every address that it knows to its
 * files: in the history, and with the answer in the cache. So it knows `shownUrl` alone, and the query joins the
 * request on its way to the server.
 */
export interface HiddenQuery {
  shownUrl: string;
  query: string;
}

export function hideQuery(url: string): HiddenQuery {
  return { shownUrl: url.split(/[?#]/)[0]!, query: new URL(url).search };
}

/**
 * `If-Range` keeps the answer from the cache; without a range it says nothing to a server. The POS page itself holds
 * the keys of the card terminals.
 */
export function requestWithQuery({ url, headers }: Protocol.Network.Request, query: string) {
  const all = Object.entries({ ...headers, 'If-Range': '"none"' });
  return { url: url + query, headers: all.map(([name, value]) => ({ name, value })) };
}

/** A server that has moved sends the request on, query and all. */
export function repeatsQueryValue(target: URL, query: string): boolean {
  const targetValues = [...target.searchParams.values()];
  return [...new URLSearchParams(query).values()].some((secret) =>
    targetValues.some((value) => value.includes(secret)),
  );
}
