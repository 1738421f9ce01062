/** Updates the texts on the two tiles that open the sync windows. */
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { formatNumber } from '../../../lib/format.ts';
import { formatRelativeTime, getSyncStatusColor, lastCheckTime } from './times.ts';

const REFRESH_MS = 30_000;

/**
 * One timer serves both the window of extra functions and the product window.
 */
let refreshTimer: ReturnType<typeof setInterval> | undefined;

/**
 * Without an answer the badge stays as it was. With a count of 0 it is hidden, and its old number
 * doesn't matter.
 */
export async function updateSyncSalesBadge(): Promise<void> {
  try {
    const answer = await window.DesktopBridge?.getUnsyncedCount?.();
    if (!answer) return;
    if (answer.count > 0) setText('syncSalesBadge', answer.count);
    setShown('syncSalesBadge', answer.count > 0);
  } catch (error) {
    console.error('Счётчик очереди продаж:', error);
  }
}

export async function updateSyncProductsTime(): Promise<void> {
  try {
    const info = await window.DesktopBridge?.getDbInfo?.();
    if (!info) return;
    const checked = lastCheckTime(info);
    // Being offline hides the age and makes the dot red. Online, a check 12 minutes ago gives "12
    // мин назад" and yellow, and no known check gives "Запуск…" and red.
    const state = !info.isOnline ? 'Оффлайн' : checked ? formatRelativeTime(checked) : 'Запуск…';
    setText('syncProductsTime', `${state} · ${formatNumber(info.productsCount ?? 0)} тов.`);
    findById('syncProductsDot')?.setAttribute(
      'data-color',
      info.isOnline ? getSyncStatusColor(checked) : 'red',
    );
  } catch (error) {
    console.error('Состояние базы товаров:', error);
    setText('syncProductsTime', '—');
  }
}

export function startSyncProductsTimer(): void {
  // Stops the previous interval first. Otherwise its id would be overwritten, and it could never
  // be cleared.
  stopSyncProductsTimer();
  refreshTimer = setInterval(updateSyncProductsTime, REFRESH_MS);
}

export function stopSyncProductsTimer(): void {
  // Harmless if no timer runs, so a window may be closed twice.
  clearInterval(refreshTimer);
}
