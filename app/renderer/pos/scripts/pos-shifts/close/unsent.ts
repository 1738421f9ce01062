/** What this computer still owes the server must be there before the shift's sums are final. */
import { isDesktop } from '../../../lib/context.ts';
import { showToast } from '../../pos-core/index.ts';

export async function isEverythingSent(): Promise<boolean> {
  const host = window.DesktopBridge;
  try {
    await host?.forceSyncAll?.();
  } catch (error) {
    console.error('Отправка перед закрытием смены:', error);
  }
  const { sales, refunds } = await countUnsent();
  if (sales + refunds === 0) return true;
  const parts = [sales && `продаж: ${sales}`, refunds && `возвратов: ${refunds}`].filter(Boolean);
  const text = `Есть несинхронизированные данные: ${parts.join(', ')}. Дождитесь синхронизации.`;
  showToast(text, 'warning', 6000);
  return false;
}

/** Only sales and refunds change the sums of a shift. When they can't be counted, the server is the last guard. */
export async function countUnsent(): Promise<{ sales: number; refunds: number }> {
  try {
    const counts = await window.DesktopBridge?.getAllUnsyncedCounts?.();
    return { sales: counts?.sales || 0, refunds: counts?.refunds || 0 };
  } catch (error) {
    console.error('Неотправленные записи не сосчитаны:', error);
    return { sales: 0, refunds: 0 };
  }
}

/** Held receipts that were sold on this computer still lie on the server: they must go first. */
export async function _flushPendingBeforeClose(): Promise<void> {
  if (!isDesktop() || !window.flushPendingTombstones) return;
  try {
    await window.flushPendingTombstones('close_shift');
    await window.loadPendingReceipts?.();
  } catch (error) {
    console.error('Отложки перед закрытием смены:', error);
  }
}
