/** What was paid on a card terminal goes back on it, before the refund is recorded. */
import type { TerminalResult } from '../../../../records/terminal.ts';
import { tenge } from '../../lib/amounts.ts';
import { showToast } from '../pos-core/index.ts';
import type { Refund } from './records.ts';

/** Money that has gone back to a card and is on no record yet: the next press must not send it again. */
let _terminalRefundedFor: { saleId: string; amount: number; result: TerminalResult } | null = null;

/** The refund with the terminal's fields, or as it was where no terminal takes part. Null: record nothing. */
export async function refundOnTerminal(refund: Refund): Promise<Refund | null> {
  const { sale } = refund;
  const { terminal_transaction_id: transaction, payment_terminal_id } = sale;
  if (!window.startTerminalRefund || !transaction || !payment_terminal_id) return refund;
  const terminal = window.getTerminals?.().find(({ id }) => id === payment_terminal_id);
  const amount = Math.round(refund.right);
  if (!terminal?.has_token || amount <= 0) return refund;

  const saleId = String(refund.id);
  const earlier = _terminalRefundedFor;
  const isDone = earlier?.saleId === saleId && earlier.amount === amount;
  if (isDone) console.log('[refund] the terminal has returned this already');
  const method = sale.terminal_payment_method || 'qr';
  const result = isDone
    ? earlier.result
    : await window.startTerminalRefund(terminal, amount, method, transaction, sale);
  if (result.cancelled) return null;
  if (!result.success) return result.skipTerminal ? refund : null;
  _terminalRefundedFor = { saleId, amount, result };
  return {
    ...refund,
    terminal: {
      terminal_transaction_id: result.transactionId,
      terminal_process_id: result.processId,
      terminal_cheque_data: JSON.stringify(result.chequeInfo ?? {}),
      payment_terminal_id,
    },
  };
}

export function forgetTerminalRefund(): void {
  _terminalRefundedFor = null;
}

export function warnOfTerminalRefund({ terminal }: Refund): void {
  if (!terminal || !_terminalRefundedFor) return;
  const returned = `Терминал уже вернул ${tenge(_terminalRefundedFor.amount)}, возврат не записан.`;
  showToast(`${returned} Исправьте и повторите — повторного возврата на терминале не будет`, 'warning', 8000);
}
