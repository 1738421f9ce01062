import type { Host, ServerAnswer } from '../host.ts';

export type ServerAccess = Pick<Host, 'config' | 'http'>;

interface ShopRequest {
  /** Sent as JSON; makes the request a POST. */
  body?: unknown;
  timeout?: number;
  /** The list of the answer that is only passed on to the database. */
  unparsedList?: string;
  /** Another store than the one at work. Catalogue hash and stock hold for the whole shop, and name none. */
  store?: number | false;
}

/** One request to this till's shop server, by the settings as they stand at this moment. */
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

/** Whether a server accepts this shop and token. The till need not be paired with it, so nothing else is sent. */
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
