/** Handles an attempt of either bank that has succeeded after the cashier had stopped waiting for it. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { _terminalAlert, _terminalDialog, endToasts, waitUntilMessagesRead } from '../../pos-core/index.ts';
import { quotedBankName } from '../../pos-payment/index.ts';
import { addOrphanCharge, dropOrphanCharge } from '../../pos-sale/index.ts';
import {
  isReceiptParked,
  isRefund,
  isSameSumAndGoods,
  mayBeSameCustomer,
  mayStillRun,
  type Operation,
  type TerminalAttempt,
  terminalContext,
} from '../operation.ts';
import { logOperation, trackOperation } from '../telemetry.ts';
import { _terminalById } from '../terminals.ts';
import { hideTerminalWaitModal, showTerminalWaitModal } from '../windows/wait.ts';
import { closeAttempt } from './open-attempts.ts';
import { addUnclaimed, findUnclaimed, removeUnclaimed, UNCLAIMED_TTL_MS } from './unclaimed-operations.ts';

export interface LateSuccess {
  result: TerminalResult;
  text: string;
}

const inBrackets = (text: string) => (text ? ` (${text})` : '');
const RECORD_REFUND_TEXT = 'ещё раз — касса спросит и запишет его без повторного возврата на терминале.';

const attemptAccountId = ({ terminalId }: TerminalAttempt) =>
  _terminalById(terminalId)?.account_id ?? undefined;
const attemptBankName = (attempt: TerminalAttempt) => quotedBankName(attemptAccountId(attempt));

/** The terminal still shows the sum if nobody has cancelled there. So the next customer may have paid it. */
const mayBePaidByNextCustomer = (attempt: TerminalAttempt) =>
  !isRefund(attempt) &&
  attempt.receiptSeq !== terminalContext.receiptSeq &&
  cart.length > 0 &&
  mayStillRun(attempt);
const nextCustomerText = (attempt: TerminalAttempt) =>
  mayBePaidByNextCustomer(attempt)
    ? `Если эту сумму заплатил нынешний покупатель, верните ему ${formatTenge(attempt.amount)} на терминале${attemptBankName(attempt)}: его чек ещё не оплачен. `
    : '';

/**
 * Names every step, because the payment window opens with cash, and the cashier may have chosen another way
 * of paying since.
 */
const howToPayText = (attempt: TerminalAttempt) => {
  const bank = attemptBankName(attempt);
  return `выберите «${attempt.isPart ? 'Смешанная' : 'Безналичная'}»${bank && `,${bank}`} и нажмите «Оплата»`;
};

const recordPaymentText = (attempt: TerminalAttempt, how: string) =>
  (isReceiptParked(attempt)
    ? `ПРОШЛА, а чек по ней отложен. ${nextCustomerText(attempt)}Когда тот покупатель вернётся, восстановите чек, ${howToPayText(attempt)}: `
    : `ПРОШЛА, а чек по ней не записан. Если покупатель ещё здесь — не меняя корзину, ${howToPayText(attempt)} ${how}: `) +
  'касса спросит и запишет чек по этой оплате, повторно не списывая. ' +
  'Если покупатель ушёл без товара — верните ему деньги на терминале.';

/** A customer from before a reload may have gone, or may still be here. So the text covers both cases. */
function earlierCustomerText(attempt: TerminalAttempt, text: string): string {
  const sum = formatTenge(attempt.amount);
  const nextCustomerAdvice =
    nextCustomerText(attempt) || 'К чеку, который вы пробиваете сейчас, она не относится. ';
  const [whose, who] =
    attempt.receiptSeq === undefined
      ? [
          `на ${sum}${inBrackets(text)} по прошлой попытке, до перезагрузки кассы,`,
          'Если тот покупатель ещё здесь,',
        ]
      : [`ПРОШЛОГО покупателя на ${sum}${inBrackets(text)}`, `${nextCustomerAdvice}Если тот покупатель`];
  return (
    `Терминал сообщил: оплата ${whose} ПРОШЛА, а чек по ней не записан. ` +
    `${who} заплатил по-другому или ушёл без товара — верните ему деньги на терминале${attemptBankName(attempt)}. ` +
    'Если ушёл с товаром — пробейте его товар картой без терминала: в окне «Терминал» нажмите «Отключить», ' +
    'после чека включите обратно.'
  );
}

/** For a payment that can't be used for the open receipt, although it may be from the same customer. */
function unusablePaymentText(attempt: TerminalAttempt, text: string): string {
  const sum = formatTenge(attempt.amount);
  if (attempt.receiptSeq !== terminalContext.receiptSeq) return earlierCustomerText(attempt, text);
  return (
    `Оплата на ${sum}${inBrackets(text)} по прошлой попытке ПРОШЛА, а чек по ней не записан, и к нынешнему чеку она ` +
    `не подходит. Верните покупателю ${sum} на терминале и нажмите «Оплата» ещё раз.`
  );
}

export function unknownOutcomeText(earlier: TerminalAttempt): string {
  const what = `${isRefund(earlier) ? 'возврат' : 'оплата'} на ${formatTenge(earlier.amount)}`;
  return `Терминал не сообщил, чем закончилась прошлая операция (${what}). Посмотрите на терминале, прошла ли она, и повторите.`;
}

export const isOldPayment = (attempt: TerminalAttempt) =>
  !isRefund(attempt) && Date.now() - attempt.startedAt > UNCLAIMED_TTL_MS;

/** Whether the customer will not come back for the receipt: the payment is old, and no parked receipt waits. */
export const isExpiredPayment = (attempt: TerminalAttempt) =>
  isOldPayment(attempt) && !isReceiptParked(attempt);

/** Whether the paid goods are on the open receipt or on a parked one. Refunds can always be recorded. */
const mayStillBeRecorded = (attempt: TerminalAttempt) =>
  isRefund(attempt) || isReceiptParked(attempt) || attempt.cartSeq === terminalContext.cartSeq;

/**
 * Several functions may learn of the same success. Returns true only for the first one, and false for all of
 * them if a record by hand covers the success.
 */
function closeSucceededAttempt(attempt: TerminalAttempt): boolean {
  closeAttempt(attempt);
  // Remove the notice that asks to cancel on the terminal: nothing is left to cancel there.
  endToasts(`terminal-${attempt.terminalId}`);
  if (attempt.isAccounted) return false;
  attempt.isAccounted = true;
  if (!attempt.manualRecord || attempt.manualRecord.isUsed) return true;
  attempt.manualRecord.isUsed = true;
  trackOperation(attempt, 'late_success', { amount: attempt.amount, choice: 'recorded_manually' });
  return false;
}

function rememberLateSuccess(attempt: TerminalAttempt, found: LateSuccess): void {
  const { terminalId, operation, amount, refundRrn, receiptSeq } = attempt;
  addUnclaimed({ terminalId, operation, amount, refundRrn, receiptSeq, ...found, at: Date.now() });
}

/**
 * The customer has gone, and the till has no other note of this money. If the page dies before the cashier
 * has read the message, the next page tells about it.
 */
async function keepChargeUntilRead(attempt: TerminalAttempt, message: Promise<unknown>): Promise<void> {
  const operationId = `unread ${attempt.startedAt}`;
  addOrphanCharge({ amount: attempt.amount, accountId: attemptAccountId(attempt), operationId });
  await message;
  dropOrphanCharge({ operationId });
}

/** Whether the till will next offer this earlier payment for the sale. Then no other message is needed. */
const isOfferedNext = (earlier: TerminalAttempt, op: Operation) =>
  isSameSumAndGoods(earlier, op) && !isExpiredPayment(earlier) && !op.declinedUnclaimed;

/**
 * Stops the new operation if the earlier success may be money of the same customer. The cashier must know
 * about it before starting again.
 */
function cancelIfSameCustomer(op: Operation, earlier: TerminalAttempt): void {
  if (mayBeSameCustomer(earlier, op) || (!isRefund(op) && mayBePaidByNextCustomer(earlier)))
    op.cancelRequested = true;
}

/** Called when the till finds out in the background that an earlier terminal operation has succeeded. */
export function handleLateSuccess(
  attempt: TerminalAttempt & Pick<Operation, 'finished'>,
  found: LateSuccess,
): void {
  if (!closeSucceededAttempt(attempt)) return;
  const { amount } = attempt;
  const sum = formatTenge(amount);
  const op = terminalContext.operation;
  if (op?.stage === 'echo' && !isOfferedNext(attempt, op)) cancelIfSameCustomer(op, attempt);
  if (!mayStillBeRecorded(attempt)) {
    // Don't remember it as unclaimed, because this money must never pay for another customer's receipt.
    trackOperation(attempt, 'late_success', { amount, choice: 'other_cart' });
    const isFromBefore = attempt.receiptSeq === undefined && mayStillRun(attempt);
    const message = _terminalAlert(unusablePaymentText(attempt, found.text));
    if (
      isFromBefore ||
      attempt.receiptSeq === terminalContext.receiptSeq ||
      globalThis._restoredPendingNumber
    )
      addOrphanCharge({ amount, accountId: attemptAccountId(attempt) });
    else keepChargeUntilRead(attempt, message);
    return;
  }
  rememberLateSuccess(attempt, found);
  trackOperation(attempt, 'late_success', {
    amount,
    choice: attempt.finished?.retry ? 'retry' : 'cancelled',
  });
  _terminalAlert(
    isRefund(attempt)
      ? `Терминал сообщил: возврат на ${sum} ПРОШЁЛ, а в кассе он не записан. Оформите возврат по этому чеку ${RECORD_REFUND_TEXT}`
      : `Терминал сообщил: оплата на ${sum} ${recordPaymentText(attempt, 'ещё раз')}`,
  );
}

/** Called during a new operation when the terminal or the cashier says that an earlier one has succeeded. */
export async function handleEarlierSuccess(
  op: Operation,
  earlier: TerminalAttempt,
  found: LateSuccess,
): Promise<void> {
  if (!closeSucceededAttempt(earlier)) return;
  logOperation(earlier, 'UNRESOLVED_FOUND', earlier.amount);
  trackOperation(earlier, 'late_success', { amount: earlier.amount, choice: 'found_on_next' });
  const isClaimable = mayStillBeRecorded(earlier) && !isExpiredPayment(earlier);
  if (isClaimable) rememberLateSuccess(earlier, found);
  // After a reload, or when a receipt was parked, the earlier customer may be the one who is here now. So the
  // next payment is stopped with a warning.
  else if (mayBeSameCustomer(earlier, op))
    addOrphanCharge({ amount: earlier.amount, accountId: attemptAccountId(earlier) });
  if (isOfferedNext(earlier, op)) return;
  cancelIfSameCustomer(op, earlier);
  const what = `${formatTenge(earlier.amount)}${inBrackets(found.text)}`;
  let message = unusablePaymentText(earlier, found.text);
  if (isRefund(earlier)) {
    message = `Терминал сообщает: прошлый возврат на ${what} ПРОШЁЛ, а в кассе он не записан. Оформите возврат по тому чеку ${RECORD_REFUND_TEXT}`;
  } else if (isClaimable)
    message = `Терминал сообщает: прошлая оплата на ${what} ${recordPaymentText(earlier, 'на эту же сумму')}`;
  const told = showOperationMessage(op, message);
  const isOthers = !isClaimable && !mayBeSameCustomer(earlier, op);
  await (isOthers ? keepChargeUntilRead(earlier, told) : told);
}

/** Shows a message during an operation, instead of the wait window. */
export async function showOperationMessage(op: Operation, message: string): Promise<void> {
  hideTerminalWaitModal();
  await _terminalAlert(message);
  showTerminalWaitModal(op);
}

/**
 * Offers an earlier unrecorded success to the cashier. Returns its result if the cashier accepts it for this
 * operation, and null if the operation goes on.
 */
export async function offerUnclaimedOperation(op: Operation): Promise<TerminalResult | null> {
  // Send nothing to the terminal while a message is unread.
  await waitUntilMessagesRead();
  if (op.cancelRequested) return { cancelled: true };
  const earlier = op.declinedUnclaimed ? undefined : findUnclaimed(op);
  if (!earlier) return null;
  hideTerminalWaitModal();
  const what = `: ${earlier.text || formatTenge(earlier.amount)}, а в кассе`;
  const isTaken = await (isRefund(op)
    ? _terminalDialog(
        `Терминал уже провёл возврат${what} он не записан. Записать этот возврат? Повторно на терминал он не уйдёт.`,
        {
          okText: 'Да, записать возврат',
          cancelText: 'Нет, новый возврат',
          stacked: true,
        },
      )
    : _terminalDialog(
        `Терминал уже провёл оплату${what} чек по ней не записан. Записать чек по этой оплате? Повторно с карты ничего не спишется. Если деньги вы уже вернули, нужна новая.`,
        { okText: 'Да, записать чек', cancelText: 'Нет, новая оплата', stacked: true },
      ));
  if (!isTaken) {
    op.declinedUnclaimed = earlier;
    showTerminalWaitModal(op);
    return null;
  }
  removeUnclaimed(earlier);
  trackOperation(op, 'recovered', { via: 'late_claimed' });
  return earlier.result;
}
