/** The order that is being typed. It has nothing to do with the receipt on the sale screen. */
import type { ChosenComponent } from '../../../../../records/product.ts';
import { roundToHundredths } from '../../../lib/money.ts';
import type { SentOrder } from './unanswered-order.ts';

export interface DeliveryCartLine {
  product_id: number;
  name: string;
  price: number;
  quantity: number;
  unit: string;
  chosen_components: ChosenComponent[] | null;
}

/** All that the form says at one moment. */
export interface OrderForm {
  recipient_name: string;
  recipient_phone: string;
  delivery_address: string;
  courier_name: string;
  delivery_time: string;
  notes: string;
  delivery_customer_id: number | null;
  save_customer: boolean;
  delivery_cost: number;
  lines: DeliveryCartLine[];
}

export const orderDraft = {
  lines: [] as DeliveryCartLine[],
  /** The entry of the address book that was taken. */
  customerId: null as number | null,
  cost: 0,
  /** What has left of it without the shop's own word. It may be made, so a corrected one goes under its token. */
  unconfirmedOrder: undefined as SentOrder | undefined,
};

export const lineTotal = ({ price, quantity }: DeliveryCartLine) => roundToHundredths(price * quantity);

export const formTotal = ({ lines, delivery_cost }: OrderForm) =>
  roundToHundredths(lines.reduce((sum, line) => sum + lineTotal(line), delivery_cost));

/** Lines with a choice stay apart: each has its own. */
export const findLineWithoutChoice = (productId: number) =>
  orderDraft.lines.find((line) => line.product_id === productId && !line.chosen_components);
