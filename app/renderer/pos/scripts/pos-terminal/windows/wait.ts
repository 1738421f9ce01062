/*
 * Shows the cashier a terminal payment or refund in progress and lets her cancel it. Opening the
 * window fills in the sum, the terminal and a first status, and sets `_posTerminalBusy`; hiding it
 * clears that flag, so an opening needs a matching hide. In between, the status and the cancel
 * button can be changed on their own.
 */
import { byId } from '../../../../lib/elements.ts';
import { setText, withTengeSign } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatNumber } from '../../../lib/format.ts';
import { isRefund, type Operation, terminalContext } from '../operation.ts';
import { terminalAddress } from '../terminals.ts';
import { setTerminalWindowOpen } from './parts.ts';

export function showTerminalWaitModal(op: Operation): void {
  setText('terminalWaitTitle', isRefund(op) ? 'Возврат через терминал' : 'Оплата через терминал');
  const sum = byId('terminalWaitAmount');
  sum.replaceChildren(...withTengeSign(formatNumber(op.amount), ''));
  sum.classList.toggle('long', op.amount >= 1_000_000);
  setText('terminalWaitAddress', `${op.terminal.name ?? ''} · ${terminalAddress(op.terminal)}`);
  updateTerminalStatus('Подключение к терминалу...');
  setCancelButton(true, 'Отменить');
  _posTerminalBusy = true;
  setTerminalWindowOpen('terminalWaitModal');
}

export function updateTerminalStatus(text: string): void {
  setText('terminalWaitStatus', text);
}

export function hideTerminalWaitModal(): void {
  _posTerminalBusy = false;
  setTerminalWindowOpen('terminalWaitModal', false);
}

export function setCancelButton(isEnabled: boolean, label?: string): void {
  const cancel = byId<HTMLButtonElement>('terminalWaitCancel');
  cancel.disabled = !isEnabled;
  cancel.title = isEnabled ? '' : 'Дождитесь ответа терминала';
  if (label) cancel.textContent = label;
}

/**
 * While `terminalContext` holds an operation, the window stays open here and `onCancel` takes
 * over. Without one, hiding the window also clears the busy flag.
 */
export function cancelTerminalOperation(): void {
  dropFocus();
  if (terminalContext.operation) terminalContext.operation.onCancel();
  else hideTerminalWaitModal();
}
