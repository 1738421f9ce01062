/**
 * Shows messages and questions one after the other. If a new question replaced an open one, nobody could
 * answer the old one, and the payment that waits for this answer would never continue.
 */
import { byId } from '../../../lib/elements.ts';
import { setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { makeButton } from '../../lib/small-elements.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';

interface DialogOptions {
  okText?: string;
  cancelText?: string;
  danger?: boolean;
  /** Puts one button below the other. If "no" moves money, it must not be at the usual place of "Отмена". */
  stacked?: boolean;
}

const WINDOW_ID = 'terminalConfirmModal';
/** A slow double touch takes half a second, and nobody reads a question in that time. */
const MIN_READING_MS = 600;
defineWindow(WINDOW_ID, { escape: 'blocks', scan: 'ignored', serial: 'ignored' });

let _terminalDialogChain: Promise<unknown> = Promise.resolve();

export function _terminalDialog(message: string, buttons: DialogOptions = {}): Promise<boolean> {
  const answer = _terminalDialogChain.then(() => _terminalDialogShow(message, buttons));
  _terminalDialogChain = answer.catch(() => {});
  return answer;
}

export function _terminalAlert(message: string): Promise<boolean> {
  return _terminalDialog(message, { okText: 'Понятно' });
}

export function _terminalConfirm(message: string, okText: string, danger = false): Promise<boolean> {
  return _terminalDialog(message, { okText, cancelText: 'Отмена', danger });
}

/** Resolves when the cashier has closed all messages that are waiting now. */
export const waitUntilMessagesRead = () => _terminalDialogChain;

function _terminalDialogShow(
  message: string,
  { okText, cancelText, danger, stacked }: DialogOptions,
): Promise<boolean> {
  return new Promise((resolve) => {
    const choiceButton = (label: string, style: string, answer: boolean) =>
      answerButton(label, style, () => {
        setDialogOpen(false);
        resolve(answer);
      });
    setText('terminalConfirmText', message);
    const row = byId('terminalConfirmButtons');
    row.classList.toggle('stacked', Boolean(stacked));
    row.replaceChildren(
      ...(cancelText ? [choiceButton(cancelText, '', false)] : []),
      choiceButton(okText || 'ОК', danger ? 'btn-danger' : 'btn-main', true),
    );
    setDialogOpen(true);
  });
}

function setDialogOpen(open: boolean): void {
  dropFocus();
  setWindowOpen(WINDOW_ID, open);
}

/** The next question can immediately appear under the finger. A double touch must not answer it unread. */
export function answerButton(label: string, style: string, answer: () => void): HTMLButtonElement {
  const offeredAt = performance.now();
  const isTooEarly = (click: MouseEvent) =>
    isSecondTouch(click, MIN_READING_MS) && performance.now() - offeredAt < MIN_READING_MS;
  return makeButton(`btn ${style}`.trim(), (click) => isTooEarly(click) || answer(), label);
}
