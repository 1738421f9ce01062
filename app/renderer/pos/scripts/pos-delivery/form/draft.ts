/** The delivery order in the form. It is separate from the receipt on the sale screen. */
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

/** The content of the form at one moment. */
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
  /** The chosen entry of the address book. */
  customerId: null as number | null,
  cost: 0,
  /**
   * The order as it was sent without a clear answer. The server may have created it. So a corrected order is
   * sent with the same token.
   */
  unconfirmedOrder: undefined as SentOrder | undefined,
};

export const lineTotal = ({ price, quantity }: DeliveryCartLine) => roundToHundredths(price * quantity);

export const formTotal = ({ lines, delivery_cost }: OrderForm) =>
  roundToHundredths(lines.reduce((sum, line) => sum + lineTotal(line), delivery_cost));

/** A bundle with chosen components is never found, because each choice has a line of its own. */
export const findLineWithoutChoice = (productId: number) =>
  orderDraft.lines.find((line) => line.product_id === productId && !line.chosen_components);
