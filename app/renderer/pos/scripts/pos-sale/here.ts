/** Sales that this computer keeps until the host has uploaded them. */

import { isDesktop } from '../../lib/context.ts';
import { posConnDoubt, showToast, updateUnsyncedStatus } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { closeReceipt } from './close.ts';
import { keepGivenUp } from './kept.ts';
import { localReceiptNumber } from './names.ts';
import { offlineSale, type Sale, type SalePayload, salePayload } from './records.ts';
import { _saleRegisterIdForLocal } from './register.ts';
import { _posNoteSaleLocal, saleAnswered } from './waits.ts';

const FISCAL_UNSAVED = 'Не удалось сохранить чек';
const FISCAL_UNSENT = 'Нет связи с сервером — чек не пробит. Повторите оплату';

/** Without the server, or while the register sells on a shift of its own. */
export async function sellHere(sale: Sale): Promise<void> {
  let saved: Saved;
  try {
    saved = await save(sale, sale.charge && salePayload(sale));
  } catch (error) {
    await sellAfterFailure(sale, salePayload(sale), error);
    return;
  }
  if (!saved.number) {
    showToast(saved.error || (sale.force_ofd ? FISCAL_UNSAVED : 'Ошибка сохранения'), 'error');
    window._warnTerminalChargedNoSale?.();
    return;
  }
  const debtor = sale.customer && ` — в долг: ${sale.customer.name}`;
  const usual = `Оффлайн чек №${saved.number}${debtor ?? ' сохранён'}`;
  announce(sale, saved.number, sale.charge && _isLocalShiftMode() ? withoutNet(saved.number) : usual);
}

/**
 * Nobody knows whether the sale is recorded. The program keeps it under the same operation id, by which the server
 * will know it; a browser, or a disk that refuses, can only leave the receipt for another try with that id.
 */
export async function sellAfterFailure(sale: Sale, payload: SalePayload, error: unknown): Promise<void> {
  console.warn('[sale]', error);
  if (isDesktop()) _posNoteSaleLocal(error);
  else saleAnswered();
  posConnDoubt(error, 'sale');
  if (isDesktop()) {
    const saved = await save(sale, payload).catch(unsaved);
    if (saved.number) {
      announce(sale, saved.number, withoutNet(saved.number));
      return;
    }
    showToast(saved.error || (sale.force_ofd ? FISCAL_UNSAVED : 'Ошибка сохранения оффлайн'), 'error');
  } else showToast(sale.force_ofd ? FISCAL_UNSENT : 'Ошибка сервера', 'error');
  keepGivenUp();
  window._warnTerminalChargedNoSale?.();
}

const withoutNet = (number: string) => `Сеть недоступна! Чек №${number} сохранён оффлайн`;

function announce({ force_ofd }: Sale, number: string, usual: string): void {
  if (force_ofd)
    showToast(`Нет связи. Чек №${number} сохранён — уйдёт в ОФД, когда связь появится`, 'warning', 5000);
  else showToast(usual, 'warning');
  updateUnsyncedStatus();
}

/** The receipt number of a sale that is on the disk, or the reason why it is not. */
type Saved = { number?: string; error?: string };

function unsaved(error: unknown): Saved {
  console.error('[sale] not saved:', error);
  return {};
}

/** Closes the receipt once the sale is on the disk. A second save takes the place of the first. */
async function save(sale: Sale, payload?: SalePayload): Promise<Saved> {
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
