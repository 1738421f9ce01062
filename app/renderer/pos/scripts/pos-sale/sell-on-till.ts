/** Sales that are stored on the till until the host has sent them to the server. */

import { isDesktop } from '../../lib/context.ts';
import { posConnDoubt, showToast, updateUnsyncedStatus } from '../pos-core/index.ts';
import { closePaymentModal } from '../pos-payment/index.ts';
import { _isLocalShiftMode, checkCurrentShift } from '../pos-shifts/index.ts';
import { _posNoteSaleLocal, stopAnswerTimer } from './answer-times.ts';
import { closeReceipt } from './close-receipt.ts';
import { markSaleUnanswered } from './kept-sale.ts';
import { localReceiptNumber } from './names.ts';
import { offlineSale, type Sale, type SalePayload, salePayload } from './records.ts';
import { _saleRegisterIdForLocal } from './register.ts';

const FISCAL_UNSAVED_TEXT = 'Не удалось сохранить чек';
const FISCAL_UNSENT_TEXT = 'Нет связи с сервером — чек не пробит. Повторите оплату';

/** For sales without the server, and for sales in a local shift. */
export async function sellOnTill(sale: Sale): Promise<void> {
  let saved: SaveResult;
  try {
    saved = await saveSaleAndCloseReceipt(sale, sale.charge && salePayload(sale));
  } catch (error) {
    await sellAfterServerFailure(sale, salePayload(sale), error);
    return;
  }
  if (!saved.number) {
    showToast(saved.error || (sale.force_ofd ? FISCAL_UNSAVED_TEXT : 'Ошибка сохранения'), 'error');
    window._warnTerminalChargedNoSale?.();
    return;
  }
  const debtor = sale.customer && ` — в долг: ${sale.customer.name}`;
  const savedText = `Оффлайн чек №${saved.number}${debtor ?? ' сохранён'}`;
  showOfflineSaleToast(
    sale,
    saved.number,
    sale.charge && _isLocalShiftMode() ? savedWithoutNetText(saved.number) : savedText,
  );
}

/**
 * Called when nobody knows whether the server has booked the sale. The program stores it under the same
 * operation id, by which the server will recognise it. In a browser, or if the disk refuses, the receipt
 * stays open for another try with that id.
 */
export async function sellAfterServerFailure(
  sale: Sale,
  payload: SalePayload,
  error: unknown,
): Promise<void> {
  console.warn('[sale]', error);
  if (isDesktop()) _posNoteSaleLocal(error);
  else stopAnswerTimer();
  posConnDoubt(error, 'sale');
  if (isDesktop()) {
    const saved = await saveSaleAndCloseReceipt(sale, payload).catch(logSaveFailure);
    if (saved.number) {
      showOfflineSaleToast(sale, saved.number, savedWithoutNetText(saved.number));
      return;
    }
    showToast(saved.error || (sale.force_ofd ? FISCAL_UNSAVED_TEXT : 'Ошибка сохранения оффлайн'), 'error');
  } else showToast(sale.force_ofd ? FISCAL_UNSENT_TEXT : 'Ошибка сервера', 'error');
  markSaleUnanswered();
  offerSignIn();
  window._warnTerminalChargedNoSale?.();
}

/**
 * The sale may have failed because the cashier's session has ended. In a browser, the check of the shift then
 * locks the till and offers to sign in again. After that, the kept sale restores the receipt.
 */
export async function offerSignIn(): Promise<void> {
  if (isDesktop()) return;
  await checkCurrentShift({ quiet: true });
  // The payment window would cover the button for signing in.
  if (_shiftLockActive) closePaymentModal();
}

const savedWithoutNetText = (number: string) => `Сеть недоступна! Чек №${number} сохранён оффлайн`;

function showOfflineSaleToast({ force_ofd }: Sale, number: string, savedText: string): void {
  if (force_ofd)
    showToast(`Нет связи. Чек №${number} сохранён — уйдёт в ОФД, когда связь появится`, 'warning', 5000);
  else showToast(savedText, 'warning');
  updateUnsyncedStatus();
}

/** The receipt number of a stored sale, or the reason why it could not be stored. */
type SaveResult = { number?: string; error?: string };

function logSaveFailure(error: unknown): SaveResult {
  console.error('[sale] not saved:', error);
  return {};
}

/** Stores the sale on the disk, and then closes the receipt. A second save replaces the first record. */
async function saveSaleAndCloseReceipt(sale: Sale, payload?: SalePayload): Promise<SaveResult> {
  const register = await _saleRegisterIdForLocal();
  const record = offlineSale(sale, localReceiptNumber(new Date()), register, payload);
  const answer = await window.DesktopBridge!.saveOfflineSale!(record);
  if (!answer.success) return { error: answer.error };
  const number = answer.receipt_number ?? record.receipt_number;
  closeReceipt(sale, {
    _local: true,
    receipt_number: number,
    change: sale.change,
    loyalty: sale.loyaltyInfo,
  });
  return { number };
}
