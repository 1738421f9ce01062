import type { Call } from './http.ts';

/**
 * A known `client_token` is answered with its first booking, whatever else the request says, and a new one always
 * books: the worst that a real server may do.
 */
export function once({ db, body }: Pick<Call, 'db' | 'body'>, book: () => object): object {
  const token = String(body.client_token ?? '');
  if (!token) return book();
  const known = db.prepare('SELECT answer FROM client_tokens WHERE token = ?').get(token);
  if (known) return JSON.parse(String(known.answer));
  const keep = (answer: object) => {
    db.prepare('INSERT OR IGNORE INTO client_tokens VALUES (?, ?)').run(token, JSON.stringify(answer));
    return answer;
  };
  const answer = book();
  // A card terminal answers later.
  return answer instanceof Promise ? answer.then(keep) : keep(answer);
}

/** The same for a whole endpoint. */
export const asOnce =
  <Asked extends Pick<Call, 'db' | 'body'>>(book: (call: Asked) => object) =>
  (call: Asked) =>
    once(call, () => book(call));
