/** The road of a refund: take it down, the terminal, the server or else this computer, close. */
import { amountOf, tenge } from '../../lib/amounts.ts';
import { isDesktop } from '../../lib/context.ts';
import { sayWhy } from '../../lib/say-why.ts';
import type { Answer } from '../../lib/server.ts';
import { forgetLastSale } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { renewShift } from '../pos-shifts/index.ts';
import { attemptFor, sentRefundOf } from './attempts.ts';
import { chosenReason } from './choice.ts';
import { drawRefund } from './draw.ts';
import { saveRefundOffline } from './here.ts';
import { noteRecorded, printRecorded, showRefundedSale } from './recorded.ts';
import { fixRefund, type Refund, type RefundAnswer } from './records.ts';
import { sendRefund } from './send.ts';
import { type RefundedSale, saleInWindow } from './state.ts';
import { refundOnTerminal, warnOfTerminalRefund } from './terminal.ts';
import { endRefundWindow } from './window.ts';

export async function submitRefund(): Promise<void> {
  const opened = saleInWindow();
  if (isProcessingRefund || !opened) return;
  if (!opened.rows.some((row) => row.selected)) return sayWhy('Выберите товары для возврата');
  const isWithoutServer = Boolean(window.isOfflineMode || window._isLocalShiftMode?.());
  const isLocal = isWithoutServer || opened.isLocal;
  if (isLocal && isOnDebt(opened)) {
    return sayWhy(
      isWithoutServer
        ? 'Возврат по продаже в долг возможен только при онлайн-подключении'
        : 'Возврат долгового чека будет доступен после синхронизации чека',
    );
  }
  const refund = fixRefund(opened, chosenReason(), attemptFor(opened));
  isProcessingRefund = true;
  forgetLastSale();
  drawRefund();
  try {
    if (!isLocal || !isDesktop()) await refundOnline(refund, opened);
    else await refundHere(refund);
  } catch (error) {
    console.error('[refund]', error);
    showToast('Ошибка при оформлении возврата', 'error');
  } finally {
    isProcessingRefund = false;
    drawRefund();
  }
}

/** Only the server's online refund lowers a debt; the upload of a saved one never does. */
const isOnDebt = ({ sale }: RefundedSale) => sale.payment_method === 'debt';

async function refundHere(wanted: Refund): Promise<void> {
  const refund = await refundOnTerminal(wanted, true);
  if (!refund || (await saveRefundOffline(refund))) return;
  showToast('Ошибка сохранения возврата', 'error');
  warnOfTerminalRefund(refund);
}

async function refundOnline(wanted: Refund, opened: RefundedSale): Promise<void> {
  const refund = await refundOnTerminal(wanted);
  if (!refund) return;
  const answer = await sendRefund(refund);
  if (answer?.success) return finish(refund, answer);
  if (!answer && isDesktop() && !isOnDebt(refund) && (await saveRefundOffline(refund))) return;
  opened.isLocked = Boolean(sentRefundOf(opened));
  if (answer) showToast(answer.error || 'Ошибка при оформлении возврата', 'error');
  else
    showToast(
      'Ответа нет, но возврат мог записаться. Нажмите «Оформить возврат» ещё раз — второго не будет',
      'error',
      8000,
    );
  warnOfTerminalRefund(refund);
  if (answer) renewShift('Оформите возврат ещё раз');
}

/** What leaves the drawer. */
function cashOf({ paid_out, refund_data: data }: Answer<RefundAnswer>): number {
  return amountOf(paid_out ?? data?.refund_to_cash ?? (data?.bank_name_left ? 0 : data?.cash_amount));
}

/** What was never paid for lowers the debt first. */
function whatIsLeft(answer: Answer<RefundAnswer>, total: number): string {
  const cash = cashOf(answer);
  const fromDebt = amountOf(answer.from_debt ?? answer.refund_data?.from_debt_amount);
  const debt = fromDebt > 0 ? `. Списано с долга ${tenge(fromDebt)}` : '';
  if (fromDebt > 0 && fromDebt >= total) return `${debt}, деньги не выдавайте`;
  return cash > 0 && cash < total ? `${debt}. Выдать наличными ${tenge(cash)}` : debt;
}

async function finish(refund: Refund, answer: Answer<RefundAnswer>): Promise<void> {
  await noteRecorded(refund, answer);
  endRefundWindow();
  const total = answer.total ?? refund.total;
  const text = `Возврат #${answer.refund_id} оформлен на ${tenge(total)}${whatIsLeft(answer, total)}`;
  showToast(text, 'success', 8000, 'refund');
  showRefundedSale(refund);
  printRecorded(refund, answer);
}
