/**
 * The buttons below the details of a sale. A disabled button shows the reason (its
 * `title`) when it is touched.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { findById, setShown } from '../../../lib/dom.ts';
import type { HistoryDebtPayment } from '../records.ts';

const REPAYMENT_BUTTON_IDS = ['btnFixDebtMethod', 'btnCancelDebtPayment'];

/**
 * One string carries both the state and its reason: an empty `whyDisabled` enables the button and
 * clears an old title. A button that isn't on the page is skipped.
 */
function updateButton(id: string, isShown: boolean, whyDisabled = ''): void {
  const button = findById<HTMLButtonElement>(id);
  if (button) Object.assign(button, { hidden: !isShown, disabled: whyDisabled !== '', title: whyDisabled });
}

export function showSaleButtons(whyNoRefund: string): void {
  // The same toolbar serves sales and repayments, so each of the two show functions also hides the
  // buttons of the other kind.
  for (const id of REPAYMENT_BUTTON_IDS) setShown(id, false);
  updateButton('btnOpenRefund', true, whyNoRefund);
}

export function showRepaymentButtons({ can_cancel }: HistoryDebtPayment): void {
  const whyDisabled = window.isOfflineMode || !isOnline ? 'Доступно только при связи с сервером' : '';
  // Without `can_cancel` both buttons are hidden, online or not. The offline reason is visible
  // only on a repayment that can be cancelled.
  for (const id of REPAYMENT_BUTTON_IDS) updateButton(id, Boolean(can_cancel), whyDisabled);
  setShown('btnOpenRefund', false);
}

export function showSendingToOfd(isSending: boolean): void {
  const button = findById<HTMLButtonElement>('btnSendToOfd');
  if (!button) return;
  button.disabled = isSending;
  // The icon and the label are replaced together, so repeated calls don't pile up.
  button.replaceChildren(
    makeElement('span', { className: isSending ? 'spinner' : 'icon icon-send' }),
    isSending ? 'Отправка...' : 'Отправить в ОФД',
  );
}
