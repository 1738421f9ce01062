import { isCutOff, isDesktop } from '../../lib/context.ts';
import { showToast } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { takeCardPart } from './charge.ts';
import { chargeTravels, rememberCharge } from './charge-memory.ts';
import { fixSale } from './fix.ts';
import { sellHere } from './here.ts';
import { attemptInDoubt, findRecorded } from './in-doubt.ts';
import { dropAnsweredSale, isPageLeft, keepSale } from './kept.ts';
import { sellOnline } from './online.ts';
import { readPayment, refusedGoods } from './payment.ts';
import type { Sale } from './records.ts';
import { saleUnderWay, whileSelling } from './under-way.ts';

/**
 * From the press of "ОПЛАТА" to a recorded sale: on the shop server, or on this computer under the same operation
 * id. An attempt that records nothing leaves the receipt and the payment window as they are.
 */
export async function completeSale(): Promise<void> {
  if (saleUnderWay() || cart.length === 0) return;
  const payment = readPayment();
  const refusal = typeof payment === 'string' ? payment : refusedGoods();
  if (typeof payment === 'string' || refusal) {
    showToast(String(refusal), 'error', 3000, 'payment');
    return;
  }
  await whileSelling(async () => {
    const sale = fixSale(payment);
    if (await endsAsEarlierAttempt(sale)) return;
    // A terminal takes minutes, in which the line may go.
    if (await takeCardPart(sale, isCutOff())) await sendSale(sale, sellsOnTill());
  });
}

/** True when this attempt must not go out: the one before it is recorded, or nobody knows. */
export async function endsAsEarlierAttempt(sale: Sale): Promise<boolean> {
  const earlier = attemptInDoubt(sale);
  if (!earlier) return false;
  const recorded = await findRecorded(earlier, sale);
  if (recorded) {
    if (recorded.charge) rememberCharge(recorded.charge);
    // Sent again, it is only answered.
    await sendSale(recorded, false);
  }
  return recorded !== false;
}

const sellsOnTill = () => isDesktop() && (!isOnline || _isLocalShiftMode());

/** Records a sale whose money is taken, and closes its receipt. From here on it outlives the page. */
export async function sendSale(sale: Sale, onTill: boolean): Promise<void> {
  keepSale(sale, onTill);
  chargeTravels(true);
  try {
    await (onTill ? sellHere(sale) : sellOnline(sale));
  } finally {
    if (!isPageLeft()) chargeTravels(false);
    dropAnsweredSale();
  }
}
