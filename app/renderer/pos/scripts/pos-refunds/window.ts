import { askAdminIfRequired } from '../../lib/admin.ts';
import { amountOrZero, formatTenge } from '../../lib/amounts.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import {
  ALREADY_REFUNDED_TEXT,
  alreadyRefundedText,
  findRefundIn,
  readLocalRefunds,
} from '../../lib/local-refunds.ts';
import { MIN_BARCODE_LENGTH } from '../../lib/number-origin.ts';
import { showReason } from '../../lib/show-reason.ts';
import { isWindowOpen, setWindowOpen } from '../../lib/windows.ts';
import { endToasts, focusSearchInput, showToast } from '../pos-core/index.ts';
import { closeHistoryModal, getPaymentText, historySaleIds } from '../pos-history/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { sentRefundOf } from './attempts.ts';
import { refundPickReason } from './choice.ts';
import { drawRefund } from './draw.ts';
import { closeRefundNumpad, keypadNumberField, refundNumpadConfirm } from './keypad.ts';
import type { Refund } from './records.ts';
import { type RefundRow, refundRow } from './sums.ts';
import { type RefundedSale, saleInWindow, setSaleInWindow } from './window-state.ts';

defineWindow('refundModal', {
  close: closeRefundModal,
  stays: refuseToCloseRefund,
  // Enter only confirms the number on the keypad. No key of the keyboard moves money here.
  enter: refundNumpadConfirm,
  get number() {
    return keypadNumberField();
  },
  get scan() {
    return isProcessingRefund ? 'ignored' : explainIgnoredScan;
  },
  get serial() {
    return isProcessingRefund ? 'ignored' : explainIgnoredScan;
  },
});

/**
 * Tells the cashier what to do instead of scanning. Otherwise returned goods would get into the receipt
 * behind this window unseen, and the next customer would pay for them.
 */
function explainIgnoredScan(code: string, isFinished: boolean): void {
  const isQuantity = code.length < MIN_BARCODE_LENGTH && saleInWindow()?.rows.some((row) => row.selected);
  if (isQuantity) showReason('Чтобы изменить количество, нажмите на него');
  else if (isFinished) showReason('Отметьте в списке, что возвращают');
}

/** True while a refund is being processed: its window must not close then. Also tells the cashier why. */
export function refuseToCloseRefund(): boolean {
  if (isProcessingRefund) showReason('Возврат оформляется — дождитесь ответа');
  return isProcessingRefund;
}

/**
 * Copies the sale that the history shows at this press, and opens the window for it. Until an administrator
 * has entered the PIN, the history may change to another sale.
 */
export async function openRefundModal(): Promise<void> {
  if (!currentHistorySaleData || currentHistorySaleId === null) return showToast('Нет данных чека', 'error');
  const wanted: RefundedSale = {
    id: currentHistorySaleId,
    names: historySaleIds(),
    isLocal: currentHistoryIsOfflineUnsynced,
    sale: structuredClone(currentHistorySaleData),
    rows: currentSaleItems.map(refundRow),
  };
  const localRefund = findRefundIn(await readLocalRefunds(), wanted.names);
  if (localRefund || wanted.sale.has_refund)
    return showReason(localRefund ? alreadyRefundedText(localRefund) : ALREADY_REFUNDED_TEXT);
  const name = `Чек #${wanted.sale.receipt_number || wanted.id}`;
  askAdminIfRequired('refund', { name }, () => _doOpenRefundModal(wanted));
}

function _doOpenRefundModal(wanted: RefundedSale): void {
  if (isWindowOpen('refundModal')) return;
  const { sale } = wanted;
  // Remove the notice of an earlier refund. The cashier would take it for this one.
  endToasts('refund');
  setSaleInWindow(wanted);
  setText('refundSaleId', sale.receipt_number || wanted.id);
  const chip = [dateText(sale.created_at), getPaymentText(sale.payment_method)].filter(Boolean).join(' · ');
  setText('refundHeadChip', chip);
  setShown('refundHeadChip', chip !== '');
  setShown('refundDelivery', amountOrZero(sale.delivery_cost) > 0);
  setText(
    'refundDelivery',
    `Доставка ${formatTenge(sale.delivery_cost)} не входит — наличными её возвращают через «Внос / Вынос»`,
  );
  // The till's own copy of a sale doesn't say how much of the debt is paid. This part of the window would
  // show everything as cash to hand out, so it is hidden.
  setShown('refundDebtInfo', sale.payment_method === 'debt' && sale.debt_amount != null);
  setShown('refundMethodBlock', sale.payment_method !== 'debt');
  const mixed = sale.payment_method === 'mixed' ? ' (смешанная)' : '';
  setText('refundMethodLabel', `Способ возврата — как в чеке${mixed}`);
  const sent = sentRefundOf(wanted);
  if (sent) chooseSentRows(wanted, sent);
  refundPickReason(sent?.reason ?? '');
  closeRefundNumpad();
  drawRefund();
  setWindowOpen('refundModal');
  findById('refundItemsList')?.scrollTo(0, 0);
  closeHistoryModal();
}

/**
 * Chooses the rows of a refund that was sent but got no answer, and locks this choice. The server may have
 * booked these rows, and it books an operation id only once: the money for other rows would be paid out, but
 * never booked.
 */
function chooseSentRows(opened: RefundedSale, sent: Refund): void {
  for (const was of sent.rows) {
    const alike = opened.rows.filter(
      (row) => !row.selected && row.product_id === was.product_id && row.quantity === was.quantity,
    );
    // The till's copy of a sale has no ids for its lines, and one product may be there at two prices.
    const likeness = (row: RefundRow) =>
      2 * Number(row.sale_item_id === was.sale_item_id) + Number(row.originalTotal === was.originalTotal);
    const [row] = alike.sort((a, b) => likeness(b) - likeness(a));
    if (row) Object.assign(row, was);
  }
  opened.isLocked = opened.rows.some((row) => row.selected);
  showToast('Этот возврат уже отправлялся и остался без ответа — повторите его как есть', 'warning', 8000);
}

/** The server sends a date that can be shown as it is. The till's copy of a sale contains an ISO date. */
function dateText(created?: string | null): string {
  if (!created || !/^\d{4}-\d\d-\d\dT/.test(created)) return created ?? '';
  return new Date(created).toLocaleString('ru-RU', { dateStyle: 'short', timeStyle: 'short' });
}

export function closeRefundModal(): void {
  if (!refuseToCloseRefund()) hideRefundWindow();
}

export function hideRefundWindow(): void {
  dropFocus();
  closeRefundNumpad();
  setSaleInWindow(null);
  setWindowOpen('refundModal', false);
  focusSearchInput();
}
