import { askServer, type Reply, type RequestOptions } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';

export const REQUESTS_PATH = '/api/pos/cashier-supply-request';
/** Escape doesn't close these windows, so no request may wait for ever. */
const ANSWER_TIMEOUT_MS = 30_000;

/** `requestName` names the request in the log. */
export async function askSupplyServer<Fields>(
  requestName: string,
  path: string,
  options?: RequestOptions,
): Promise<Reply<Fields>> {
  const reply = await askServer<Fields>(path, { timeoutMs: ANSWER_TIMEOUT_MS, ...options });
  if (reply.failure) console.error(`csr: ${requestName} failed`, reply.failure);
  return reply;
}

export function replyErrorText({ failure, answer }: Reply, refused: string, noLink = 'Ошибка сети'): string {
  return failure ? noLink : answer.error || refused;
}

export function showReplyError(reply: Reply, refused: string, noLink?: string): void {
  showToast(replyErrorText(reply, refused, noLink), 'error');
}
