/** The window with the unsent sales, and the reasons why the server has not booked some of them. */
import type { SyncResult } from '../../../../../records/result.ts';
import type { UnsyncedSale } from '../../../../../records/sale.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { isDesktop } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatClockTime, formatDateTime } from '../../../lib/format.ts';
import { smallIcon } from '../../../lib/small-elements.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { showToast, updateUnsyncedStatus } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../extra-functions.ts';
import { setButtonEnabled, updateOnlineStateAndButton } from './panel-status.ts';
import { updateSyncSalesBadge } from './tiles.ts';
import { _syncRejectAge, toSyncDate } from './times.ts';

const MAX_REASON_LENGTH = 200;

/**
 * True while an upload runs. It refuses a second upload, and keeps the button disabled when the
 * window's data is loaded meanwhile.
 */
let isUploading = false;

defineWindow('syncSalesModal', { close: closeSyncSalesModal, closesOnOutsideTouch: true });
// Registered once for the life of the page, so a change of the connection while the window is
// closed must not load the queue.
window.DesktopBridge?.onOnlineStatusChanged?.(() => isWindowOpen('syncSalesModal') && loadSyncSalesData());

export async function openSyncSalesModal(): Promise<void> {
  if (!isDesktop()) return showToast('Функция доступна только в приложении', 'error');
  // This also stops the timer of the product tile, which this window doesn't need.
  closeExtraFunctionsModal();
  setWindowOpen('syncSalesModal');
  await loadSyncSalesData();
}

export function closeSyncSalesModal(): void {
  dropFocus();
  setWindowOpen('syncSalesModal', false);
}

/**
 * Fills the window from two answers of the host: the connection first, then the queue. If the
 * second fails, the error is logged and the list shown before stays.
 */
export async function loadSyncSalesData(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getOnlineStatus || !host.getUnsyncedSales) return;
  try {
    updateOnlineStateAndButton(
      'syncSalesLink',
      'forceSyncSalesBtn',
      (await host.getOnlineStatus()).online,
      isUploading,
    );
    // Missing fields count as an empty queue. Only an explicit `success: false` is treated as a
    // failure.
    const { success, error, sales = [], count = 0, set_aside = 0 } = await host.getUnsyncedSales();
    // If the queue can't be read, it must not look empty.
    if (success === false) throw new Error(error);
    setText('syncSalesCount', count);
    const emptyText = makeElement('p', { className: 'sync-empty' }, 'Нет продаж в очереди');
    // `count` decides between the rows and the text for an empty queue, and the rows themselves
    // come from `sales`.
    findById('syncSalesList')?.replaceChildren(...(count > 0 ? sales.map(makeSaleRow) : [emptyText]));
    setShown('syncSalesHint', count > 0);
    setText('syncSetAsideCount', set_aside);
    setShown('syncSetAside', set_aside > 0);
  } catch (error) {
    console.error('Очередь продаж не прочитана:', error);
  }
}

/**
 * Builds one row of the list. A sale without a receipt number is named by its id, or by its local
 * id if it has none: id 17 gives "OFFLINE-17". The date is cut to day and month, as in "12.03",
 * and a time that can't be read leaves the field empty.
 */
function makeSaleRow(sale: UnsyncedSale): HTMLElement {
  const createdAt = toSyncDate(sale.created_at);
  const row = makeElement(
    'div',
    { className: 'sync-sale' },
    makeElement('b', {}, sale.receipt_number || `OFFLINE-${sale.id ?? sale.local_id}`),
    makeElement(
      'time',
      {},
      createdAt ? `${formatDateTime(createdAt).slice(0, 5)}, ${formatClockTime(createdAt)}` : '',
    ),
    makeElement('span', {}, sale.payment_method === 'cash' ? 'Наличные' : 'Карта'),
    makeElement('b', { className: 'sync-sum' }, formatTenge(sale.total)),
  );
  if (!sale.reject_reason) return row;
  // The age is an empty text if the time of the rejection can't be read. Then the `&&` below adds
  // nothing, so no separator is left at the end. For a rejection five minutes ago it adds " · 5
  // мин".
  const age = _syncRejectAge(sale.rejected_at);
  const why = `Сервер не принял: ${sale.reject_reason.slice(0, MAX_REASON_LENGTH)}${age && ` · ${age}`}`;
  row.append(makeElement('p', {}, smallIcon('triangle-alert'), why));
  return row;
}

/**
 * Uploads the queue, then reads everything that depends on it again: the list, the badge on the
 * tile and the status of unsent sales. This also happens after an answer without success, since
 * only a thrown error skips it.
 */
export async function forceSyncSales(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.syncOfflineSales || isUploading) return;
  isUploading = true;
  setButtonEnabled('forceSyncSalesBtn', false);
  showToast('Синхронизация...');
  try {
    showUploadResult(await host.syncOfflineSales());
    // `isUploading` is still true here, so this loading leaves the button disabled until the
    // `finally` block.
    await loadSyncSalesData();
    await updateSyncSalesBadge();
    updateUnsyncedStatus();
  } catch (error) {
    console.error('Синхронизация продаж:', error);
    showToast('Ошибка синхронизации', 'error');
  } finally {
    isUploading = false;
    setButtonEnabled('forceSyncSalesBtn', true);
  }
}

/**
 * Shows one message, for the first case that applies. With 3 sales synced and 1 error, it reports
 * the 3 sales. The error text appears only if nothing was synced.
 */
function showUploadResult({ success, error, synced, errors, errorDetails }: SyncResult): void {
  if (!success) showToast(error || 'Ошибка синхронизации', 'error');
  else if (synced) showToast(`Синхронизировано продаж: ${synced}`);
  else if (errors) {
    // The message has room for the first error only, so the console gets all the details.
    const first = errorDetails?.[0] as { error?: string } | undefined;
    showToast(`Ошибка: ${first?.error || 'Ошибка на сервере'}`, 'error');
    console.error('Сервер не принял продажи:', errorDetails);
  } else showToast('Нет продаж для синхронизации');
}
