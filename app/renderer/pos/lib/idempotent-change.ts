/**
 * When a reused connection breaks before the answer, the browser sends the request once more by itself. The
 * page gets only the second answer. This answer may be a refusal, because the first request has already made
 * the change. If a request creates a record, the server recognises its repeat by the `client_token`. Any
 * other change uses `changeIdempotently`, if the server may refuse it the second time.
 */
import type { Reply } from './reply.ts';

/**
 * If the server refuses the change, but the change was made since the call, only its repeat was refused. Then
 * the result is a success without further fields. If the change was made earlier, perhaps at another till,
 * the refusal stays. `isDone` returns null if it can't tell.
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
