/** Asks the cashier about an earlier operation whose result is unknown, because it stops a new one. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { isRefund, mayBeSameCustomer, type Operation, type TerminalAttempt } from '../operation.ts';
import { shareManualRecord } from '../run-operation.ts';
import { type DecisionOptions, waitTerminalUserAction } from '../windows/decision.ts';
import { handleEarlierSuccess, unknownOutcomeText } from './late-success.ts';

export async function askAboutEarlierAttempt(
  op: Operation,
  earlier: TerminalAttempt,
  decision: Partial<DecisionOptions> = {},
): Promise<TerminalResult> {
  const error = unknownOutcomeText(earlier);
  if (!mayBeSameCustomer(earlier, op))
    return waitTerminalUserAction(op, { error, ...decision, ambiguous: false });
  const { amount } = earlier;
  const what = isRefund(op) ? 'возврат сейчас на' : 'к оплате сейчас';
  const hint = `Речь о ${formatTenge(amount)}, а ${what} ${formatTenge(op.amount)}.`;
  const choice = await waitTerminalUserAction(op, {
    error,
    amount,
    ...decision,
    ...(amount !== op.amount && { ambiguous: true, hint }),
  });
  return choice.skipTerminal ? acceptConfirmedAttempt(op, earlier) : choice;
}

/**
 * The cashier has said that the earlier operation has succeeded on the terminal. If the sums are equal, it
 * replaces the new operation. Otherwise its money is still unrecorded, and the new operation is cancelled.
 */
async function acceptConfirmedAttempt(op: Operation, earlier: TerminalAttempt): Promise<TerminalResult> {
  if (earlier.amount !== op.amount) {
    await handleEarlierSuccess(op, earlier, { result: { skipTerminal: true }, text: '' });
    return { cancelled: true };
  }
  shareManualRecord(op, earlier);
  return { skipTerminal: true };
}
