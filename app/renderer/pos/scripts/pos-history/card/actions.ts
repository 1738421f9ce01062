/** Prints another copy of a paper, and sends a sale to the fiscal operator later. */
import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { setShown } from '../../../lib/dom.ts';
import { changeIdempotently } from '../../../lib/idempotent-change.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { printReceipt } from '../../pos-print/index.ts';
import type { HistoryDebtPayment, HistorySale } from '../records.ts';
import { showSendingToOfd } from './buttons.ts';
import { setFiscalStatus } from './detail-rows.ts';

/** Prints a copy. The cash drawer stays closed. */
export function printCurrentHistoryReceipt(): void {
  if (currentDebtPaymentData) {
    if (window.printDebtPaymentReceipt)
      window.printDebtPaymentReceipt(toPaperRepayment(currentDebtPaymentData));
    else showToast('Функция печати недоступна', 'error');
  } else if (currentHistorySaleData) printReceipt(currentHistorySaleData);
  else showToast('Нет данных для печати', 'error');
}

/** Adds whether the repayment was cancelled. Otherwise the customer would think that the copy is valid. */
function toPaperRepayment(repayment: HistoryDebtPayment): PaperRepayment {
  const { customer_name, created_at, cashier_name, payment_method } = repayment;
  return {
    ...{ customer_name, created_at, cashier_name, payment_method },
    amount: repayment.total_amount,
    payments_detail: repayment.payments,
    // A corrected repayment is `cancelled`, too. The repayment that replaces it has a paper of its own.
    is_cancelled: repayment.is_cancel || repayment.cancelled,
  };
}

/**
 * Sales that are being sent to the fiscal operator. If the cashier opens one of them again, its button must
 * still be disabled.
 */
const salesBeingFiscalized = new Set<number>();

export const isBeingFiscalized = (saleId: number) => salesBeingFiscalized.has(saleId);

const isSaleShown = (saleId: number) => currentHistorySaleId === saleId && !currentHistoryIsOfflineUnsynced;

export async function sendToOfd(): Promise<void> {
  const saleId = currentHistorySaleId;
  if (!saleId || !isSaleShown(saleId)) return showToast('Нет данных чека', 'error');
  if (isBeingFiscalized(saleId)) return;
  const path = `/api/pos/sale/${encodeURIComponent(saleId)}`;
  salesBeingFiscalized.add(saleId);
  showSendingToOfd(true);
  const isFiscalized = async () => {
    const { sale } = (await askServer<{ sale: HistorySale }>(path)).answer;
    return sale ? Boolean(sale.fiscal_number) : null;
  };
  const { answer, failure } = await changeIdempotently(isFiscalized, () =>
    askServer<{ fiscal_number: string; fiscal_qr_url: string }>(`${path}/fiscalize`, {
      method: 'POST',
      asJson: true,
      timeoutMs: NO_TIMEOUT,
    }),
  );
  salesBeingFiscalized.delete(saleId);
  if (isSaleShown(saleId)) showSendingToOfd(false);
  if (!answer.success) {
    return showToast(
      failure ? 'Ошибка соединения с сервером' : answer.error || 'Ошибка отправки в ОФД',
      'error',
    );
  }
  showToast('Чек успешно отправлен в ОФД', 'success');
  if (!isSaleShown(saleId)) return;
  setFiscalStatus('success', 'Отправлен');
  setShown('btnSendToOfd', false);
  const { fiscal_number, fiscal_qr_url } = answer;
  currentHistorySaleData = { ...currentHistorySaleData, fiscal_number, fiscal_qr_url };

  // Load the sale again, because its paper needs all fiscal data.
  const reloadReply = await askServer<{ sale: HistorySale }>(path, { timeoutMs: NO_TIMEOUT });
  if (reloadReply.failure)
    console.warn('Не удалось перезагрузить данные чека после фискализации:', reloadReply.failure);
  if (!reloadReply.answer.sale || !isSaleShown(saleId)) return;
  currentHistorySaleData = reloadReply.answer.sale;
  currentSaleItems = reloadReply.answer.sale.items ?? currentSaleItems;
}
