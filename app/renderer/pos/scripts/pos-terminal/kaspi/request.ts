import { isRecord } from '../../../../../records/result.ts';
import type { KaspiAnswer, TerminalRecord, TerminalResult } from '../../../../../records/terminal.ts';
import { isTimedOut } from '../../../lib/server.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { isRefund, type TerminalAttempt } from '../operation.ts';
import { askServerAboutTerminals, serverFailureText } from '../server-requests.ts';
import { _isDesktopTerminal } from '../terminals.ts';
import { _TERMINAL_TIMEOUTS, type KaspiParams } from './direct.ts';
import { _terminalDirectWithToken } from './tokens.ts';

type KaspiStep = 'payment' | 'refund' | 'status' | 'actualize';

/** Through the host; a browser has none, and goes through the shop's server. Always ends, and never rejects. */
export async function requestKaspi(
  terminal: TerminalRecord,
  step: KaspiStep,
  params: KaspiParams,
): Promise<KaspiAnswer> {
  const path = `/v2/${step}`;
  if (_isDesktopTerminal()) return _terminalDirectWithToken(terminal, path, params);
  const timeoutMs = _TERMINAL_TIMEOUTS.get(path);
  const reply = await (timeoutMs
    ? askServerAboutTerminals<KaspiAnswer>(`/${terminal.id}/${step}`, {
        // The browser may send it twice, and the server's terminal would charge twice.
        body: { ...params, client_token: posClientToken() },
        timeoutMs,
      })
    : askServerAboutTerminals<KaspiAnswer>(
        `/${terminal.id}/${step}/${encodeURIComponent(params.processId!)}`,
        {
          method: step === 'status' ? 'GET' : 'POST',
        },
      ));
  if (!reply.failure) return reply.answer;
  return { error: isTimedOut(reply) ? 'Terminal request timeout' : serverFailureText(reply) };
}

/** How a process stands. An answer about another process says nothing about this one. */
export async function askProcessState(
  terminal: TerminalRecord,
  step: KaspiStep,
  processId: string,
): Promise<KaspiAnswer> {
  const answer = await requestKaspi(terminal, step, { processId });
  const state: KaspiAnswer = isRecord(answer.data) ? answer.data : answer;
  return state.processId && String(state.processId) !== processId ? {} : state;
}

export const isFinalState = ({ status }: KaspiAnswer) => status === 'success' || status === 'fail';

/** Has the terminal ask its bank. It refuses that for a process that has ended meanwhile, in either way. */
export async function refreshProcessState(terminal: TerminalRecord, processId: string): Promise<KaspiAnswer> {
  const state = await askProcessState(terminal, 'actualize', processId);
  return isFinalState(state) || state.error ? state : askProcessState(terminal, 'status', processId);
}

export function kaspiSuccessResult(attempt: TerminalAttempt, state: KaspiAnswer): TerminalResult {
  const chequeInfo = state.chequeInfo ?? {};
  const { rrn, orderNumber } = chequeInfo;
  const method = chequeInfo.method || (isRefund(attempt) && attempt.fallbackMethod) || 'qr';
  const bankNumber = isRefund(attempt) ? orderNumber || rrn : method === 'card' ? rrn : orderNumber;
  const transactionId = String(bankNumber || state.transactionId || '');
  return { success: true, transactionId, processId: attempt.number, method, chequeInfo };
}
