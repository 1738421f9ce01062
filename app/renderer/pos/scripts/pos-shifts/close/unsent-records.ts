/** Sends the unsent records before a shift closes. Otherwise the final sums of the shift would lack them. */
import type { RefundRecord, UnsyncedSale } from '../../../../../records/sale.ts';
import { amountOrZero, formatTenge } from '../../../lib/amounts.ts';
import { isDesktop } from '../../../lib/context.ts';
import { readLocalRefunds } from '../../../lib/local-refunds.ts';
import { endToasts, showToast } from '../../pos-core/index.ts';
import { runHostStep } from '../host-step.ts';

const DAY_MS = 24 * 3_600_000;

export async function uploadEverything(): Promise<boolean> {
  const host = window.DesktopBridge;
  try {
    await host?.forceSyncAll?.();
  } catch (error) {
    console.error('Отправка перед закрытием смены:', error);
  }
  await window.repeatDebtRequests?.();
  return checkNothingIsUnsent();
}

/**
 * Sends the money records before the till shows the sums of the open shift. `forceSyncAll` takes longer,
 * because it also loads the stock, but refunds have no other request.
 */
export async function uploadMoneyRecords(): Promise<void> {
  const { sales, refunds, repayments } = await countUnsentRecords();
  if (refunds > 0) await runHostStep('forceSyncAll');
  else if (sales + repayments > 0) {
    await runHostStep('syncOfflineSales');
    await runHostStep('syncDebtPayments');
  }
  await checkNothingIsUnsent();
}

/** Tells the cashier what the server lacks. Returns false when the shift has to wait for it. */
async function checkNothingIsUnsent(): Promise<boolean> {
  const unsent = await countUnsentRecords();
  endToasts('unsent');
  if (warnOfUnsentRecords(unsent)) return false;
  // Waiting doesn't help stuck records, and the shift must close. So the cashier only gets a notice.
  const stuck = [
    stuckRecordsText('продажи', (await readUnsentSales()) ?? []),
    stuckRecordsText('возвраты', await readLocalRefunds()),
    unsent.stuck.length > 0 && `погашения долга: ${unsent.stuck.join(', ')}`,
  ].filter(Boolean);
  if (stuck.length > 0) {
    const text = `Сервер не подтвердил ${stuck.join('; ')}. В отчёте смены их может не быть — сообщите администратору.`;
    showToast(text, 'warning', 10_000, 'unsent');
  }
  return true;
}

/**
 * Counts the stuck records since the shift was opened, but at least those of the last 24 hours: after a
 * morning without a connection, the shift on the server begins later than its first sales.
 */
function stuckRecordsText(recordsName: string, records: (UnsyncedSale | RefundRecord)[]): string | false {
  const since = Math.min(Date.now() - DAY_MS, Date.parse(currentShift?.opened_at ?? '') || Infinity);
  const stuck = records.filter(
    ({ rejected_for_good, synced, created_at }) =>
      rejected_for_good && !synced && !(Date.parse(String(created_at)) < since),
  );
  const sum = stuck.reduce((all, { total }) => all + amountOrZero(total), 0);
  return stuck.length > 0 && `${recordsName}: ${stuck.length} на ${formatTenge(sum)}`;
}

interface UnsentCounts extends Record<'sales' | 'refunds' | 'repayments', number> {
  /** The repayments for which the shift doesn't have to wait, each with its customer and amount. */
  stuck: string[];
  /** Why the server has not booked one of the sales, and when the till tries again. */
  refusal?: string;
}

export function warnOfUnsentRecords({ sales, refunds, repayments, refusal }: UnsentCounts): boolean {
  const parts = [
    sales && `продаж: ${sales}`,
    refunds && `возвратов: ${refunds}`,
    repayments && `погашений долга: ${repayments}`,
  ].filter(Boolean);
  const text = `Есть несинхронизированные данные: ${parts.join(', ')}. ${refusal ?? 'Дождитесь синхронизации.'}`;
  if (parts.length > 0) showToast(text, 'warning', refusal ? 10_000 : 6000, 'unsent');
  return parts.length > 0;
}

/**
 * Counts only money records, because nothing else changes the sums of a shift. If they can't be counted, only
 * the server can still refuse to close the shift.
 */
export async function countUnsentRecords(): Promise<UnsentCounts> {
  const { waiting = 0, stuck = [] } = (await window.countUnsettledRepayments?.()) ?? {};
  const counts = await window.DesktopBridge?.getAllUnsyncedCounts?.().catch((error) =>
    console.error('Неотправленные записи не сосчитаны:', error),
  );
  const sales = counts?.sales || 0;
  const refusal = sales > 0 ? await findRefusedSaleText() : undefined;
  return { sales, refunds: counts?.refunds || 0, repayments: waiting, stuck, refusal };
}

async function findRefusedSaleText(): Promise<string | undefined> {
  const sales = await readUnsentSales();
  const refusedSale = sales?.find(
    ({ reject_reason, rejected_for_good }) => reject_reason && !rejected_for_good,
  );
  if (!refusedSale) return undefined;
  // The till repeats a refused sale after an hour, or immediately when the cashier closes the shift again.
  const nextAttemptText = refusedSale.refused
    ? 'Чтобы закрыть смену, повторите через полминуты: после трёх отказов она закроется и без него'
    : 'Касса пробует снова, самое большее полчаса';
  return `Сервер не принял чек ${refusedSale.receipt_number}: ${refusedSale.reject_reason}\n${nextAttemptText}`;
}

const readUnsentSales = async () =>
  (await window.DesktopBridge?.getUnsyncedSales?.().catch(() => undefined))?.sales;

/**
 * Parked receipts that were sold on this till may still be on the server. They must be deleted there first.
 */
export async function _flushPendingBeforeClose(): Promise<void> {
  if (!isDesktop() || !window.flushPendingTombstones) return;
  try {
    await window.flushPendingTombstones('close_shift');
    await window.loadPendingReceipts?.();
  } catch (error) {
    console.error('Отложки перед закрытием смены:', error);
  }
}
