import type { Call } from './http.ts';

/**
 * A known `client_token` is answered with its first booking, whatever else the request says, and a new one always
 * books: the worst that a real server may do.
 */
export function answerOnce({ db, body }: Pick<Call, 'db' | 'body'>, handle: () => object): object {
  const token = String(body.client_token ?? '');
  if (!token) return handle();
  const known = db.prepare('SELECT answer FROM client_tokens WHERE token = ?').get(token);
  if (known) return JSON.parse(String(known.answer));
  const storeAnswer = (answer: object) => {
    db.prepare('INSERT OR IGNORE INTO client_tokens VALUES (?, ?)').run(token, JSON.stringify(answer));
    return answer;
  };
  const answer = handle();
  // A card terminal answers later.
  return answer instanceof Promise ? answer.then(storeAnswer) : storeAnswer(answer);
}

/** The same for a whole endpoint. */
export const idempotent =
  <Asked extends Pick<Call, 'db' | 'body'>>(handle: (call: Asked) => object) =>
  (call: Asked) =>
    answerOnce(call, () => handle(call));
