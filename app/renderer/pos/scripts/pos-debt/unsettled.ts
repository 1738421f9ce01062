/** Money for debts that lies in the drawer while the server's sums of the shift may lack it. */
import { isStuck } from '../../../../records/sale.ts';
import { tenge } from '../../lib/amounts.ts';
import { corrections, repeatCorrection } from './fix/send.ts';
import { repayments, repeatRepayment } from './repay/online.ts';

/** For the end of a shift: asks now about what got no answer, instead of at its next turn. */
export async function repeatDebtRequests(): Promise<void> {
  for (const note of repayments.all()) if (!repayments.isRunning(note.id)) await repeatRepayment(note, true);
  for (const note of corrections.all()) if (!corrections.isRunning(note.id)) await repeatCorrection(note);
}

/** `waiting` will reach the server by themselves; `stuck` may never, and are named: "Айгуль — 500 ₸". */
export async function countUnsettledRepayments(): Promise<{ waiting: number; stuck: string[] }> {
  const host = window.DesktopBridge;
  const saved = (await host?.getUnsyncedDebtPayments?.().catch(() => undefined))?.payments ?? [];
  const stuck = saved.filter((payment) => payment.rejected_for_good);
  const named = stuck.map(async ({ customer_id, amount }) => {
    const known = await host?.getCustomerByIdOffline?.(customer_id).catch(() => undefined);
    return nameOf(known?.customer?.name, amount);
  });
  const notes = [
    ...repayments.all().map((note) => ({ ...note, text: nameOf(note.name, note.amount) })),
    ...corrections
      .all()
      .map((note) => ({ ...note, text: nameOf(note.payment.customer_name, note.payment.total_amount) })),
  ];
  const stuckNotes = notes.filter(isStuck);
  return {
    waiting: saved.length - stuck.length + notes.length - stuckNotes.length,
    stuck: [...(await Promise.all(named)), ...stuckNotes.map(({ text }) => text)],
  };
}

const nameOf = (name: unknown, amount: unknown) => `${name || 'Клиент'} — ${tenge(amount)}`;
