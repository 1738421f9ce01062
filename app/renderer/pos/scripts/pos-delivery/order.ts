/** Requests for orders. The server keeps the orders, and decides about each of their steps. */
import type { PaperOrder } from '../../../../receipts/courier.ts';
import { askServer, type Reply, type RequestOptions } from '../../lib/server.ts';
import { isUnanswered } from '../../lib/unanswered-requests.ts';
import { showToast } from '../pos-core/index.ts';

export interface DeliveryOrder extends PaperOrder {
  id: number;
  status: string;
  items_count?: number;
}

export const NO_CONNECTION_TEXT = 'Ошибка соединения';
/** Long, because a payment waits for the fiscal operator. After this time a request counts as unanswered. */
export const ANSWER_TIMEOUT_MS = 30_000;
const READ_TIMEOUT_MS = 5000;

export const isOrderPaid = (order?: DeliveryOrder | null) => order?.payment_status === 'paid';

export function askDeliveryServer<Fields = object>(
  path: string,
  options?: RequestOptions,
): Promise<Reply<Fields>> {
  return askServer<Fields>(`/api/pos/delivery/${path}`, { timeoutMs: ANSWER_TIMEOUT_MS, ...options });
}

export function showReplyError(reply: Reply, defaultText = 'Ошибка'): void {
  showToast(isUnanswered(reply) ? NO_CONNECTION_TEXT : reply.answer.error || defaultText, 'error');
}

/** The current state of an order, because the list can be old. Null if it can't be read. */
export async function fetchOrder(id: number, timeoutMs = READ_TIMEOUT_MS): Promise<DeliveryOrder | null> {
  const { answer } = await askDeliveryServer<{ order: DeliveryOrder }>(String(id), { timeoutMs });
  return (answer.success && answer.order) || null;
}
