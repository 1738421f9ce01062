import type { Call } from './http.ts';

/**
 * A known `client_token` is answered with its first booking, whatever else the request says, and a new one always
 * books: the worst that a real server may do.
 */
export function once({ db, body }: Pick<Call, 'db' | 'body'>, book: () => object): object {
  const token = String(body.client_token ?? '');
  const known = db.prepare('SELECT answer FROM client_tokens WHERE token = ?').get(token);
  if (known) return JSON.parse(String(known.answer));
  const answer = book();
  if (token) db.prepare('INSERT INTO client_tokens VALUES (?, ?)').run(token, JSON.stringify(answer));
  return answer;
}
