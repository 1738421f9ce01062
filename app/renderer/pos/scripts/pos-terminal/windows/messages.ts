/** Messages and questions, strictly one after the other: one drawn over another would leave a payment hanging. */
import { byId } from '../../../../lib/elements.ts';
import { setText } from '../../../lib/dom.ts';
import { answerButton, show } from './parts.ts';

interface Buttons {
  okText?: string;
  cancelText?: string;
  danger?: boolean;
  /** Where "no" moves money, it must not lie where "Отмена" lies in every other window. */
  stacked?: boolean;
}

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
        show('terminalConfirmModal', false);
        resolve(answer);
      });
    setText('terminalConfirmText', message);
    const row = byId('terminalConfirmButtons');
    row.classList.toggle('stacked', Boolean(stacked));
    row.replaceChildren(
      ...(cancelText ? [offer(cancelText, '', false)] : []),
      offer(okText || 'ОК', danger ? 'btn-danger' : 'btn-main', true),
    );
    show('terminalConfirmModal');
  });
}
