import { askAdminIfWanted } from '../../lib/admin.ts';
import { amountOf, tenge } from '../../lib/amounts.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { SHORTEST_BARCODE } from '../../lib/own-number.ts';
import { REFUNDED, readLocalRefunds, refundOf, whyRefunded } from '../../lib/refunded.ts';
import { sayWhy } from '../../lib/say-why.ts';
import { isOpen, showWindow } from '../../lib/windows.ts';
import { endToasts, focusSearchInput, showToast } from '../pos-core/index.ts';
import { closeHistoryModal, getPaymentText, historySaleNames } from '../pos-history/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { sentRefundOf } from './attempts.ts';
import { refundPickReason } from './choice.ts';
import { drawRefund } from './draw.ts';
import { closeRefundNumpad, keypadNumber, refundNumpadConfirm } from './keypad.ts';
import type { Refund } from './records.ts';
import { putIntoWindow, type RefundedSale, saleInWindow } from './state.ts';
import { type RefundRow, refundRow } from './sums.ts';

defineWindow('refundModal', {
  close: closeRefundModal,
  stays: refundStays,
  // Of the keypad alone: no key moves money.
  enter: refundNumpadConfirm,
  get number() {
    return keypadNumber();
  },
  get scan() {
    return isProcessingRefund ? 'ignored' : dropCode;
  },
  get serial() {
    return isProcessingRefund ? 'ignored' : dropCode;
  },
});

/** Unseen in the receipt behind the window, goods that came back would be sold to the next customer. */
function dropCode(code: string, isFinished: boolean): void {
  const isQuantity = code.length < SHORTEST_BARCODE && saleInWindow()?.rows.some((row) => row.selected);
  if (isQuantity) sayWhy('Чтобы изменить количество, нажмите на него');
  else if (isFinished) sayWhy('Отметьте в списке, что возвращают');
}

/** Until a refund has ended, one way or the other, nothing takes its window away. Says so. */
export function refundStays(): boolean {
  if (isProcessingRefund) sayWhy('Возврат оформляется — дождитесь ответа');
  return isProcessingRefund;
}

/** For the sale that is on the card at this press, whatever is there by the time of the PIN. */
export async function openRefundModal(): Promise<void> {
  if (!currentHistorySaleData || currentHistorySaleId === null) return showToast('Нет данных чека', 'error');
  const wanted: RefundedSale = {
    id: currentHistorySaleId,
    names: historySaleNames(),
    isLocal: currentHistoryIsOfflineUnsynced,
    sale: structuredClone(currentHistorySaleData),
    rows: currentSaleItems.map(refundRow),
  };
  const own = refundOf(await readLocalRefunds(), wanted.names);
  if (own || wanted.sale.has_refund) return sayWhy(own ? whyRefunded(own) : REFUNDED);
  const name = `Чек #${wanted.sale.receipt_number || wanted.id}`;
  askAdminIfWanted('refund', { name }, () => _doOpenRefundModal(wanted));
}

function _doOpenRefundModal(wanted: RefundedSale): void {
  if (isOpen('refundModal')) return;
  const { sale } = wanted;
  // Above this refund it would be taken for this one's.
  endToasts('refund');
  putIntoWindow(wanted);
  setText('refundSaleId', sale.receipt_number || wanted.id);
  const chip = [dateText(sale.created_at), getPaymentText(sale.payment_method)].filter(Boolean).join(' · ');
  setText('refundHeadChip', chip);
  setShown('refundHeadChip', chip !== '');
  setShown('refundDelivery', amountOf(sale.delivery_cost) > 0);
  setText(
    'refundDelivery',
    `Доставка ${tenge(sale.delivery_cost)} не входит — наличными её возвращают через «Внос / Вынос»`,
  );
  // This computer's own copy of a sale doesn't know what of it is paid: all would read as cash to hand out.
  setShown('refundDebtInfo', sale.payment_method === 'debt' && sale.debt_amount != null);
  setShown('refundMethodBlock', sale.payment_method !== 'debt');
  const mixed = sale.payment_method === 'mixed' ? ' (смешанная)' : '';
  setText('refundMethodLabel', `Способ возврата — как в чеке${mixed}`);
  const sent = sentRefundOf(wanted);
  if (sent) chooseAsSent(wanted, sent);
  refundPickReason(sent?.reason ?? '');
  closeRefundNumpad();
  drawRefund();
  showWindow('refundModal');
  find('refundItemsList')?.scrollTo(0, 0);
  closeHistoryModal();
}

/** The server may have that refund. Other rows under its id would be paid out here, and never recorded there. */
function chooseAsSent(opened: RefundedSale, sent: Refund): void {
  for (const was of sent.rows) {
    const alike = opened.rows.filter(
      (row) => !row.selected && row.product_id === was.product_id && row.quantity === was.quantity,
    );
    // This computer's copy of a sale has no ids for its lines, and one product may stand there at two prices.
    const likeness = (row: RefundRow) =>
      2 * Number(row.sale_item_id === was.sale_item_id) + Number(row.originalTotal === was.originalTotal);
    const [row] = alike.sort((a, b) => likeness(b) - likeness(a));
    if (row) Object.assign(row, was);
  }
  opened.isLocked = opened.rows.some((row) => row.selected);
  showToast('Этот возврат уже отправлялся и остался без ответа — повторите его как есть', 'warning', 8000);
}

/** The server sends a ready text. */
function dateText(created?: string | null): string {
  if (!created || !/^\d{4}-\d\d-\d\dT/.test(created)) return created ?? '';
  return new Date(created).toLocaleString('ru-RU', { dateStyle: 'short', timeStyle: 'short' });
}

export function closeRefundModal(): void {
  if (!refundStays()) endRefundWindow();
}

export function endRefundWindow(): void {
  dropFocus();
  closeRefundNumpad();
  putIntoWindow(null);
  showWindow('refundModal', false);
  focusSearchInput();
}
