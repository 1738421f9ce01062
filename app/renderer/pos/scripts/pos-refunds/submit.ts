/** The steps of a refund: note it, return card money, send or store the refund, close the window. */
import { amountOrZero, formatTenge } from '../../lib/amounts.ts';
import { isDesktop } from '../../lib/context.ts';
import type { Answer } from '../../lib/server.ts';
import { showReason } from '../../lib/show-reason.ts';
import { forgetLastSale } from '../pos-cart/index.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { replaceClosedShift } from '../pos-shifts/index.ts';
import { ensureRefundAttempt, refundKey, sentRefundOf } from './attempts.ts';
import { noteBookedRefund, printBookedRefund, showRefundedSale } from './booked-refund.ts';
import { chosenReason } from './choice.ts';
import { drawRefund } from './draw.ts';
import { captureRefund, type Refund, type RefundAnswer } from './records.ts';
import { returnCardMoney, warnOfReturnedMoney } from './return-card-money.ts';
import { saveRefundOffline } from './save-on-till.ts';
import { sendRefund } from './send.ts';
import { hideRefundWindow } from './window.ts';
import { type RefundedSale, saleInWindow } from './window-state.ts';

export async function submitRefund(): Promise<void> {
  const opened = saleInWindow();
  if (isProcessingRefund || !opened) return;
  if (!opened.rows.some((row) => row.selected)) return showReason('Выберите товары для возврата');
  const isWithoutServer = Boolean(window.isOfflineMode || window._isLocalShiftMode?.());
  const isLocal = isWithoutServer || opened.isLocal;
  if (isLocal && isDebtSale(opened)) {
    return showReason(
      isWithoutServer
        ? 'Возврат по продаже в долг возможен только при онлайн-подключении'
        : 'Возврат долгового чека будет доступен после синхронизации чека',
    );
  }
  const refund = captureRefund(opened, chosenReason(), ensureRefundAttempt(opened));
  isProcessingRefund = true;
  // Remove the notices that this refund is not recorded. They would contradict the new result.
  endToasts(refundKey(opened));
  forgetLastSale();
  drawRefund();
  try {
    if (!isLocal || !isDesktop()) await refundOnline(refund, opened);
    else await refundOnTill(refund);
  } catch (error) {
    console.error('[refund]', error);
    showToast('Ошибка при оформлении возврата', 'error');
  } finally {
    isProcessingRefund = false;
    drawRefund();
  }
}

/**
 * A debt is lowered only if the server books the refund immediately. The later upload of a refund that was
 * stored on the till doesn't lower it. So without the server, such a sale can't be refunded.
 */
const isDebtSale = ({ sale }: RefundedSale) => sale.payment_method === 'debt';

async function refundOnTill(wanted: Refund): Promise<void> {
  const refund = await returnCardMoney(wanted, true);
  if (!refund || (await saveRefundOffline(refund))) return;
  showToast('Ошибка сохранения возврата', 'error');
  warnOfReturnedMoney(refund);
}

async function refundOnline(wanted: Refund, opened: RefundedSale): Promise<void> {
  const refund = await returnCardMoney(wanted);
  if (!refund) return;
  const answer = await sendRefund(refund);
  if (answer?.success) return finishRefund(refund, answer);
  if (!answer && isDesktop() && !isDebtSale(refund) && (await saveRefundOffline(refund))) return;
  opened.isLocked = Boolean(sentRefundOf(opened));
  if (answer) showToast(answer.error || 'Ошибка при оформлении возврата', 'error');
  else
    showToast(
      'Ответа нет, но возврат мог записаться. Нажмите «Оформить возврат» ещё раз — второго не будет',
      'error',
      8000,
      refundKey(refund),
    );
  warnOfReturnedMoney(refund);
  if (answer) replaceClosedShift('Оформите возврат ещё раз');
}

/** The cash that the cashier must hand out. Only for a sale on debt, `refund_to_cash` says how much it is. */
function cashToPayOut({ paid_out, refund_data: data }: Answer<RefundAnswer>): number {
  const fromDebt = amountOrZero(data?.from_debt_amount);
  const cash = data?.bank_name_left ? 0 : data?.cash_amount;
  return amountOrZero(
    paid_out ?? (fromDebt > 0 ? (data?.refund_to_cash ?? amountOrZero(data?.total) - fromDebt) : cash),
  );
}

/** If the customer still owes money for the sale, the refund lowers this debt first. */
function payoutText(answer: Answer<RefundAnswer>, total: number): string {
  const cash = cashToPayOut(answer);
  const fromDebt = amountOrZero(answer.from_debt ?? answer.refund_data?.from_debt_amount);
  const debt = fromDebt > 0 ? `. Списано с долга ${formatTenge(fromDebt)}` : '';
  if (fromDebt > 0 && fromDebt >= total) return `${debt}, деньги не выдавайте`;
  return cash > 0 && cash < total ? `${debt}. Выдать наличными ${formatTenge(cash)}` : debt;
}

async function finishRefund(refund: Refund, answer: Answer<RefundAnswer>): Promise<void> {
  await noteBookedRefund(refund, answer);
  hideRefundWindow();
  const total = answer.total ?? refund.total;
  const text = `Возврат #${answer.refund_id} оформлен на ${formatTenge(total)}${payoutText(answer, total)}`;
  showToast(text, 'success', 8000, 'refund');
  showRefundedSale(refund);
  printBookedRefund(refund, answer);
}
