import { isRecord } from '../../../../../records/result.ts';
import type { KaspiAnswer, TerminalRecord, TerminalResult } from '../../../../../records/terminal.ts';
import { isTimedOut } from '../../../lib/server.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { _isDesktopTerminal } from '../list.ts';
import { type Attempt, isRefund } from '../operation.ts';
import { askTerminals, failureText } from '../server.ts';
import { _TERMINAL_TIMEOUTS, type Params } from './direct.ts';
import { _terminalDirectWithToken } from './tokens.ts';

type Step = 'payment' | 'refund' | 'status' | 'actualize';

/** Through the host; a browser has none, and goes through the shop's server. Always ends, and never rejects. */
export async function terminalRequest(
  terminal: TerminalRecord,
  step: Step,
  params: Params,
): Promise<KaspiAnswer> {
  const path = `/v2/${step}`;
  if (_isDesktopTerminal()) return _terminalDirectWithToken(terminal, path, params);
  const timeoutMs = _TERMINAL_TIMEOUTS.get(path);
  const reply = await (timeoutMs
    ? askTerminals<KaspiAnswer>(`/${terminal.id}/${step}`, {
        // The browser may send it twice, and the server's terminal would charge twice.
        body: { ...params, client_token: posClientToken() },
        timeoutMs,
      })
    : askTerminals<KaspiAnswer>(`/${terminal.id}/${step}/${encodeURIComponent(params.processId!)}`, {
        method: step === 'status' ? 'GET' : 'POST',
      }));
  if (!reply.failure) return reply.answer;
  return { error: isTimedOut(reply) ? 'Terminal request timeout' : failureText(reply) };
}

/** How a process stands. An answer about another process says nothing about this one. */
export async function askProcess(
  terminal: TerminalRecord,
  step: Step,
  processId: string,
): Promise<KaspiAnswer> {
  const answer = await terminalRequest(terminal, step, { processId });
  const state: KaspiAnswer = isRecord(answer.data) ? answer.data : answer;
  return state.processId && String(state.processId) !== processId ? {} : state;
}

export const isFinal = ({ status }: KaspiAnswer) => status === 'success' || status === 'fail';

/** Has the terminal ask its bank. It refuses that for a process that has ended meanwhile, in either way. */
export async function actualize(terminal: TerminalRecord, processId: string): Promise<KaspiAnswer> {
  const state = await askProcess(terminal, 'actualize', processId);
  return isFinal(state) || state.error ? state : askProcess(terminal, 'status', processId);
}

export function kaspiSuccess(attempt: Attempt, state: KaspiAnswer): TerminalResult {
  const chequeInfo = state.chequeInfo ?? {};
  const { rrn, orderNumber } = chequeInfo;
  const method = chequeInfo.method || (isRefund(attempt) && attempt.fallbackMethod) || 'qr';
  const own = isRefund(attempt) ? orderNumber || rrn : method === 'card' ? rrn : orderNumber;
  const transactionId = String(own || state.transactionId || '');
  return { success: true, transactionId, processId: attempt.number, method, chequeInfo };
}
