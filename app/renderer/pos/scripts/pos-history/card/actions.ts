/** A second copy of the paper, and the late way to the fiscal operator. */
import { changeOnce } from '../../../lib/change-once.ts';
import { setShown } from '../../../lib/dom.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { printReceipt } from '../../pos-print/index.ts';
import type { HistorySale } from '../records.ts';
import { setFiscalStatus } from './facts.ts';
import { showSending } from './keys.ts';

/** The drawer stays shut. */
export function printCurrentHistoryReceipt(): void {
  if (currentDebtPaymentData) {
    const { customer_name, total_amount, payment_method, created_at, cashier_name, payments } =
      currentDebtPaymentData;
    const paper = { customer_name, amount: total_amount, payment_method, created_at, cashier_name };
    if (window.printDebtPaymentReceipt)
      window.printDebtPaymentReceipt({ ...paper, payments_detail: payments });
    else showToast('Функция печати недоступна', 'error');
  } else if (currentHistorySaleData) printReceipt(currentHistorySaleData);
  else showToast('Нет данных для печати', 'error');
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
