/** The shop server keeps the terminals. Every request to it ends: a payment may be waiting behind it. */
import { askServer, isTimedOut, type Question, type Reply, troubleOf } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';

const TERMINALS_TIMEOUT_MS = 10_000;

export function askTerminals<Fields = object>(path = '', question: Question = {}): Promise<Reply<Fields>> {
  return askServer<Fields>(`/api/terminals${path}`, { timeoutMs: TERMINALS_TIMEOUT_MS, ...question });
}

export function failureText(reply: Reply): string {
  if (reply.status) return `Сервер вернул ошибку ${reply.status}`;
  return isTimedOut(reply) ? 'сервер не ответил вовремя' : troubleOf(reply).message;
}

/** Says why when it fails. */
export async function _saveTerminalRegistration(terminalId: number, payload: object): Promise<boolean> {
  const reply = await askTerminals(`/${terminalId}/save-registration`, { body: payload });
  if (reply.ok && reply.answer.success) return true;
  const refusal = reply.answer.error || 'Терминал ответил, но сервер не сохранил данные';
  showToast(
    reply.failure ? `Терминал ответил, но сервер недоступен: ${failureText(reply)}` : refusal,
    'error',
  );
  return false;
}
