/** Messages and questions, strictly one after the other: one drawn over another would leave a payment hanging. */
import { byId } from '../../../lib/elements.ts';
import { setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { key } from '../../lib/parts.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';

interface Buttons {
  okText?: string;
  cancelText?: string;
  danger?: boolean;
  /** Where "no" moves money, it must not lie where "Отмена" lies in every other window. */
  stacked?: boolean;
}

const WINDOW = 'terminalConfirmModal';
/** A slow hand's double tap lasts half a second, and no question is read sooner. */
const UNREAD_MS = 600;
defineWindow(WINDOW, { escape: 'blocks', scan: 'ignored', serial: 'ignored' });

let _terminalDialogChain: Promise<unknown> = Promise.resolve();

export function _terminalDialog(message: string, buttons: Buttons = {}): Promise<boolean> {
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

/** Settles when the cashier has read all that is waiting for her. */
export const messagesRead = () => _terminalDialogChain;

function _terminalDialogShow(
  message: string,
  { okText, cancelText, danger, stacked }: Buttons,
): Promise<boolean> {
  return new Promise((resolve) => {
    const offer = (label: string, style: string, answer: boolean) =>
      answerButton(label, style, () => {
        show(false);
        resolve(answer);
      });
    setText('terminalConfirmText', message);
    const row = byId('terminalConfirmButtons');
    row.classList.toggle('stacked', Boolean(stacked));
    row.replaceChildren(
      ...(cancelText ? [offer(cancelText, '', false)] : []),
      offer(okText || 'ОК', danger ? 'btn-danger' : 'btn-main', true),
    );
    show(true);
  });
}

function show(open: boolean): void {
  dropFocus();
  showWindow(WINDOW, open);
}

/** One window follows the other at once: the second half of a double tap must not answer what nobody has read. */
export function answerButton(label: string, style: string, answer: () => void): HTMLButtonElement {
  const offeredAt = performance.now();
  const isUnread = (click: MouseEvent) =>
    isSecondTouch(click, UNREAD_MS) && performance.now() - offeredAt < UNREAD_MS;
  return key(`btn ${style}`.trim(), (click) => isUnread(click) || answer(), label);
}
