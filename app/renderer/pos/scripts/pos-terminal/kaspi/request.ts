import { isRecord } from '../../../../../records/result.ts';
import type { KaspiAnswer, TerminalRecord, TerminalResult } from '../../../../../records/terminal.ts';
import { isTimedOut } from '../../../lib/server.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { isRefund, type TerminalAttempt } from '../operation.ts';
import { callTerminalsApi, serverFailureText } from '../server-requests.ts';
import { _isDesktopTerminal } from '../terminals.ts';
import { _TERMINAL_TIMEOUTS, type KaspiParams } from './direct.ts';
import { _terminalDirectWithToken } from './tokens.ts';

type KaspiStep = 'payment' | 'refund' | 'status' | 'actualize';

/** Sends a request through the host, or from a browser through the server. Always ends, never rejects. */
export async function requestKaspi(
  terminal: TerminalRecord,
  step: KaspiStep,
  params: KaspiParams,
): Promise<KaspiAnswer> {
  const path = `/v2/${step}`;
  if (_isDesktopTerminal()) return _terminalDirectWithToken(terminal, path, params);
  const timeoutMs = _TERMINAL_TIMEOUTS.get(path);
  const reply = await (timeoutMs
    ? callTerminalsApi<KaspiAnswer>(`/${terminal.id}/${step}`, {
        // The browser may send this twice by itself. Without a token the customer could be charged twice.
        body: { ...params, client_token: posClientToken() },
        timeoutMs,
      })
    : callTerminalsApi<KaspiAnswer>(`/${terminal.id}/${step}/${encodeURIComponent(params.processId!)}`, {
        method: step === 'status' ? 'GET' : 'POST',
        asJson: true,
      }));
  if (!reply.failure) return reply.answer;
  return { error: isTimedOut(reply) ? 'Terminal request timeout' : serverFailureText(reply) };
}

/** Asks for the state of one payment or refund. An answer about another `processId` is ignored. */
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

/**
 * Makes the terminal ask its bank for the result. If the terminal already knows the final result, it refuses
 * to ask, and the till reads that result instead.
 */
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
