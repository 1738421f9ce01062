/** The two ways in. Neither rejects, and nothing is recorded here: that is the caller's matter. */
import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import { isOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { _halykPayment, _halykRefund } from './halyk/flow.ts';
import { requestInFlight } from './halyk/long-request.ts';
import type { PaidSale } from './halyk/refund-plan.ts';
import { kaspiOperation } from './kaspi/flow.ts';
import { openOfCustomer } from './memory/open.ts';
import { recall } from './memory/unclaimed.ts';
import { type Kind, newOperation, now, type Operation } from './operation.ts';
import { OPERATION_WINDOWS } from './windows/parts.ts';

export async function startTerminalPayment(
  terminal: TerminalRecord,
  amount: number,
): Promise<TerminalResult> {
  const op = begin(terminal, 'payment', amount);
  if (!op) return { cancelled: true };
  return op.isHalyk ? _halykPayment(op) : kaspiOperation(op);
}

/** The open receipt has been to this terminal, which has taken the money or may have. */
export function mayBePaidOnTerminal(terminal: TerminalRecord, amount: number): boolean {
  const op = newOperation(terminal, 'payment', amount);
  return Boolean(openOfCustomer(op) ?? recall(op));
}

export async function startTerminalRefund(
  terminal: TerminalRecord,
  amount: number,
  method: string,
  transactionId: string,
  saleData?: PaidSale,
): Promise<TerminalResult> {
  const op = begin(terminal, 'refund', amount);
  if (!op) return { cancelled: true };
  op.fallbackMethod = method ?? '';
  op.refundRrn = String(transactionId ?? '').trim();
  return op.isHalyk ? _halykRefund(op, saleData) : kaspiOperation(op);
}

function begin(terminal: TerminalRecord, kind: Kind, amount: number): Operation | null {
  const whole = Math.round(Number(amount)) || 0;
  if (whole <= 0) console.warn('[terminal] nothing to move:', amount);
  else if (!now.operation) return newOperation(terminal, kind, whole);
  else {
    console.warn('[terminal] REENTRY refused');
    showToast('Терминал ещё завершает прошлую операцию — дождитесь окна с результатом', 'warning');
  }
  return null;
}

/** While it is true, leaving the page would lose a terminal's answer or a message about one. */
export function terminalOperationAlive(): boolean {
  return Boolean(now.operation || requestInFlight() || _posTerminalBusy) || OPERATION_WINDOWS.some(isOpen);
}
