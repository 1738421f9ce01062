/** Starts payments and refunds on a terminal. The promises never reject. The caller records the result. */
import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { _halykPayment, _halykRefund } from './halyk/flow.ts';
import { requestInFlight } from './halyk/long-request.ts';
import type { PaidSale } from './halyk/refund-plan.ts';
import { runKaspiOperation } from './kaspi/flow.ts';
import { openAttemptOfCustomer } from './memory/open-attempts.ts';
import { findUnclaimed } from './memory/unclaimed-operations.ts';
import { newOperation, type Operation, type OperationKind, terminalContext } from './operation.ts';
import { OPERATION_WINDOWS } from './windows/parts.ts';

/**
 * A start that is refused gives the same `cancelled` result as an operation that was called off,
 * so the caller needs no separate case for it.
 */
export async function startTerminalPayment(
  terminal: TerminalRecord,
  amount: number,
): Promise<TerminalResult> {
  const op = createOperationIfFree(terminal, 'payment', amount);
  if (!op) return { cancelled: true };
  return op.isHalyk ? _halykPayment(op) : runKaspiOperation(op);
}

/** Whether this terminal has, or may have, already taken the money for the open receipt. */
export function mayBePaidOnTerminal(terminal: TerminalRecord, amount: number): boolean {
  // This operation is not run: it only tells the two lookups which terminal and amount to search
  // for.
  const op = newOperation(terminal, 'payment', amount);
  return Boolean(openAttemptOfCustomer(op) ?? findUnclaimed(op));
}

/**
 * `saleData` is used only for Halyk. A Kaspi refund has just what is in `op`, so the fields below
 * must be filled before the flow starts.
 */
export async function startTerminalRefund(
  terminal: TerminalRecord,
  amount: number,
  method: string,
  transactionId: string,
  saleData?: PaidSale,
): Promise<TerminalResult> {
  const op = createOperationIfFree(terminal, 'refund', amount);
  if (!op) return { cancelled: true };
  op.fallbackMethod = method ?? '';
  // A number such as 12345 becomes "12345", and a missing id becomes an empty string instead of
  // the word "undefined".
  op.refundRrn = String(transactionId ?? '').trim();
  return op.isHalyk ? _halykRefund(op, saleData) : runKaspiOperation(op);
}

/**
 * Returns null if there is nothing to move or another operation is still running. Only the second
 * case shows a message; the first is just logged.
 */
function createOperationIfFree(
  terminal: TerminalRecord,
  kind: OperationKind,
  amount: number,
): Operation | null {
  // 1500.4 becomes 1500. 0.4 rounds to 0 and is refused, and so is text that is not a number,
  // because NaN turns into 0.
  const wholeAmount = Math.round(Number(amount)) || 0;
  if (wholeAmount <= 0) console.warn('[terminal] nothing to move:', amount);
  else if (!terminalContext.operation) return newOperation(terminal, kind, wholeAmount);
  else {
    console.warn('[terminal] REENTRY refused');
    showToast('Терминал ещё завершает прошлую операцию — дождитесь окна с результатом', 'warning');
  }
  return null;
}

/** While this is true, leaving the page would lose a terminal's answer or a message about it. */
export function terminalOperationAlive(): boolean {
  // An open operation window counts even when no request is running, because the cashier may not
  // have read its message yet.
  return (
    Boolean(terminalContext.operation || requestInFlight() || _posTerminalBusy) ||
    OPERATION_WINDOWS.some(isWindowOpen)
  );
}
