/** An attempt that the cashier had left turns out to have gone through. The same for both banks. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { tenge } from '../../../lib/amounts.ts';
import { _terminalAlert, _terminalDialog, endToasts, messagesRead } from '../../pos-core/index.ts';
import { bankOf } from '../../pos-payment/index.ts';
import { addOrphanCharge, dropOrphanOf } from '../../pos-sale/index.ts';
import { _terminalById } from '../list.ts';
import {
  type Attempt,
  isParked,
  isRefund,
  isSameDeal,
  isYoung,
  mayBeSameCustomer,
  now,
  type Operation,
} from '../operation.ts';
import { log, track } from '../telemetry.ts';
import { hideTerminalWaitModal, showTerminalWaitModal } from '../windows/wait.ts';
import { closeAttempt } from './open.ts';
import { forget, recall, remember, UNCLAIMED_TTL_MS } from './unclaimed.ts';

export interface Found {
  result: TerminalResult;
  text: string;
}

const details = (text: string) => (text ? ` (${text})` : '');
const RECORD_REFUND = 'ещё раз — касса спросит и запишет его без повторного возврата на терминале.';

const accountOf = ({ terminalId }: Attempt) => _terminalById(terminalId)?.account_id ?? undefined;
const bankNamed = (attempt: Attempt) => bankOf(accountOf(attempt));

/** On a terminal that nobody has told of the cancel the sum still stands, and whoever is served next may pay it. */
const mayBeNextOnes = (attempt: Attempt) =>
  !isRefund(attempt) && attempt.receiptSeq !== now.receiptSeq && cart.length > 0 && isYoung(attempt);
const nextOnesText = (attempt: Attempt) =>
  mayBeNextOnes(attempt)
    ? `Если эту сумму заплатил нынешний покупатель, верните ему ${tenge(attempt.amount)} на терминале${bankNamed(attempt)}: его чек ещё не оплачен. `
    : '';

/** The payment window opens with cash, and she may have gone on to another way of paying. */
const wayOf = (attempt: Attempt) => {
  const bank = bankNamed(attempt);
  return `выберите «${attempt.isPart ? 'Смешанная' : 'Безналичная'}»${bank && `,${bank}`} и нажмите «Оплата»`;
};

const recordPayment = (attempt: Attempt, how: string) =>
  (isParked(attempt)
    ? `ПРОШЛА, а чек по ней отложен. ${nextOnesText(attempt)}Когда тот покупатель вернётся, восстановите чек, ${wayOf(attempt)}: `
    : `ПРОШЛА, а чек по ней не записан. Если покупатель ещё здесь — не меняя корзину, ${wayOf(attempt)} ${how}: `) +
  'касса спросит и запишет чек по этой оплате, повторно не списывая. ' +
  'Если покупатель ушёл без товара — верните ему деньги на терминале.';

/** Whoever began to pay before a reload may have gone, or stand here again. */
function otherCartText(attempt: Attempt, text: string): string {
  const sum = tenge(attempt.amount);
  const whoElse = nextOnesText(attempt) || 'К чеку, который вы пробиваете сейчас, она не относится. ';
  const [whose, who] =
    attempt.receiptSeq === undefined
      ? [
          `на ${sum}${details(text)} по прошлой попытке, до перезагрузки кассы,`,
          'Если тот покупатель ещё здесь,',
        ]
      : [`ПРОШЛОГО покупателя на ${sum}${details(text)}`, `${whoElse}Если тот покупатель`];
  return (
    `Терминал сообщил: оплата ${whose} ПРОШЛА, а чек по ней не записан. ` +
    `${who} заплатил по-другому или ушёл без товара — верните ему деньги на терминале${bankNamed(attempt)}. ` +
    'Если ушёл с товаром — пробейте его товар картой без терминала: в окне «Терминал» нажмите «Отключить», ' +
    'после чека включите обратно.'
  );
}

/** For a payment that the receipt on the screen can't be recorded by, though it may be of the same customer. */
function goneText(attempt: Attempt, text: string): string {
  const sum = tenge(attempt.amount);
  if (attempt.receiptSeq !== now.receiptSeq) return otherCartText(attempt, text);
  return (
    `Оплата на ${sum}${details(text)} по прошлой попытке ПРОШЛА, а чек по ней не записан, и к нынешнему чеку она ` +
    `не подходит. Верните покупателю ${sum} на терминале и нажмите «Оплата» ещё раз.`
  );
}

export function unknownEndText(earlier: Attempt): string {
  const what = `${isRefund(earlier) ? 'возврат' : 'оплата'} на ${tenge(earlier.amount)}`;
  return `Терминал не сообщил, чем закончилась прошлая операция (${what}). Посмотрите на терминале, прошла ли она, и повторите.`;
}

export const isOld = (attempt: Attempt) =>
  !isRefund(attempt) && Date.now() - attempt.startedAt > UNCLAIMED_TTL_MS;

/** Its customer no longer comes back for it. */
export const isExpired = (attempt: Attempt) => isOld(attempt) && !isParked(attempt);

/** What it has paid for is in the cart, or will be there again. */
const isAwaited = (attempt: Attempt) =>
  isRefund(attempt) || isParked(attempt) || attempt.cartSeq === now.cartSeq;

/** Several askers may learn the same: only the first goes on, and none when a record by hand stands for it. */
function isNews(attempt: Attempt): boolean {
  closeAttempt(attempt);
  // Nothing is left there that could be cancelled.
  endToasts(`terminal-${attempt.terminalId}`);
  if (attempt.isAccounted) return false;
  attempt.isAccounted = true;
  if (!attempt.cover || attempt.cover.isUsed) return true;
  attempt.cover.isUsed = true;
  track(attempt, 'late_success', { amount: attempt.amount, choice: 'recorded_manually' });
  return false;
}

function rememberFound(attempt: Attempt, found: Found): void {
  const { terminalId, operation, amount, refundRrn, receiptSeq } = attempt;
  remember({ terminalId, operation, amount, refundRrn, receiptSeq, ...found, at: Date.now() });
}

/** The customer has gone, and nothing else is kept of his money: should the page die, the next one tells of it. */
async function keepUntilRead(attempt: Attempt, message: Promise<unknown>): Promise<void> {
  const operationId = `unread ${attempt.startedAt}`;
  addOrphanCharge({ amount: attempt.amount, accountId: accountOf(attempt), operationId });
  await message;
  dropOrphanOf({ operationId });
}

/** Whether the offer that follows says it all. */
const isOffered = (earlier: Attempt, op: Operation) =>
  isSameDeal(earlier, op) && !isExpired(earlier) && !op.declinedUnclaimed;

/** Nothing is sent for the same customer any more: the next press is made by one who knows of it. */
function stop(op: Operation, earlier: Attempt): void {
  if (mayBeSameCustomer(earlier, op) || (!isRefund(op) && mayBeNextOnes(earlier))) op.cancelRequested = true;
}

/** Learnt by itself, at any moment of the cashier's work. */
export function foundLate(attempt: Attempt & Pick<Operation, 'finished'>, found: Found): void {
  if (!isNews(attempt)) return;
  const { amount } = attempt;
  const sum = tenge(amount);
  const op = now.operation;
  if (op?.stage === 'echo' && !isOffered(attempt, op)) stop(op, attempt);
  if (!isAwaited(attempt)) {
    // Not remembered: this money must never close another customer's receipt.
    track(attempt, 'late_success', { amount, choice: 'other_cart' });
    const isFromBefore = attempt.receiptSeq === undefined && isYoung(attempt);
    const message = _terminalAlert(goneText(attempt, found.text));
    if (isFromBefore || attempt.receiptSeq === now.receiptSeq || globalThis._restoredPendingNumber)
      addOrphanCharge({ amount, accountId: accountOf(attempt) });
    else keepUntilRead(attempt, message);
    return;
  }
  rememberFound(attempt, found);
  track(attempt, 'late_success', { amount, choice: attempt.finished?.retry ? 'retry' : 'cancelled' });
  _terminalAlert(
    isRefund(attempt)
      ? `Терминал сообщил: возврат на ${sum} ПРОШЁЛ, а в кассе он не записан. Оформите возврат по этому чеку ${RECORD_REFUND}`
      : `Терминал сообщил: оплата на ${sum} ${recordPayment(attempt, 'ещё раз')}`,
  );
}

/** Learnt by the next operation on that terminal, before it sends anything. */
export async function foundBefore(op: Operation, earlier: Attempt, found: Found): Promise<void> {
  if (!isNews(earlier)) return;
  log(earlier, 'UNRESOLVED_FOUND', earlier.amount);
  track(earlier, 'late_success', { amount: earlier.amount, choice: 'found_on_next' });
  const isClaimable = isAwaited(earlier) && !isExpired(earlier);
  if (isClaimable) rememberFound(earlier, found);
  // After a reload or a hold "the customer before" may well be the one who stands here.
  else if (mayBeSameCustomer(earlier, op))
    addOrphanCharge({ amount: earlier.amount, accountId: accountOf(earlier) });
  if (isOffered(earlier, op)) return;
  stop(op, earlier);
  const what = `${tenge(earlier.amount)}${details(found.text)}`;
  let message = goneText(earlier, found.text);
  if (isRefund(earlier)) {
    message = `Терминал сообщает: прошлый возврат на ${what} ПРОШЁЛ, а в кассе он не записан. Оформите возврат по тому чеку ${RECORD_REFUND}`;
  } else if (isClaimable)
    message = `Терминал сообщает: прошлая оплата на ${what} ${recordPayment(earlier, 'на эту же сумму')}`;
  const told = tell(op, message);
  const isOthers = !isClaimable && !mayBeSameCustomer(earlier, op);
  await (isOthers ? keepUntilRead(earlier, told) : told);
}

/** A message in the midst of an operation. */
export async function tell(op: Operation, message: string): Promise<void> {
  hideTerminalWaitModal();
  await _terminalAlert(message);
  showTerminalWaitModal(op);
}

/** The earlier success, when the cashier takes it for this operation. Null: the operation goes on. */
export async function offerUnclaimed(op: Operation): Promise<TerminalResult | null> {
  // Nothing is sent from behind a message that has not been read.
  await messagesRead();
  if (op.cancelRequested) return { cancelled: true };
  const earlier = op.declinedUnclaimed ? undefined : recall(op);
  if (!earlier) return null;
  hideTerminalWaitModal();
  const what = `: ${earlier.text || tenge(earlier.amount)}, а в кассе`;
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
  forget(earlier);
  track(op, 'recovered', { via: 'late_claimed' });
  return earlier.result;
}
