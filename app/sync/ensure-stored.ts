import type { IpcResult } from '../records/result.ts';

/**
 * The database answers most failed writes politely. Where the next step relies on the write (a mark moves
 * on, a record counts as sent), such an answer has to stop it like any other failure.
 */
export async function ensureStored<Answer extends IpcResult>(write: Promise<Answer>): Promise<Answer> {
  const answer = await write;
  if (!answer.success) throw new Error(answer.error || 'база не записала данные');
  return answer;
}
