/** Returns card money before the refund is recorded: by the terminal, or by the cashier's own hand. */
import { saleTerminalFields, type TerminalResult } from '../../../../records/terminal.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { ALREADY_REFUNDED_TEXT } from '../../lib/local-refunds.ts';
import { openTerminalNotes, readTerminalNotes } from '../../lib/terminal-notes.ts';
import { showToast } from '../pos-core/index.ts';
import type { HistorySale } from '../pos-history/records.ts';
import {
  accountHasTerminal,
  confirmDoneByHand,
  confirmRefundByHand,
  refundByHandText,
} from '../pos-payment/index.ts';
import { replaceClosedShift } from '../pos-shifts/index.ts';
import type { TerminalAttempt } from '../pos-terminal/operation.ts';
import { refundKey, sentRefundOf } from './attempts.ts';
import type { Refund } from './records.ts';
import { findRefundOfSale } from './send.ts';

/** Money that went back to a card: the terminal has reported a success, or the cashier has confirmed it. */
type ReturnedMoney = {
  payment: string;
  amount: number;
  result: TerminalResult;
  /** The second bank's part of the refund. Missing until this part has gone back, too. */
  left?: number;
};

/**
 * A press on "Оформить возврат" so soon after the warning may be half of a double touch. So it does nothing.
 */
const READING_MS = 2000;
const WARNING_MS = 15_000;

/**
 * Money that went back to a card, but is not recorded yet. The key is the `cardPaymentKey` of its payment. No
 * press may return it again.
 */
const _terminalRefundedFor = new Map<string, ReturnedMoney>();
const saveNotes = openTerminalNotes<ReturnedMoney>('refunds', (noted) => {
  for (const returned of noted) _terminalRefundedFor.set(returned.payment, returned);
});
let latestWarning: { about: string; at: number } | undefined;

/** The server's sale contains the names of the banks, the till's copy of the sale contains their ids. */
const accountIdByName = (name?: string | null) => bankAccounts.find((account) => account.name === name)?.id;
const cardAccountId = (sale: HistorySale) => sale.bank_account_id ?? accountIdByName(sale.bank_name);
const leftAccountId = (sale: HistorySale) =>
  sale.bank_account_id_left ?? accountIdByName(sale.bank_name_left);

/**
 * Identifies the card payment of a sale, both for the server's sale and for the till's copy. Empty if no
 * terminal took the money.
 */
function cardPaymentKey(refund: Refund): string {
  const { terminal_transaction_id: transaction, payment_terminal_id: terminal } = refund.sale;
  if (transaction && terminal) return `${terminal}|${transaction}`;
  return accountHasTerminal(cardAccountId(refund.sale)) ? `by hand|${refundKey(refund)}` : '';
}

const cardPartAmount = (refund: Refund) => Math.round(refund.right);

function saveReturnedMoney(refund: Refund, returned: ReturnedMoney | null): void {
  if (returned) _terminalRefundedFor.set(cardPaymentKey(refund), returned);
  else if (!_terminalRefundedFor.delete(cardPaymentKey(refund))) return;
  // The bank's cheque contains card data, so it is not stored.
  saveNotes(
    [..._terminalRefundedFor.values()].map((one) => ({
      ...one,
      result: { ...one.result, chequeInfo: undefined },
    })),
  );
}

/**
 * Gives the card money back to the customer, through two banks if the sale was split between them. The result
 * is the refund with the terminal's fields, or the unchanged refund if no terminal takes part. It is null if
 * the refund must not be recorded now.
 * With `isLocal`, the refund will only be stored on the till, so the till starts no refund on a terminal.
 * Money that a terminal has already returned is not returned again.
 */
export async function returnCardMoney(refund: Refund, isLocal = false): Promise<Refund | null> {
  const returned = await returnCardPart(refund, isLocal);
  // If this refund was sent before, the money had already gone back through both banks.
  if (!returned || sentRefundOf(refund)) return returned;
  const { left, sale, attempt } = refund;
  const noted = _terminalRefundedFor.get(cardPaymentKey(refund));
  if (noted?.left === left) return returned;
  const accountId = leftAccountId(sale);
  const mustAskServer = !isLocal && left > 0 && accountHasTerminal(accountId);
  if (mustAskServer && (await refuseUnbookableRefund(refund))) return null;
  if (await confirmDoneByHand('refund', left, accountId, attempt.operation_id)) {
    if (noted) saveReturnedMoney(refund, { ...noted, left });
    return returned;
  }
  warnOfReturnedMoney(returned);
  return null;
}

async function returnCardPart(refund: Refund, isLocal: boolean): Promise<Refund | null> {
  const amount = cardPartAmount(refund);
  if (!cardPaymentKey(refund) || amount <= 0) return refund;
  const earlier = _terminalRefundedFor.get(cardPaymentKey(refund));
  const isDone = earlier?.amount === amount;
  if (isDone) console.log('[refund] the terminal has returned this already');
  else if (stopForOtherReturnedSum(refund, earlier) || (!isLocal && (await refuseUnbookableRefund(refund))))
    return null;

  const result = isDone ? earlier.result : await returnOnTerminalOrByHand(refund, isLocal);
  if (!result.success && !result.skipTerminal) return null;
  saveReturnedMoney(refund, { ...earlier, payment: cardPaymentKey(refund), amount, result });
  const { terminal_payment_method, ...terminal } = saleTerminalFields(
    result,
    refund.sale.payment_terminal_id ?? 0,
  );
  return { ...refund, terminal };
}

/**
 * True if the server would not book the refund. Check this before a terminal returns money, because the
 * terminal can't undo that.
 */
const refuseUnbookableRefund = async (refund: Refund) =>
  !(await replaceClosedShift()) || refuseRefundedSale(refund);

/**
 * Another register may have refunded the sale since the window was opened. If the server doesn't answer, the
 * customer gets the money nevertheless.
 */
async function refuseRefundedSale(refund: Refund): Promise<boolean> {
  const bookedRefund = await findRefundOfSale(refund);
  if (!bookedRefund || bookedRefund === 'none') return false;
  showToast(ALREADY_REFUNDED_TEXT, 'error');
  return true;
}

async function returnOnTerminalOrByHand(refund: Refund, isLocal: boolean): Promise<TerminalResult> {
  const { sale } = refund;
  const { payment_terminal_id: terminalId, terminal_transaction_id: transaction } = sale;
  const amount = cardPartAmount(refund);
  if (transaction && terminalId) {
    const terminal = window.getTerminals?.().find(({ id }) => id === terminalId);
    const method = sale.terminal_payment_method || 'qr';
    if (!isLocal && terminal?.has_token)
      return window.startTerminalRefund!(terminal, amount, method, transaction, sale);
    const returned = window.claimTerminalRefund?.(terminalId, transaction, amount);
    if (returned) return returned;
  }
  return (await confirmRefundByHand(await refundByHandQuestion(refund)))
    ? { skipTerminal: true }
    : { cancelled: true };
}

/**
 * If the terminal has already returned another sum for this sale, warns and returns true. After the cashier
 * has had time to read the warning, the next press continues the refund.
 */
function stopForOtherReturnedSum(refund: Refund, earlier?: ReturnedMoney): boolean {
  const { payment_terminal_id: terminalId, terminal_transaction_id: transaction } = refund.sale;
  const amount = cardPartAmount(refund);
  const late = window.unclaimedRefundSums?.(terminalId!, transaction!) ?? [];
  const other = earlier?.amount ?? (late.includes(amount) ? undefined : late[0]);
  if (!other) return false;
  const about = `${cardPaymentKey(refund)}|${other}|${amount}`;
  const isKnown = latestWarning?.about === about;
  if (isKnown && performance.now() - latestWarning!.at >= READING_MS) return false;
  latestWarning = { about, at: performance.now() };
  const text =
    `Терминал уже вернул ${formatTenge(other)} по этому чеку — возврат тогда не записался. ` +
    `Чтобы вернуть ещё ${formatTenge(amount)}, нажмите «Оформить возврат» ещё раз.`;
  showToast(text, 'warning', WARNING_MS, refundKey(refund));
  return true;
}

/**
 * Returns the question for the cashier who returns the money by hand. It warns if an earlier refund may
 * already have succeeded. The stored notes tell this, because the offline page doesn't know the terminals.
 */
async function refundByHandQuestion(refund: Refund): Promise<string> {
  const notes = await Promise.all([
    readTerminalNotes<TerminalAttempt>('unclaimed'),
    readTerminalNotes<TerminalAttempt>('open'),
  ]);
  const earlier = notes.flat().find((one) => `${one.terminalId}|${one.refundRrn}` === cardPaymentKey(refund));
  const amount = cardPartAmount(refund);
  return earlier
    ? `Возврат на ${formatTenge(earlier.amount)} мог уже пройти — посмотрите на терминале. Только если его не было, верните ${formatTenge(amount)} на терминале.`
    : refundByHandText(amount, cardAccountId(refund.sale));
}

/** Call this when the refund is recorded, on the server or on the till. */
export function forgetReturnedMoney(refund: Refund): void {
  saveReturnedMoney(refund, null);
}

export function warnOfReturnedMoney(refund: Refund): void {
  if (!refund.terminal) return;
  const returned = `Терминал уже вернул ${formatTenge(cardPartAmount(refund))}, возврат не записан.`;
  const advice = 'Исправьте и повторите — повторного возврата на терминале не будет';
  showToast(`${returned} ${advice}`, 'warning', 8000, refundKey(refund));
}
