import type { Host, ServerAnswer } from '../host.ts';

export type ServerAccess = Pick<Host, 'config' | 'http'>;

interface Question {
  /** Sent as JSON; makes the request a POST. */
  body?: unknown;
  timeout?: number;
  /** The list of the answer that is only passed on to the database. */
  unread?: string;
  /** Catalogue hash and stock hold for the whole shop: they are asked without naming a store. */
  store?: false;
}

/** One request to this till's shop server, by the settings as they stand at this moment. */
export function askServer(host: ServerAccess, path: string, question: Question = {}): Promise<ServerAnswer> {
  const config = host.config.load();
  const { timeout, unread } = question;
  const { 'X-Store-Id': store, ...headers } = host.http.shopHeaders(config);
  if (store !== undefined && question.store !== false) headers['X-Store-Id'] = store;
  if (question.body === undefined) {
    return host.http.httpRequest(config.server_url + path, { headers, timeout, unread });
  }
  return host.http.httpRequest(config.server_url + path, {
    method: 'POST',
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: JSON.stringify(question.body),
    timeout,
    unread,
  });
}
