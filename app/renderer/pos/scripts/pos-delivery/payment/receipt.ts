import type { PaperSale } from '../../../../../receipts/sale.ts';
import { localDay } from '../../../lib/format.ts';
import { readLocalRefunds, refundOf } from '../../../lib/refunded.ts';
import { askServer } from '../../../lib/server.ts';
import type { HistorySale } from '../../pos-history/records.ts';
import type { DeliveryOrder } from '../order.ts';

const READ_MS = 5000;

interface Row {
  id: number;
  receipt_number?: string | number;
  has_refund?: boolean;
}

/** The history is that of the own shift, so what it lacks was paid elsewhere. Null when it can't be had. */
async function rowOf({ receipt_number }: DeliveryOrder, query: string): Promise<Row | 'elsewhere' | null> {
  const { answer } = await askServer<{ sales: Row[] }>(`/api/pos/history?page=1&page_size=20&${query}`, {
    timeoutMs: READ_MS,
  });
  const row = answer.sales?.find((sale) => String(sale.receipt_number) === String(receipt_number));
  return row ?? (answer.sales && receipt_number ? 'elsewhere' : null);
}

/** What has gone back for an order, without its sum where that can't be read. */
export async function refundOfOrder(order: DeliveryOrder): Promise<{ total?: unknown } | null> {
  const number = String(order.receipt_number ?? '');
  const query = `q=${encodeURIComponent(number)}`;
  let row = await rowOf(order, query);
  // The other shifts of today, too.
  if (row === 'elsewhere') row = await rowOf(order, `${query}&date=${localDay(new Date())}`);
  const sale = row === 'elsewhere' ? null : row;
  const own = refundOf(await readLocalRefunds(), { serverId: sale?.id, number });
  if (own) return { total: own.total };
  return sale?.has_refund ? { total: (await readSale(sale))?.refund_amount } : null;
}

/** The receipt of an order that was paid a moment ago: the order knows only its number. */
export async function findReceipt(order: DeliveryOrder): Promise<PaperSale | 'elsewhere' | null> {
  const row = await rowOf(order, `_t=${Date.now()}`);
  if (!row || row === 'elsewhere') return row;
  return readSale(row);
}

async function readSale({ id }: Row): Promise<HistorySale | null> {
  const path = `/api/pos/sale/${encodeURIComponent(id)}`;
  return (await askServer<{ sale: HistorySale }>(path, { timeoutMs: READ_MS })).answer.sale ?? null;
}
