import type { Shop } from './server.ts';

export interface Reply {
  status: number;
  headers: Headers;
  // biome-ignore lint/suspicious/noExplicitAny: tests read different fields of each answer
  body: any;
}

/**
 * A client for tests and scripts. It sends requests like the till's host and, after `signIn`, also like
 * the POS page.
 */
export function createClient(shop: Shop, registerId = 1) {
  const { shop_code, token, store_id } = shop.settings();
  const headers: Record<string, string> = {
    'x-shop-code': shop_code,
    'x-cashier-token': token,
    'x-store-id': String(store_id),
  };

  async function sendRequest(method: string, path: string, requestBody?: object): Promise<Reply> {
    const answer = await fetch(shop.url + path, {
      method,
      headers: { ...headers, ...(requestBody && { 'content-type': 'application/json' }) },
      redirect: 'manual',
      ...(requestBody && { body: JSON.stringify(requestBody) }),
    });
    const text = await answer.text();
    const isJson = answer.headers.get('content-type')?.startsWith('application/json');
    return { status: answer.status, headers: answer.headers, body: isJson ? JSON.parse(text) : text };
  }

  return {
    headers,
    get: (path: string) => sendRequest('GET', path),
    post: (path: string, sent: object = {}) => sendRequest('POST', path, sent),
    delete: (path: string) => sendRequest('DELETE', path),
    /** Returns the session id. All later requests send it as a cookie. */
    async signIn(cashierId = 1, pin = String(cashierId).repeat(4)): Promise<string> {
      const login = { cashier_id: cashierId, pin, cash_register_id: registerId };
      const { body } = await sendRequest('POST', '/api/cashier-app/login', login);
      if (!body.success) throw new Error(body.error);
      headers.cookie = `torvel_session=${body.session_id}`;
      return body.session_id;
    },
  };
}

export type Client = ReturnType<typeof createClient>;
