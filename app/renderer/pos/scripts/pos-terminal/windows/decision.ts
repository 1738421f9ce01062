/** Asks the cashier what to do after anything but a clear success. What may charge twice is never done by reflex. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { byId, make } from '../../../../lib/elements.ts';
import { tengeNodes } from '../../../lib/amounts.ts';
import { setShown, setText } from '../../../lib/dom.ts';
import { smallIcon } from '../../../lib/parts.ts';
import { answerButton } from '../../pos-core/index.ts';
import { askByHand, isRefundedByHand } from '../../pos-payment/index.ts';
import { isRefund, type Operation } from '../operation.ts';
import { track } from '../telemetry.ts';
import { show } from './parts.ts';
import { hideTerminalWaitModal } from './wait.ts';

export const REFUNDED_BY_HAND = 'Возврат сделан на терминале';
const LOCK_SECONDS = 7;

/** After a `recheck` she has not heard yet how it may have ended. */
export type Choice = TerminalResult & { recheck?: true };

export interface Decision {
  error: string;
  status?: 'fail' | 'unknown';
  /** The money may have moved. */
  ambiguous?: boolean;
  /** The sum to compare with the terminal's screen, where that is an earlier operation's. */
  amount?: number;
  /** What the terminal has said about itself. */
  hint?: string;
  /** Offers "Проверить статус", which ends the window with what this answers. */
  checkStatus?(): Promise<TerminalResult>;
  /** Offers to ask the terminal again; while it does, a late answer may end the window. */
  mayRecheck?: boolean;
  /** Of a refund: it has no "Повторить" unless said, and can be recorded by hand unless denied. */
  mayRepeat?: boolean;
  mayRecordByHand?: boolean;
}

let _terminalActionClose: ((choice: Choice) => void) | null = null;

/** Ends a window that waits for just such an answer; false when there is none. */
export function decideForCashier(result: TerminalResult): boolean {
  const close = _terminalActionClose;
  close?.(result);
  return close !== null;
}

export function waitTerminalUserAction(op: Operation, decision: Decision): Promise<Choice> {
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
    const close = (choice: Choice) => {
      _terminalActionClose = null;
      stopCountdown();
      show('terminalActionModal', false);
      // What is asked before it is sent is about an earlier one.
      if (ambiguous && !choice.recheck) op.isTold = op.unknownOutcome;
      if (ambiguous) track(op, 'ambiguous_choice', { choice: nameOf(choice), status: decision.status ?? '' });
      resolve(choice);
    };
    const stopCountdown = drawLockedRepeat(op, decision, close);
    byId('terminalActionButtons').replaceChildren(...buttonsOf(op, decision, close));
    _terminalActionClose = decision.mayRecheck ? close : null;
    show('terminalActionModal');
  });
}

/** The window stays until she has taken the money: the card may be declined there, too. */
const paidByHand = ({ amount, terminal }: Operation) => askByHand('payment', amount, terminal.account_id);

/** For a refund that the till can't make itself. */
export async function askForRefundByHand(why: string): Promise<TerminalResult> {
  return (await isRefundedByHand(why)) ? { skipTerminal: true } : { cancelled: true };
}

const mayRepeat = (op: Operation, decision: Decision) => decision.mayRepeat ?? !isRefund(op);

/** The safest first. */
function buttonsOf(op: Operation, decision: Decision, close: (choice: Choice) => void): HTMLElement[] {
  const { ambiguous, checkStatus, mayRecheck, mayRecordByHand = true } = decision;
  const offer = (label: string, choice: Choice, style = '') =>
    answerButton(label, style, () => close(choice));
  const byHand = { skipTerminal: true } as const;
  const buttons: HTMLElement[] = [];
  if (checkStatus)
    buttons.push(answerButton('Проверить статус', 'btn-main', () => check(checkStatus).then(close)));
  if (mayRecheck) buttons.push(offer('Проверить на терминале', { recheck: true }, 'btn-main'));
  if (!ambiguous && mayRepeat(op, decision)) buttons.push(offer('Повторить', { retry: true }, 'btn-main'));
  if (isRefund(op)) {
    if (mayRecordByHand) buttons.push(offer(REFUNDED_BY_HAND, byHand));
  } else if (ambiguous)
    buttons.push(offer('Клиент оплатил на терминале', byHand, buttons.length ? '' : 'btn-main'));
  else
    buttons.push(
      answerButton('Без терминала', '', () => paidByHand(op).then((paid) => paid && close(byHand))),
    );
  return [...buttons, offer('Отменить', { cancelled: true })];
}

/** No other choice can be made meanwhile. */
function check(checkStatus: () => Promise<TerminalResult>): Promise<TerminalResult> {
  byId('terminalActionButtons').replaceChildren(make('span', { className: 'spinner' }));
  byId('terminalActionRepeat').replaceChildren();
  return checkStatus().catch(() => ({ cancelled: true }));
}

/** Answers how to stop its countdown. */
function drawLockedRepeat(op: Operation, decision: Decision, close: (choice: Choice) => void): () => void {
  const isOffered = Boolean(decision.ambiguous) && mayRepeat(op, decision);
  setShown('terminalRepeatRow', isOffered);
  byId('terminalActionRepeat').replaceChildren();
  if (!isOffered) return () => {};
  const repeat = answerButton('', '', () => close({ retry: true }));
  byId('terminalActionRepeat').append(repeat);
  let left = LOCK_SECONDS;
  const draw = () => {
    repeat.disabled = left > 0;
    repeat.title = left > 0 ? 'Сначала посмотрите на экран терминала' : '';
    const lock = smallIcon('lock');
    repeat.replaceChildren(...(left > 0 ? [lock, `Повторить (${left})`] : ['Повторить']));
  };
  const countdown = setInterval(() => {
    if (--left === 0) clearInterval(countdown);
    draw();
  }, 1000);
  draw();
  return () => clearInterval(countdown);
}

function nameOf({ success, recheck, retry, skipTerminal }: Choice): string {
  if (success) return 'actualized';
  if (skipTerminal) return 'paid_on_terminal';
  return recheck ? 'recheck' : retry ? 'retry' : 'cancelled';
}
