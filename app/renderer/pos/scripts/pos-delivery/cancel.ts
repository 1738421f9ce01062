/*
 * Asks for the reason of a cancellation and warns when the customer has already paid. The window
 * opens at once with what the list knows, while the submit key is held until the order has been
 * read again. For a paid order the refund decides which sum the text names. The id set at opening
 * is what the submit cancels, and closing forgets it.
 */
import { amountOf, tenge } from '../../lib/amounts.ts';
import { setEnabled, setShown, setText } from '../../lib/dom.ts';
import { closeShownKeyboard, fieldText, setFieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { latestOnly } from '../../lib/latest.ts';
import { markActive } from '../../lib/parts.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { listedOrder } from './list.ts';
import { type DeliveryOrder, isPaid, readOrder } from './order.ts';
import { refundOfOrder } from './payment/receipt.ts';
import { refusedWhilePaying } from './payment/under-way.ts';
import { takeStep } from './steps.ts';

const GIVE_BACK = 'Деньги клиенту нужно вернуть отдельно.';

let orderId: number | undefined;
/**
 * Gives each opening its own check, so a slow answer for one order isn't drawn over the next.
 */
const ask = latestOnly();

defineWindow('deliveryCancelModal', { close: closeDeliveryCancelModal });

/** The order may have been paid since the list came: the main key waits until that is known. */
export async function cancelDeliveryOrder(id: number): Promise<void> {
  if (refusedWhilePaying(id)) return;
  const isLatest = ask();
  // Used until the order has been read, and kept if reading it fails.
  const wasPaid = isPaid(listedOrder(id));
  orderId = id;
  setDeliveryCancelReason('');
  setShown('deliveryCancelPaidWarning', wasPaid);
  setText('deliveryCancelMoney', GIVE_BACK);
  setShown('deliveryCancelUnknownWarning', false);
  holdMainKey(true);
  dropFocus();
  showWindow('deliveryCancelModal');

  const order = await readOrder(id);
  // False for an unpaid order, so the text set at opening isn't replaced.
  const money = isPaid(order) && (await moneyLeft(order!));
  // Comes after the last wait and before the first change of the window: from here on nothing can
  // come in between.
  if (!isLatest()) return;
  // A freshly read order overrules the list in both directions, for example when the payment was
  // refunded or made since.
  setShown('deliveryCancelPaidWarning', order ? isPaid(order) : wasPaid);
  if (money) setText('deliveryCancelMoney', money);
  // Shown when the order couldn't be read and the list didn't call it paid, so a payment may be
  // unknown to the till.
  setShown('deliveryCancelUnknownWarning', !order && !wasPaid);
  // Released after a failed reading too. The warning above then stands in for the answer.
  holdMainKey(false);
}

/** A receipt is refunded only once, and never with what the delivery cost. */
async function moneyLeft(order: DeliveryOrder): Promise<string> {
  const refund = await refundOfOrder(order);
  if (!refund) return GIVE_BACK;
  // If 3500 was due and 3000 was refunded, 500 is left. A refund without a total is taken as the
  // full amount, which leaves 0 and ends at the next line.
  const left = amountOf(order.total_amount) - amountOf(refund.total ?? order.total_amount);
  if (left <= 0) return 'Возврат по чеку уже оформлен.';
  return `По чеку уже возвращено ${tenge(refund.total)}. Остальные ${tenge(left)} верните отдельно, если ещё не вернули: наличные — через «Внос / Вынос».`;
}

function holdMainKey(isHeld: boolean): void {
  setEnabled('deliveryCancelSubmitBtn', !isHeld, 'Проверяем, оплачен ли заказ');
}

/**
 * Called with an empty text at opening, which clears the field and leaves no labelled chip marked.
 */
export function setDeliveryCancelReason(reason: string): void {
  setFieldText('deliveryCancelReason', reason);
  markActive('.dlv-reason-chip', (chip) => chip.textContent === reason);
}

export async function submitDeliveryCancel(): Promise<void> {
  // Must be copied before the window closes, since closing sets the shared id to undefined.
  const id = orderId;
  const reason = fieldText('deliveryCancelReason').trim();
  closeDeliveryCancelModal();
  // The reason may be empty: it is passed on as it is.
  if (id !== undefined)
    await takeStep(id, 'cancel', 'Заказ отменён. Остатки возвращены на склад', { reason });
}

/**
 * Forgetting the id here keeps a later submit from cancelling the order of a closed window.
 */
export function closeDeliveryCancelModal(): void {
  closeShownKeyboard();
  dropFocus();
  showWindow('deliveryCancelModal', false);
  orderId = undefined;
}
