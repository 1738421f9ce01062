/** What was paid by card goes back before the refund is recorded: on its terminal, or by the cashier's own hand. */
import { type TerminalResult, terminalFieldsOf } from '../../../../records/terminal.ts';
import { tenge } from '../../lib/amounts.ts';
import { REFUNDED } from '../../lib/refunded.ts';
import { readTerminalNotes, terminalNotes } from '../../lib/terminal-notes.ts';
import { showToast } from '../pos-core/index.ts';
import type { HistorySale } from '../pos-history/records.ts';
import { accountHasTerminal, askByHand, isRefundedByHand, refundByHandText } from '../pos-payment/index.ts';
import { renewShift } from '../pos-shifts/index.ts';
import type { Attempt } from '../pos-terminal/operation.ts';
import { keyOf, sentRefundOf } from './attempts.ts';
import type { Refund } from './records.ts';
import { askAboutSale } from './send.ts';

/** A success, or the cashier's word that she has made it on the terminal. */
type Returned = {
  payment: string;
  amount: number;
  result: TerminalResult;
  /** What has gone back at the second bank, too. */
  left?: number;
};

/** A press sooner than this is the second half of a double tap. */
const READING_MS = 2000;
const WARNING_MS = 15_000;

/** Money that has gone back to a card and is on no record yet, by its payment: no press may send it again. */
const _terminalRefundedFor = new Map<string, Returned>();
const keepNotes = terminalNotes<Returned>('refunds', (noted) => {
  for (const returned of noted) _terminalRefundedFor.set(returned.payment, returned);
});
let warned: { about: string; at: number } | undefined;

/** The server names a sale's banks, this computer's copy numbers them. */
const accountNamed = (name?: string | null) => bankAccounts.find((account) => account.name === name)?.id;
const accountOf = (sale: HistorySale) => sale.bank_account_id ?? accountNamed(sale.bank_name);
const leftAccountOf = (sale: HistorySale) => sale.bank_account_id_left ?? accountNamed(sale.bank_name_left);

/** The same for the server's sale and for this computer's copy of it. Empty where no terminal took the money. */
function paymentOf(refund: Refund): string {
  const { terminal_transaction_id: transaction, payment_terminal_id: terminal } = refund.sale;
  if (transaction && terminal) return `${terminal}|${transaction}`;
  return accountHasTerminal(accountOf(refund.sale)) ? `by hand|${keyOf(refund)}` : '';
}

const cardPartOf = (refund: Refund) => Math.round(refund.right);

function remember(refund: Refund, returned: Returned | null): void {
  if (returned) _terminalRefundedFor.set(paymentOf(refund), returned);
  else if (!_terminalRefundedFor.delete(paymentOf(refund))) return;
  // The bank's cheque names the card.
  keepNotes(
    [..._terminalRefundedFor.values()].map((one) => ({
      ...one,
      result: { ...one.result, chequeInfo: undefined },
    })),
  );
}

/**
 * The refund with the terminal's fields, or as it was where no terminal takes part. Null: record nothing.
 * One that is only saved on this computer (`isLocal`) goes to no terminal, but takes what one has returned already.
 */
export async function refundOnTerminal(refund: Refund, isLocal = false): Promise<Refund | null> {
  const returned = await returnCardPart(refund, isLocal);
  // What has been sent once was returned to both banks before.
  if (!returned || sentRefundOf(refund)) return returned;
  const { left, sale, attempt } = refund;
  const noted = _terminalRefundedFor.get(paymentOf(refund));
  if (noted?.left === left) return returned;
  const accountId = leftAccountOf(sale);
  // For the first bank's part the shop was asked already, where that has a terminal.
  const isAlone = !noted && !isLocal && left > 0 && accountHasTerminal(accountId);
  if (isAlone && (await isRefused(refund))) return null;
  if (await askByHand('refund', left, accountId, attempt.operation_id)) {
    if (noted) remember(refund, { ...noted, left });
    return returned;
  }
  warnOfTerminalRefund(returned);
  return null;
}

async function returnCardPart(refund: Refund, isLocal: boolean): Promise<Refund | null> {
  const amount = cardPartOf(refund);
  if (!paymentOf(refund) || amount <= 0) return refund;
  const earlier = _terminalRefundedFor.get(paymentOf(refund));
  const isDone = earlier?.amount === amount;
  if (isDone) console.log('[refund] the terminal has returned this already');
  else if (stoppedByOtherSum(refund, earlier) || (!isLocal && (await isRefused(refund)))) return null;

  const result = isDone ? earlier.result : await askTerminal(refund, isLocal);
  if (!result.success && !result.skipTerminal) return null;
  remember(refund, { ...earlier, payment: paymentOf(refund), amount, result });
  const { terminal_payment_method, ...terminal } = terminalFieldsOf(
    result,
    refund.sale.payment_terminal_id ?? 0,
  );
  return { ...refund, terminal };
}

/** Money that the terminal has returned can't be taken back. */
const isRefused = async (refund: Refund) => !(await renewShift()) || isRefundedMeanwhile(refund);

/** By another register, since the window was opened. A shop that gives no answer keeps nobody from his money. */
async function isRefundedMeanwhile(refund: Refund): Promise<boolean> {
  const known = await askAboutSale(refund);
  if (!known || known === 'none') return false;
  showToast(REFUNDED, 'error');
  return true;
}

async function askTerminal(refund: Refund, isLocal: boolean): Promise<TerminalResult> {
  const { sale } = refund;
  const { payment_terminal_id: terminalId, terminal_transaction_id: transaction } = sale;
  const amount = cardPartOf(refund);
  if (transaction && terminalId) {
    const terminal = window.getTerminals?.().find(({ id }) => id === terminalId);
    const method = sale.terminal_payment_method || 'qr';
    if (!isLocal && terminal?.has_token)
      return window.startTerminalRefund!(terminal, amount, method, transaction, sale);
    const returned = window.claimTerminalRefund?.(terminalId, transaction, amount);
    if (returned) return returned;
  }
  return (await isRefundedByHand(await stillOwedText(refund))) ? { skipTerminal: true } : { cancelled: true };
}

/** Warns, and lets a later press pass. */
function stoppedByOtherSum(refund: Refund, earlier?: Returned): boolean {
  const { payment_terminal_id: terminalId, terminal_transaction_id: transaction } = refund.sale;
  const amount = cardPartOf(refund);
  const late = window.unclaimedRefundSums?.(terminalId!, transaction!) ?? [];
  const other = earlier?.amount ?? (late.includes(amount) ? undefined : late[0]);
  if (!other) return false;
  const about = `${paymentOf(refund)}|${other}|${amount}`;
  const isKnown = warned?.about === about;
  if (isKnown && performance.now() - warned!.at >= READING_MS) return false;
  warned = { about, at: performance.now() };
  if (isKnown) return true;
  const text =
    `Терминал уже вернул ${tenge(other)} по этому чеку — возврат тогда не записался. ` +
    `Чтобы вернуть ещё ${tenge(amount)}, нажмите «Оформить возврат» ещё раз.`;
  showToast(text, 'warning', WARNING_MS);
  return true;
}

/** Goes by the notes, for the offline page knows no terminals. */
async function stillOwedText(refund: Refund): Promise<string> {
  const notes = await Promise.all([
    readTerminalNotes<Attempt>('unclaimed'),
    readTerminalNotes<Attempt>('open'),
  ]);
  const earlier = notes.flat().find((one) => `${one.terminalId}|${one.refundRrn}` === paymentOf(refund));
  const amount = cardPartOf(refund);
  return earlier
    ? `Возврат на ${tenge(earlier.amount)} мог уже пройти — посмотрите на терминале. Только если его не было, верните ${tenge(amount)} на терминале.`
    : refundByHandText(amount, accountOf(refund.sale));
}

/** The refund is on record, with the server or on this computer. */
export function endTerminalRefund(refund: Refund): void {
  remember(refund, null);
}

export function warnOfTerminalRefund(refund: Refund): void {
  if (!refund.terminal) return;
  const returned = `Терминал уже вернул ${tenge(cardPartOf(refund))}, возврат не записан.`;
  showToast(`${returned} Исправьте и повторите — повторного возврата на терминале не будет`, 'warning', 8000);
}
