import type { PaperSale } from '../../../../../receipts/sale.ts';
import { askServer } from '../../../lib/server.ts';
import type { DeliveryOrder } from '../order.ts';

const READ_MS = 5000;

/** As far as the history of the own shift tells. */
export async function hasRefund({ receipt_number: number }: DeliveryOrder): Promise<boolean> {
  const { answer } = await askServer<{ sales: { receipt_number?: string | number; has_refund?: boolean }[] }>(
    `/api/pos/history?page=1&page_size=20&q=${encodeURIComponent(number ?? '')}`,
    { timeoutMs: READ_MS },
  );
  return Boolean(
    answer.sales?.some((sale) => sale.has_refund && String(sale.receipt_number) === String(number)),
  );
}

/**
 * The receipt of an order that was paid a moment ago: the order knows only its number. The history is that of the own
 * shift, so what it lacks was paid elsewhere. Null when it can't be had.
 */
export async function findReceipt({
  receipt_number,
}: DeliveryOrder): Promise<PaperSale | 'elsewhere' | null> {
  const { answer } = await askServer<{ sales: { id: number; receipt_number?: string | number }[] }>(
    `/api/pos/history?page=1&page_size=20&_t=${Date.now()}`,
    { timeoutMs: READ_MS },
  );
  const row = answer.sales?.find((sale) => String(sale.receipt_number) === String(receipt_number));
  if (!row) return answer.sales && receipt_number ? 'elsewhere' : null;
  const path = `/api/pos/sale/${encodeURIComponent(row.id)}`;
  return (await askServer<{ sale: PaperSale }>(path, { timeoutMs: READ_MS })).answer.sale ?? null;
}
