import type { PaperSale } from '../../../../../receipts/sale.ts';
import { localDay } from '../../../lib/format.ts';
import { findRefundIn, readLocalRefunds } from '../../../lib/local-refunds.ts';
import { askServer } from '../../../lib/server.ts';
import type { HistorySale } from '../../pos-history/records.ts';
import type { DeliveryOrder } from '../order.ts';

const READ_TIMEOUT_MS = 5000;

interface HistoryRow {
  id: number;
  receipt_number?: string | number;
  has_refund?: boolean;
}

/**
 * `elsewhere` means that the history lacks the order's receipt: without a date in the query, it contains only
 * the cashier's own shift. Null if the history can't be read, or if the order has no receipt.
 */
async function findHistoryRow(
  { receipt_number }: DeliveryOrder,
  query: string,
): Promise<HistoryRow | 'elsewhere' | null> {
  // Without this, a repayment would match, because it has no receipt number either.
  if (!receipt_number) return null;
  const { answer } = await askServer<{ sales: HistoryRow[] }>(
    `/api/pos/history?page=1&page_size=20&${query}`,
    {
      timeoutMs: READ_TIMEOUT_MS,
    },
  );
  const row = answer.sales?.find((sale) => String(sale.receipt_number) === String(receipt_number));
  return row ?? (answer.sales ? 'elsewhere' : null);
}

/** The refund of an order, or null. `total` is missing if it can't be read. */
export async function findRefundOfOrder(order: DeliveryOrder): Promise<{ total?: unknown } | null> {
  const number = String(order.receipt_number ?? '');
  const query = `q=${encodeURIComponent(number)}`;
  let row = await findHistoryRow(order, query);
  // Search the other shifts of today, too.
  if (row === 'elsewhere') row = await findHistoryRow(order, `${query}&date=${localDay(new Date())}`);
  const sale = row === 'elsewhere' ? null : row;
  const localRefund = findRefundIn(await readLocalRefunds(), { serverId: sale?.id, number });
  if (localRefund) return { total: localRefund.total };
  return sale?.has_refund ? { total: (await fetchSale(sale))?.refund_amount } : null;
}

/**
 * The sale of an order that was just paid. `elsewhere` if it is not in the cashier's own shift, null if it
 * can't be read.
 */
export async function findSaleOfOrder(order: DeliveryOrder): Promise<PaperSale | 'elsewhere' | null> {
  const row = await findHistoryRow(order, `_t=${Date.now()}`);
  if (!row || row === 'elsewhere') return row;
  return fetchSale(row);
}

async function fetchSale({ id }: HistoryRow): Promise<HistorySale | null> {
  const path = `/api/pos/sale/${encodeURIComponent(id)}`;
  return (await askServer<{ sale: HistorySale }>(path, { timeoutMs: READ_TIMEOUT_MS })).answer.sale ?? null;
}
