/** An order lives on the shop server, which decides every step of it. */
import type { PaperOrder } from '../../../../receipts/courier.ts';
import { askServer, type Question, type Reply } from '../../lib/server.ts';
import { isUnanswered } from '../../lib/unanswered.ts';
import { showToast } from '../pos-core/index.ts';

export interface DeliveryOrder extends PaperOrder {
  id: number;
  status: string;
  items_count?: number;
}

export const NO_LINK = 'Ошибка соединения';
/** A payment waits for the fiscal operator. What is still silent after this counts as unanswered. */
export const WAIT_MS = 30_000;
const READ_MS = 5000;

export const isPaid = (order?: DeliveryOrder | null) => order?.payment_status === 'paid';

export function askDelivery<Fields = object>(path: string, question?: Question): Promise<Reply<Fields>> {
  return askServer<Fields>(`/api/pos/delivery/${path}`, { timeoutMs: WAIT_MS, ...question });
}

export function complain(reply: Reply, unexplained = 'Ошибка'): void {
  showToast(isUnanswered(reply) ? NO_LINK : reply.answer.error || unexplained, 'error');
}

/** The order as it stands now, whatever the list says; null when that can't be learnt. */
export async function readOrder(id: number, timeoutMs = READ_MS): Promise<DeliveryOrder | null> {
  const { answer } = await askDelivery<{ order: DeliveryOrder }>(String(id), { timeoutMs });
  return (answer.success && answer.order) || null;
}
