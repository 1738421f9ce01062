/** An order lives on the shop server, which decides every step of it. */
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
/** A payment waits for the fiscal operator. What is still silent after this counts as unanswered. */
export const ANSWER_TIMEOUT_MS = 30_000;
const READ_TIMEOUT_MS = 5000;

export const isOrderPaid = (order?: DeliveryOrder | null) => order?.payment_status === 'paid';

export function askDeliveryServer<Fields = object>(
  path: string,
  question?: RequestOptions,
): Promise<Reply<Fields>> {
  return askServer<Fields>(`/api/pos/delivery/${path}`, { timeoutMs: ANSWER_TIMEOUT_MS, ...question });
}

export function showReplyError(reply: Reply, defaultText = 'Ошибка'): void {
  showToast(isUnanswered(reply) ? NO_CONNECTION_TEXT : reply.answer.error || defaultText, 'error');
}

/** The order as it stands now, whatever the list says; null when that can't be learnt. */
export async function fetchOrder(id: number, timeoutMs = READ_TIMEOUT_MS): Promise<DeliveryOrder | null> {
  const { answer } = await askDeliveryServer<{ order: DeliveryOrder }>(String(id), { timeoutMs });
  return (answer.success && answer.order) || null;
}
