import { askServer, type Question, type Reply } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';

export const REQUESTS = '/api/pos/cashier-supply-request';
/** No key closes these windows, so none of them may wait for ever. */
const WAIT_MS = 30_000;

/** `what` names the request in the log. */
export async function ask<Fields>(what: string, path: string, question?: Question): Promise<Reply<Fields>> {
  const reply = await askServer<Fields>(path, { timeoutMs: WAIT_MS, ...question });
  if (reply.failure) console.error(`csr: ${what} failed`, reply.failure);
  return reply;
}

export function reasonOf({ failure, answer }: Reply, refused: string, noLink = 'Ошибка сети'): string {
  return failure ? noLink : answer.error || refused;
}

export function complain(reply: Reply, refused: string, noLink?: string): void {
  showToast(reasonOf(reply, refused, noLink), 'error');
}
