/** Money for debts that lies in the drawer while the server's sums of the shift may lack it. */
import { corrections, sendCorrection } from './fix/send.ts';
import { repayments, sendRepayment } from './repay/online.ts';

/** Asks now about what got no answer, instead of at its next turn. */
export async function repeatDebtRequests(): Promise<void> {
  for (const note of repayments.all()) if (!repayments.isRunning(note.id)) await sendRepayment(note, false);
  for (const note of corrections.all()) if (!corrections.isRunning(note.id)) await sendCorrection(note);
}

/** `waiting` will reach the server by themselves; `refused` may never. */
export async function countUnsettledRepayments(): Promise<{ waiting: number; refused: number }> {
  const saved = await window.DesktopBridge?.getUnsyncedDebtPayments?.().catch(() => undefined);
  const payments = saved?.payments ?? [];
  const refused = payments.filter((payment) => payment.refused).length;
  return { waiting: payments.length - refused + repayments.all().length + corrections.all().length, refused };
}
