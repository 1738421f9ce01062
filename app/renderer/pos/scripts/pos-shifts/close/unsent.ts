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
  await window.repeatDebtRequests?.();
  const unsent = await countUnsent();
  if (warnedOfUnsent(unsent)) return false;
  // No waiting brings these up, and the shift must close.
  if (unsent.refused > 0) {
    const text = `Сервер не принял погашений долга: ${unsent.refused}. В отчёте смены их не будет — сообщите администратору.`;
    showToast(text, 'warning', 10_000);
  }
  return true;
}

type Unsent = Record<'sales' | 'refunds' | 'repayments' | 'refused', number>;

export function warnedOfUnsent({ sales, refunds, repayments }: Unsent): boolean {
  const parts = [
    sales && `продаж: ${sales}`,
    refunds && `возвратов: ${refunds}`,
    repayments && `погашений долга: ${repayments}`,
  ].filter(Boolean);
  const text = `Есть несинхронизированные данные: ${parts.join(', ')}. Дождитесь синхронизации.`;
  if (parts.length > 0) showToast(text, 'warning', 6000);
  return parts.length > 0;
}

/** Only money changes the sums of a shift. When it can't be counted, the server is the last guard. */
export async function countUnsent(): Promise<Unsent> {
  const { waiting = 0, refused = 0 } = (await window.countUnsettledRepayments?.()) ?? {};
  const counts = await window.DesktopBridge?.getAllUnsyncedCounts?.().catch((error) =>
    console.error('Неотправленные записи не сосчитаны:', error),
  );
  return { sales: counts?.sales || 0, refunds: counts?.refunds || 0, repayments: waiting, refused };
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
