import { find } from '../../../lib/dom.ts';
import { closeShownKeyboard } from '../../../lib/fields.ts';
import type { Reply } from '../../../lib/server.ts';
import { openWindows } from '../../../lib/windows.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { askDelivery, complain, isUnanswered, tenge } from '../order.ts';
import { openDeliveryPayment } from '../payment/window.ts';
import { startCookingOrder } from '../steps.ts';
import { switchDeliveryView } from '../window.ts';
import { lineTotal } from './draft.ts';
import {
  drawUnansweredNote,
  type Form,
  keepFormOnce,
  readForm,
  type SentOrder,
  setUnansweredOrder,
  unansweredOrder,
} from './form.ts';
import { showDeliveryPart } from './recipient.ts';

interface Created {
  order_id: number;
  order_number: string;
  total: number;
  code: string;
  items: { name: string; available: number; unit: string; requested: number }[];
}

let _deliveryClientToken: string | undefined;
let _deliveryCreateInflight = false;

export async function submitDeliveryOrder(startsCooking = false): Promise<void> {
  const order = await create();
  if (!order) return;
  showToast(`Заказ ${order.order_number} создан на ${tenge(order.total)}`);
  if (startsCooking) startCookingOrder(order.order_id, true);
  await switchDeliveryView('list');
}

export async function submitDeliveryOrderAndPay(): Promise<void> {
  const order = await create();
  if (!order) return;
  showToast(`Заказ ${order.order_number} создан, открываю оплату...`);
  await switchDeliveryView('list');
  // While the list was on its way the cashier may have turned to another order, or another customer.
  if (openWindows().at(-1)?.id === 'deliveryModal') openDeliveryPayment(order.order_id, Number(order.total));
}

/** Answers the order when it is the one that the form shows. An unanswered request goes first, word for word. */
async function create(): Promise<Created | null> {
  if (_deliveryCreateInflight) return null;
  closeShownKeyboard();
  const form = readForm();
  if (!isComplete(form)) return null;
  _deliveryClientToken ??= posClientToken();
  const sent = unansweredOrder() ?? { form, token: _deliveryClientToken, at: Date.now() };

  const reply = await send(sent);
  if (!reply.answer.success) {
    explain(reply);
    return null;
  }
  _deliveryClientToken = undefined;
  const order = reply.answer as Created;
  const hasChanged = JSON.stringify(readForm()) !== JSON.stringify(sent.form);
  keepFormOnce(hasChanged);
  if (!hasChanged) return order;
  const made = `Заказ ${order.order_number} уже создан на ${tenge(order.total)}`;
  showToast(`${made} без последних изменений — отмените его в списке или оставьте так.`, 'warning', 10_000);
  return null;
}

function isComplete({ recipient_name, lines }: Form): boolean {
  if (!recipient_name) {
    showToast('Заполните ФИО клиента', 'error');
    showDeliveryPart('recipient');
    find('deliveryRecipientName')?.focus();
  } else if (!lines.length) {
    showToast('Добавьте товары в заказ', 'error');
    showDeliveryPart('goods');
  } else return true;
  return false;
}

async function send(sent: SentOrder): Promise<Reply<Created>> {
  const { lines, ...fields } = sent.form;
  const items = lines.map((line) => {
    const { product_id, quantity, price, unit, chosen_components } = line;
    return { product_id, quantity, price, unit, total: lineTotal(line), chosen_components };
  });
  const isRepeated = sent === unansweredOrder();
  setUnansweredOrder(sent);
  setBusy(true);
  const reply = await askDelivery<Created>('create', {
    body: { ...fields, client_token: sent.token, items },
  });
  setBusy(false);
  // A session that has ended says nothing about what the first request did.
  if (!isUnanswered(reply) && !(isRepeated && reply.signedOut)) setUnansweredOrder(null);
  // From here on the token belongs to the noted request alone.
  else _deliveryClientToken = undefined;
  drawUnansweredNote();
  return reply;
}

function setBusy(isBusy: boolean): void {
  _deliveryCreateInflight = isBusy;
  for (const id of ['deliveryCreateBtn', 'deliveryCreateCookBtn', 'deliveryCreatePayBtn']) {
    find(id)?.toggleAttribute('disabled', isBusy);
  }
}

function explain(reply: Reply<Created>): void {
  const { code, items } = reply.answer;
  if (code === 'INSUFFICIENT_STOCK' && items) {
    const short = items.map(
      (item) => `• ${item.name}: доступно ${item.available} ${item.unit}, нужно ${item.requested}`,
    );
    showToast(['Недостаточно остатков:', ...short].join('\n'), 'error', 8000);
  } else complain(reply, 'Ошибка создания заказа');
}
