/** What this computer still owes the server must be there before the shift's sums are final. */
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
 * Before sums of the shift that are only looked at. The stock that goes along with everything would take longer than the
 * money; refunds alone have no other way.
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

/** Tells her what is missing. */
async function checkNothingIsUnsent(): Promise<boolean> {
  const unsent = await countUnsentRecords();
  endToasts('unsent');
  if (warnOfUnsentRecords(unsent)) return false;
  // No waiting brings these up, and the shift must close.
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
 * Of the shift, and of a day: after a morning without a line the server's shift is younger than its sales. Each is in a
 * list, with the reason.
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
  /** Repayments that the shift needn't wait for, each by its customer and sum. */
  stuck: string[];
  /** Why the server will never take one of the sales as it is. */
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

/** Only money changes the sums of a shift. When it can't be counted, the server is the last guard. */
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
  // What the shop refuses by name rests for an hour: until then only a press sends it again.
  const nextAttemptText = refusedSale.refused
    ? 'Чтобы закрыть смену, повторите через полминуты: после трёх отказов она закроется и без него'
    : 'Касса пробует снова, самое большее полчаса';
  return `Сервер не принял чек ${refusedSale.receipt_number}: ${refusedSale.reject_reason}\n${nextAttemptText}`;
}

const readUnsentSales = async () =>
  (await window.DesktopBridge?.getUnsyncedSales?.().catch(() => undefined))?.sales;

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
