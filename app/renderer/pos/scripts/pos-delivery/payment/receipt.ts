import type { PaperSale } from '../../../../../receipts/sale.ts';
import { askServer } from '../../../lib/server.ts';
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

/** As far as that history tells. */
export async function hasRefund(order: DeliveryOrder): Promise<boolean> {
  const row = await rowOf(order, `q=${encodeURIComponent(order.receipt_number ?? '')}`);
  return row !== 'elsewhere' && Boolean(row?.has_refund);
}

/** The receipt of an order that was paid a moment ago: the order knows only its number. */
export async function findReceipt(order: DeliveryOrder): Promise<PaperSale | 'elsewhere' | null> {
  const row = await rowOf(order, `_t=${Date.now()}`);
  if (!row || row === 'elsewhere') return row;
  const path = `/api/pos/sale/${encodeURIComponent(row.id)}`;
  return (await askServer<{ sale: PaperSale }>(path, { timeoutMs: READ_MS })).answer.sale ?? null;
}
