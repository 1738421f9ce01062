/** Requests to the server about terminals. Each has a timeout, because a payment may wait for the answer. */
import { SIGNED_OUT } from '../../lib/reply.ts';
import {
  type Answer,
  askServer,
  isTimedOut,
  type Reply,
  type RequestOptions,
  replyError,
} from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';

const TERMINALS_TIMEOUT_MS = 10_000;

export async function callTerminalsApi<Fields = object>(
  path = '',
  question: RequestOptions = {},
): Promise<Reply<Fields>> {
  const reply = await askServer<Fields>(`/api/terminals${path}`, {
    timeoutMs: TERMINALS_TIMEOUT_MS,
    ...question,
  });
  // If the server has led the request to its sign-in page, the answer says nothing about terminals, even if
  // it is JSON, for example "not found". But JSON with the status 401 may come from the terminal, so keep it.
  const isSignInPage = reply.signedOut && (reply.failure || reply.status !== 401);
  if (!isSignInPage) return reply;
  return { ...reply, ok: false, failure: null, answer: { error: SIGNED_OUT } as Answer<Fields> };
}

export function serverFailureText(reply: Reply): string {
  if (reply.status >= 400) return `Сервер вернул ошибку ${reply.status}`;
  return isTimedOut(reply) ? 'сервер не ответил вовремя' : replyError(reply).message;
}

/** Shows the reason when it fails. */
export async function _saveTerminalRegistration(terminalId: number, payload: object): Promise<boolean> {
  const reply = await callTerminalsApi(`/${terminalId}/save-registration`, { body: payload });
  if (reply.ok && reply.answer.success) return true;
  const refusal = reply.answer.error || 'Терминал ответил, но сервер не сохранил данные';
  showToast(
    reply.failure ? `Терминал ответил, но сервер недоступен: ${serverFailureText(reply)}` : refusal,
    'error',
  );
  return false;
}
