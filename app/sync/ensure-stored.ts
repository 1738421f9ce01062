import type { IpcResult } from '../records/result.ts';

/**
 * The database reports most failed writes in its answer instead of throwing an error. This function throws,
 * so that the next step does not run. Use it where the next step relies on the write, for example where a
 * mark is stored after the data.
 */
export async function ensureStored<Answer extends IpcResult>(write: Promise<Answer>): Promise<Answer> {
  const answer = await write;
  if (!answer.success) throw new Error(answer.error || 'база не записала данные');
  return answer;
}
