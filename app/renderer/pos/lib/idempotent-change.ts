/**
 * When a reused connection breaks before its answer, the browser sends the request once more by itself. The page hears
 * the second answer alone, and that may refuse what the first request has just done, with any status and any text.
 * Whatever makes a new record carries a `client_token`; every other change goes through here.
 */
import type { Reply } from './reply.ts';

/**
 * A refusal becomes a success, without further fields, when the change was made during the request. What had happened
 * before the press, perhaps at another till, stays refused. `isDone` answers null where it can't tell.
 */
export async function changeIdempotently<Fields>(
  isDone: () => Promise<boolean | null>,
  change: () => Promise<Reply<Fields>>,
): Promise<Reply<Fields>> {
  const wasDone = await isDone();
  const reply = await change();
  const isRefused = !reply.failure && !reply.signedOut && !reply.answer.success;
  if (!isRefused || wasDone !== false || !(await isDone())) return reply;
  return { ...reply, ok: true, status: 200, answer: { success: true } as Reply<Fields>['answer'] };
}
