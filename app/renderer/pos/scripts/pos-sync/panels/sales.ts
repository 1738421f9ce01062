/** The sales that wait on this computer, and why the server does not take some of them. */
import type { SyncResult } from '../../../../../records/result.ts';
import type { UnsyncedSale } from '../../../../../records/sale.ts';
import { make } from '../../../../lib/elements.ts';
import { tenge } from '../../../lib/amounts.ts';
import { isDesktop } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { clock, formatDateTime } from '../../../lib/format.ts';
import { smallIcon } from '../../../lib/parts.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { showToast, updateUnsyncedStatus } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../extra-functions.ts';
import { enable, showLink } from './link.ts';
import { updateSyncSalesBadge } from './tiles.ts';
import { _syncRejectAge, toSyncDate } from './times.ts';

const REASON_LENGTH = 200;

let isSending = false;

defineWindow('syncSalesModal', { close: closeSyncSalesModal, closesBeside: true });
window.DesktopBridge?.onOnlineStatusChanged?.(() => isOpen('syncSalesModal') && loadSyncSalesData());

export async function openSyncSalesModal(): Promise<void> {
  if (!isDesktop()) return showToast('Функция доступна только в приложении', 'error');
  closeExtraFunctionsModal();
  showWindow('syncSalesModal');
  await loadSyncSalesData();
}

export function closeSyncSalesModal(): void {
  dropFocus();
  showWindow('syncSalesModal', false);
}

export async function loadSyncSalesData(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getOnlineStatus || !host.getUnsyncedSales) return;
  try {
    showLink('syncSalesLink', 'forceSyncSalesBtn', (await host.getOnlineStatus()).online, isSending);
    const { success, error, sales = [], count = 0, set_aside = 0 } = await host.getUnsyncedSales();
    // A queue that can't be read is not an empty one.
    if (success === false) throw new Error(error);
    setText('syncSalesCount', count);
    const none = make('p', { className: 'sync-empty' }, 'Нет продаж в очереди');
    find('syncSalesList')?.replaceChildren(...(count > 0 ? sales.map(saleRow) : [none]));
    setShown('syncSalesHint', count > 0);
    setText('syncSetAsideCount', set_aside);
    setShown('syncSetAside', set_aside > 0);
  } catch (error) {
    console.error('Очередь продаж не прочитана:', error);
  }
}

function saleRow(sale: UnsyncedSale): HTMLElement {
  const made = toSyncDate(sale.created_at);
  const row = make(
    'div',
    { className: 'sync-sale' },
    make('b', {}, sale.receipt_number || `OFFLINE-${sale.id ?? sale.local_id}`),
    make('time', {}, made ? `${formatDateTime(made).slice(0, 5)}, ${clock(made)}` : ''),
    make('span', {}, sale.payment_method === 'cash' ? 'Наличные' : 'Карта'),
    make('b', { className: 'sync-sum' }, tenge(sale.total)),
  );
  if (!sale.reject_reason) return row;
  const age = _syncRejectAge(sale.rejected_at);
  const why = `Сервер не принял: ${sale.reject_reason.slice(0, REASON_LENGTH)}${age && ` · ${age}`}`;
  row.append(make('p', {}, smallIcon('triangle-alert'), why));
  return row;
}

export async function forceSyncSales(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.syncOfflineSales || isSending) return;
  isSending = true;
  enable('forceSyncSalesBtn', false);
  showToast('Синхронизация...');
  try {
    tellOutcome(await host.syncOfflineSales());
    await loadSyncSalesData();
    await updateSyncSalesBadge();
    updateUnsyncedStatus();
  } catch (error) {
    console.error('Синхронизация продаж:', error);
    showToast('Ошибка синхронизации', 'error');
  } finally {
    isSending = false;
    enable('forceSyncSalesBtn', true);
  }
}

function tellOutcome({ success, error, synced, errors, errorDetails }: SyncResult): void {
  if (!success) showToast(error || 'Ошибка синхронизации', 'error');
  else if (synced) showToast(`Синхронизировано продаж: ${synced}`);
  else if (errors) {
    const first = errorDetails?.[0] as { error?: string } | undefined;
    showToast(`Ошибка: ${first?.error || 'Ошибка на сервере'}`, 'error');
    console.error('Сервер не принял продажи:', errorDetails);
  } else showToast('Нет продаж для синхронизации');
}
