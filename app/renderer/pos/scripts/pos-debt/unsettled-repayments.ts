/** Repayments, and corrections of repayments, that the server's figures of the shift may lack. */
import { isStuck } from '../../../../records/sale.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { repeatCorrection, unansweredCorrections } from './fix/send-correction.ts';
import { repeatRepayment, unansweredRepayments } from './repay/repay-online.ts';

/** When a shift ends, this repeats the unanswered requests immediately instead of at their next turn. */
export async function repeatDebtRequests(): Promise<void> {
  for (const note of unansweredRepayments.listNotes())
    if (!unansweredRepayments.isRunning(note.id)) await repeatRepayment(note, true);
  for (const note of unansweredCorrections.listNotes())
    if (!unansweredCorrections.isRunning(note.id)) await repeatCorrection(note);
}

/**
 * `waiting` counts the repayments that the till will still send by itself. `stuck` names those that the
 * server may never book, for example "Айгуль — 500 ₸".
 */
export async function countUnsettledRepayments(): Promise<{ waiting: number; stuck: string[] }> {
  const host = window.DesktopBridge;
  const saved = (await host?.getUnsyncedDebtPayments?.().catch(() => undefined))?.payments ?? [];
  const stuckPayments = saved.filter((payment) => payment.rejected_for_good);
  const stuckTexts = stuckPayments.map(async ({ customer_id, amount }) => {
    const known = await host?.getCustomerByIdOffline?.(customer_id).catch(() => undefined);
    return debtText(known?.customer?.name, amount);
  });
  const notes = [
    ...unansweredRepayments.listNotes().map((note) => ({ ...note, text: debtText(note.name, note.amount) })),
    ...unansweredCorrections
      .listNotes()
      .map((note) => ({ ...note, text: debtText(note.payment.customer_name, note.payment.total_amount) })),
  ];
  const stuckNotes = notes.filter(isStuck);
  return {
    waiting: saved.length - stuckPayments.length + notes.length - stuckNotes.length,
    stuck: [...(await Promise.all(stuckTexts)), ...stuckNotes.map(({ text }) => text)],
  };
}

const debtText = (name: unknown, amount: unknown) => `${name || 'Клиент'} — ${formatTenge(amount)}`;
