/** The keys under the card. A grey one says its reason when it is touched. */
import { make } from '../../../../lib/elements.ts';
import { find, setShown } from '../../../lib/dom.ts';
import type { HistoryDebtPayment } from '../records.ts';

const REPAYMENT_KEYS = ['btnFixDebtMethod', 'btnCancelDebtPayment'];

/**
 * The reason decides whether the key works: with the default empty string it is enabled, with any
 * other text it is disabled and carries that text as its title.
 */
function setKey(id: string, isShown: boolean, whyGrey = ''): void {
  const key = find<HTMLButtonElement>(id);
  if (key) Object.assign(key, { hidden: !isShown, disabled: whyGrey !== '', title: whyGrey });
}

export function showSaleKeys(whyNoRefund: string): void {
  for (const id of REPAYMENT_KEYS) setShown(id, false);
  // The refund key stays visible on a sale even when a refund is impossible, so that the cashier
  // can learn why.
  setKey('btnOpenRefund', true, whyNoRefund);
}

export function showRepaymentKeys({ can_cancel }: HistoryDebtPayment): void {
  // Either sign of a lost connection is enough to disable the repayment keys.
  const why = window.isOfflineMode || !isOnline ? 'Доступно только при связи с сервером' : '';
  for (const id of REPAYMENT_KEYS) setKey(id, Boolean(can_cancel), why);
  // A repayment has no refund of its own, so the key left by an earlier sale is hidden.
  setShown('btnOpenRefund', false);
}

export function showSending(isSending: boolean): void {
  const key = find<HTMLButtonElement>('btnSendToOfd');
  if (!key) return;
  // Disabling the key while a request runs prevents a second press. Passing false restores the
  // normal icon and label.
  key.disabled = isSending;
  key.replaceChildren(
    make('span', { className: isSending ? 'spinner' : 'icon icon-send' }),
    isSending ? 'Отправка...' : 'Отправить в ОФД',
  );
}
