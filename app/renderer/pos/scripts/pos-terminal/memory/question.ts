/** An earlier operation of unknown end stands in the way of a new one, and the cashier is asked about it. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { tenge } from '../../../lib/amounts.ts';
import { type Attempt, isRefund, mayBeSameCustomer, type Operation } from '../operation.ts';
import { coverByHand } from '../run.ts';
import { type Decision, waitTerminalUserAction } from '../windows/decision.ts';
import { foundBefore, unknownEndText } from './found.ts';

export async function askAboutEarlier(
  op: Operation,
  earlier: Attempt,
  decision: Partial<Decision> = {},
): Promise<TerminalResult> {
  const error = unknownEndText(earlier);
  if (!mayBeSameCustomer(earlier, op))
    return waitTerminalUserAction(op, { error, ...decision, ambiguous: false });
  const { amount } = earlier;
  const what = isRefund(op) ? 'возврат сейчас на' : 'к оплате сейчас';
  const hint = `Речь о ${tenge(amount)}, а ${what} ${tenge(op.amount)}.`;
  const choice = await waitTerminalUserAction(op, {
    error,
    amount,
    ...decision,
    ...(amount !== op.amount && { ambiguous: true, hint }),
  });
  return choice.skipTerminal ? confirmedByHand(op, earlier) : choice;
}

/** She has seen the earlier one go through. That pays for its own sum, and for no other. */
async function confirmedByHand(op: Operation, earlier: Attempt): Promise<TerminalResult> {
  if (earlier.amount !== op.amount) {
    await foundBefore(op, earlier, { result: { skipTerminal: true }, text: '' });
    return { cancelled: true };
  }
  coverByHand(op, earlier);
  return { skipTerminal: true };
}
