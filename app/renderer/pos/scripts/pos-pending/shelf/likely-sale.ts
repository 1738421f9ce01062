import type { HeldReceipt } from '../../../../../records/sale.ts';
import { formatClockTime, formatDateTime, localDay } from '../../../lib/format.ts';
import type { LikelySale, ParkedStore } from './parked-store.ts';

const LATEST_SALES = 150;

/**
 * Finds a sale on this till that names the parked receipt or its chain. A receipt that is restored and parked
 * again keeps its chain. The goods are not compared.
 */
export async function _findLocalSaleMatchingPending(
  { host }: ParkedStore,
  row: HeldReceipt,
): Promise<LikelySale | null> {
  const { receipt_number: number, chain_id: chain } = row;
  const history = await host?.getOfflineSalesHistory?.(LATEST_SALES).catch(() => undefined);
  const sale = history?.sales?.find(
    (sale) =>
      ((number && sale.source_pending_receipt === number) || (chain && sale.source_chain_id === chain)) &&
      // A sale that is older than the parked receipt was another purchase of the same chain.
      !(Date.parse(sale.created_at ?? '') <= Date.parse(row.created_at ?? '')),
  );
  if (!sale) return null;
  const { receipt_number, total, created_at } = sale;
  const time = _pendingSoldTime(created_at);
  return { receipt_number: String(receipt_number), total_amount: Number(total), time };
}

/** "14:05" today, else "21.12 14:05". */
function _pendingSoldTime(value: string | undefined): string {
  const date = new Date(value ?? '');
  if (Number.isNaN(date.getTime())) return '';
  const isToday = localDay(date) === localDay(new Date());
  return isToday ? formatClockTime(date) : `${formatDateTime(date).slice(0, 5)} ${formatClockTime(date)}`;
}
