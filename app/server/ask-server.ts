import type { Host, ServerAnswer } from '../host.ts';

export type ServerAccess = Pick<Host, 'config' | 'http'>;

interface ShopRequest {
  /** Sent as JSON. With a body, the request is a POST. */
  body?: unknown;
  timeout?: number;
  /** The name of a list in the answer that is passed to the database without being parsed here. */
  unparsedList?: string;
  /**
   * The store in the header `X-Store-Id`, if not the current one. `false` leaves this header out: the hash of
   * the catalogue and the stock are the same for the whole shop.
   */
  store?: number | false;
}

/** Sends a request to the shop's server. Address, shop and token come from the settings. */
export function askServer(
  host: ServerAccess,
  path: string,
  request: ShopRequest = {},
): Promise<ServerAnswer> {
  const config = host.config.load();
  const { 'X-Store-Id': currentStore, ...headers } = host.http.shopHeaders(config);
  const store = request.store ?? currentStore;
  if (store) headers['X-Store-Id'] = String(store);
  return sendJson(host, config.server_url + path, headers, request);
}

/**
 * Asks a server whether it accepts this shop and token. The till may not be paired with this server, so the
 * request has no headers of the paired shop.
 */
export function askToConnect(
  host: Pick<Host, 'http'>,
  serverUrl: string,
  body: { shop_code: string; token: string; app_version?: string; cash_register_id?: number | null },
  timeout?: number,
): Promise<ServerAnswer> {
  return sendJson(host, `${serverUrl}/api/cashier-app/connect`, {}, { body, timeout });
}

function sendJson(
  { http }: Pick<Host, 'http'>,
  url: string,
  headers: Record<string, string>,
  { body, timeout, unparsedList }: ShopRequest,
): Promise<ServerAnswer> {
  if (body === undefined) return http.httpRequest(url, { headers, timeout, unparsedList });
  return http.httpRequest(url, {
    method: 'POST',
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    timeout,
    unparsedList,
  });
}
