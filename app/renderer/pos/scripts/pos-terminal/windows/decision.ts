/**
 * The window in which the cashier decides what to do when an operation has not clearly succeeded. A button
 * that could charge the customer twice is locked for some seconds, so that nobody presses it by habit.
 */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { byId, makeElement } from '../../../../lib/elements.ts';
import { tengeNodes } from '../../../lib/amounts.ts';
import { setShown, setText } from '../../../lib/dom.ts';
import { smallIcon } from '../../../lib/small-elements.ts';
import { answerButton } from '../../pos-core/index.ts';
import { confirmDoneByHand, confirmRefundByHand } from '../../pos-payment/index.ts';
import { isRefund, type Operation } from '../operation.ts';
import { trackOperation } from '../telemetry.ts';
import { setTerminalWindowOpen } from './parts.ts';
import { hideTerminalWaitModal } from './wait.ts';

export const REFUNDED_BY_HAND_LABEL = 'Возврат сделан на терминале';
const LOCK_SECONDS = 7;

/**
 * `recheck` means that the question is not settled: the till asks the terminal again, or the cashier still
 * has to read a message about the result. So this choice does not set the operation's `isTold`.
 */
export type CashierChoice = TerminalResult & { recheck?: true };

export interface DecisionOptions {
  error: string;
  status?: 'fail' | 'unknown';
  /** The money may have moved. */
  ambiguous?: boolean;
  /**
   * Set when the terminal shows an earlier operation: its sum, which the cashier can compare with the
   * terminal's screen.
   */
  amount?: number;
  /** More information, for example what the terminal says about its last operation. */
  hint?: string;
  /** Adds the button "Проверить статус". The result of the check closes the window. */
  checkStatus?(): Promise<TerminalResult>;
  /** Adds the button "Проверить на терминале". A late answer may then close the window, too. */
  mayRecheck?: boolean;
  /** For a refund: whether it has "Повторить" (normally not) and can be recorded by hand (normally yes). */
  mayRepeat?: boolean;
  mayRecordByHand?: boolean;
}

let _terminalActionClose: ((choice: CashierChoice) => void) | null = null;

/** Closes the open window with the terminal's late answer. Returns false if no window accepts one. */
export function closeDecisionWindow(result: TerminalResult): boolean {
  const close = _terminalActionClose;
  close?.(result);
  return close !== null;
}

export function waitTerminalUserAction(op: Operation, decision: DecisionOptions): Promise<CashierChoice> {
  const { ambiguous = false, hint } = decision;
  hideTerminalWaitModal();
  byId('terminalActionAmount').replaceChildren(...tengeNodes(decision.amount ?? op.amount));
  setText('terminalActionError', decision.error || 'Операция не завершена');
  byId('terminalActionModal').classList.toggle('unclear', ambiguous);
  setShown('terminalActionWarning', ambiguous);
  setShown('terminalPaymentWarning', !isRefund(op));
  setShown('terminalRefundWarning', isRefund(op));
  setText('terminalRepeatRisk', `и клиент может ${isRefund(op) ? 'получить деньги' : 'заплатить'} дважды.`);
  setShown('terminalActionHint', Boolean(hint));
  setText('terminalActionHintText', hint ?? '');

  return new Promise((resolve) => {
    const close = (choice: CashierChoice) => {
      _terminalActionClose = null;
      stopCountdown();
      setTerminalWindowOpen('terminalActionModal', false);
      // Before the request is sent, `unknownOutcome` is false and the question is about an earlier operation.
      // Then `isTold` must be false, too: the cashier was told nothing about the new operation.
      if (ambiguous && !choice.recheck) op.isTold = op.unknownOutcome;
      if (ambiguous)
        trackOperation(op, 'ambiguous_choice', { choice: choiceName(choice), status: decision.status ?? '' });
      resolve(choice);
    };
    const stopCountdown = drawLockedRepeatButton(op, decision, close);
    byId('terminalActionButtons').replaceChildren(...decisionButtons(op, decision, close));
    _terminalActionClose = decision.mayRecheck ? close : null;
    setTerminalWindowOpen('terminalActionModal');
  });
}

/** The window stays open until the payment is confirmed, because the terminal may decline the card again. */
const confirmPaidByHand = ({ amount, terminal }: Operation) =>
  confirmDoneByHand('payment', amount, terminal.account_id);

/** For a refund that the till can't send to the terminal. */
export async function askForRefundByHand(why: string): Promise<TerminalResult> {
  return (await confirmRefundByHand(why)) ? { skipTerminal: true } : { cancelled: true };
}

const mayRepeatOperation = (op: Operation, decision: DecisionOptions) => decision.mayRepeat ?? !isRefund(op);

/** The safest choice comes first. */
function decisionButtons(
  op: Operation,
  decision: DecisionOptions,
  close: (choice: CashierChoice) => void,
): HTMLElement[] {
  const { ambiguous, checkStatus, mayRecheck, mayRecordByHand = true } = decision;
  const choiceButton = (label: string, choice: CashierChoice, style = '') =>
    answerButton(label, style, () => close(choice));
  const byHand = { skipTerminal: true } as const;
  const buttons: HTMLElement[] = [];
  if (checkStatus)
    buttons.push(answerButton('Проверить статус', 'btn-main', () => runStatusCheck(checkStatus).then(close)));
  if (mayRecheck) buttons.push(choiceButton('Проверить на терминале', { recheck: true }, 'btn-main'));
  if (!ambiguous && mayRepeatOperation(op, decision))
    buttons.push(choiceButton('Повторить', { retry: true }, 'btn-main'));
  if (isRefund(op)) {
    if (mayRecordByHand) buttons.push(choiceButton(REFUNDED_BY_HAND_LABEL, byHand));
  } else if (ambiguous)
    buttons.push(choiceButton('Клиент оплатил на терминале', byHand, buttons.length ? '' : 'btn-main'));
  else
    buttons.push(
      answerButton('Без терминала', '', () => confirmPaidByHand(op).then((paid) => paid && close(byHand))),
    );
  return [...buttons, choiceButton('Отменить', { cancelled: true })];
}

/** Replaces the buttons, so that no other choice can be made during the check. */
function runStatusCheck(checkStatus: () => Promise<TerminalResult>): Promise<TerminalResult> {
  byId('terminalActionButtons').replaceChildren(makeElement('span', { className: 'spinner' }));
  byId('terminalActionRepeat').replaceChildren();
  return checkStatus().catch(() => ({ cancelled: true }));
}

/** Returns a function that stops the button's countdown. */
function drawLockedRepeatButton(
  op: Operation,
  decision: DecisionOptions,
  close: (choice: CashierChoice) => void,
): () => void {
  const isOffered = Boolean(decision.ambiguous) && mayRepeatOperation(op, decision);
  setShown('terminalRepeatRow', isOffered);
  byId('terminalActionRepeat').replaceChildren();
  if (!isOffered) return () => {};
  const repeat = answerButton('', '', () => close({ retry: true }));
  byId('terminalActionRepeat').append(repeat);
  let secondsLeft = LOCK_SECONDS;
  const drawCountdown = () => {
    repeat.disabled = secondsLeft > 0;
    repeat.title = secondsLeft > 0 ? 'Сначала посмотрите на экран терминала' : '';
    const lock = smallIcon('lock');
    repeat.replaceChildren(...(secondsLeft > 0 ? [lock, `Повторить (${secondsLeft})`] : ['Повторить']));
  };
  const countdown = setInterval(() => {
    if (--secondsLeft === 0) clearInterval(countdown);
    drawCountdown();
  }, 1000);
  drawCountdown();
  return () => clearInterval(countdown);
}

function choiceName({ success, cancelled, recheck, retry, skipTerminal }: CashierChoice): string {
  if (success) return 'actualized';
  if (skipTerminal) return 'paid_on_terminal';
  if (cancelled) return 'cancelled';
  return recheck ? 'recheck' : retry ? 'retry' : 'cancelled';
}
