/** A second copy of the paper, and the late way to the fiscal operator. */
import type { PaperRepayment } from '../../../../../receipts/repayment.ts';
import { changeOnce } from '../../../lib/change-once.ts';
import { setShown } from '../../../lib/dom.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { printReceipt } from '../../pos-print/index.ts';
import type { HistoryDebtPayment, HistorySale } from '../records.ts';
import { setFiscalStatus } from './facts.ts';
import { showSending } from './keys.ts';

/** The drawer stays shut. */
export function printCurrentHistoryReceipt(): void {
  if (currentDebtPaymentData) {
    if (window.printDebtPaymentReceipt)
      window.printDebtPaymentReceipt(repaymentAsItStands(currentDebtPaymentData));
    else showToast('Функция печати недоступна', 'error');
  } else if (currentHistorySaleData) printReceipt(currentHistorySaleData);
  else showToast('Нет данных для печати', 'error');
}

/** A customer takes the paper for valid, whatever was put right since the first copy. */
function repaymentAsItStands(repayment: HistoryDebtPayment): PaperRepayment {
  const { customer_name, created_at, cashier_name, payment_method } = repayment;
  return {
    ...{ customer_name, created_at, cashier_name, payment_method },
    amount: repayment.total_amount,
    payments_detail: repayment.payments,
    // A corrected one has its successor, which prints a paper of its own.
    is_cancelled: repayment.is_cancel || repayment.cancelled,
  };
}

/** The cashier may look at other receipts meanwhile, and come back. */
const beingSent = new Set<number>();

export const isBeingSent = (saleId: number) => beingSent.has(saleId);

const isOnCard = (saleId: number) => currentHistorySaleId === saleId && !currentHistoryIsOfflineUnsynced;

export async function sendToOfd(): Promise<void> {
  const saleId = currentHistorySaleId;
  if (!saleId || !isOnCard(saleId)) return showToast('Нет данных чека', 'error');
  if (isBeingSent(saleId)) return;
  const path = `/api/pos/sale/${encodeURIComponent(saleId)}`;
  beingSent.add(saleId);
  showSending(true);
  const isFiscal = async () => {
    const { sale } = (await askServer<{ sale: HistorySale }>(path)).answer;
    return sale ? Boolean(sale.fiscal_number) : null;
  };
  const { answer, failure } = await changeOnce(isFiscal, () =>
    askServer<{ fiscal_number: string; fiscal_qr_url: string }>(`${path}/fiscalize`, {
      method: 'POST',
      timeoutMs: NO_TIMEOUT,
    }),
  );
  beingSent.delete(saleId);
  if (isOnCard(saleId)) showSending(false);
  if (!answer.success) {
    return showToast(
      failure ? 'Ошибка соединения с сервером' : answer.error || 'Ошибка отправки в ОФД',
      'error',
    );
  }
  showToast('Чек успешно отправлен в ОФД', 'success');
  if (!isOnCard(saleId)) return;
  setFiscalStatus('success', 'Отправлен');
  setShown('btnSendToOfd', false);
  const { fiscal_number, fiscal_qr_url } = answer;
  currentHistorySaleData = { ...currentHistorySaleData, fiscal_number, fiscal_qr_url };

  // The paper needs the whole fiscal block.
  const again = await askServer<{ sale: HistorySale }>(path, { timeoutMs: NO_TIMEOUT });
  if (again.failure) console.warn('Не удалось перезагрузить данные чека после фискализации:', again.failure);
  if (!again.answer.sale || !isOnCard(saleId)) return;
  currentHistorySaleData = again.answer.sale;
  currentSaleItems = again.answer.sale.items ?? currentSaleItems;
}
