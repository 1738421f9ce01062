import type { Call } from './http.ts';

/**
 * If `client_token` is known, returns the answer of the first request with this token and ignores the rest of
 * the new request. With a new token, even the same repayment is booked again. A real server may do so too, so
 * a till must repeat the token.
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
  // Requests to a card terminal return a promise.
  return answer instanceof Promise ? answer.then(storeAnswer) : storeAnswer(answer);
}

/** Wraps a whole endpoint in `answerOnce`. */
export const idempotent =
  <Asked extends Pick<Call, 'db' | 'body'>>(handle: (call: Asked) => object) =>
  (call: Asked) =>
    answerOnce(call, () => handle(call));
