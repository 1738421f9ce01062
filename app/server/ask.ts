import type { Host, ServerAnswer } from '../host.ts';

export type ServerAccess = Pick<Host, 'config' | 'http'>;

interface Question {
  /** Sent as JSON; makes the request a POST. */
  body?: unknown;
  timeout?: number;
  /** The list of the answer that is only passed on to the database. */
  unread?: string;
  /** Another store than the one at work. Catalogue hash and stock hold for the whole shop, and name none. */
  store?: number | false;
}

/** One request to this till's shop server, by the settings as they stand at this moment. */
export function askServer(host: ServerAccess, path: string, question: Question = {}): Promise<ServerAnswer> {
  const config = host.config.load();
  const { 'X-Store-Id': atWork, ...headers } = host.http.shopHeaders(config);
  const store = question.store ?? atWork;
  if (store) headers['X-Store-Id'] = String(store);
  return ask(host, config.server_url + path, headers, question);
}

/** Whether a server accepts this shop and token. The till need not be paired with it, so nothing else is sent. */
export function askToConnect(
  host: Pick<Host, 'http'>,
  serverUrl: string,
  body: { shop_code: string; token: string; app_version?: string; cash_register_id?: number | null },
  timeout?: number,
): Promise<ServerAnswer> {
  return ask(host, `${serverUrl}/api/cashier-app/connect`, {}, { body, timeout });
}

function ask(
  { http }: Pick<Host, 'http'>,
  url: string,
  headers: Record<string, string>,
  { body, timeout, unread }: Question,
): Promise<ServerAnswer> {
  if (body === undefined) return http.httpRequest(url, { headers, timeout, unread });
  return http.httpRequest(url, {
    method: 'POST',
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    timeout,
    unread,
  });
}
