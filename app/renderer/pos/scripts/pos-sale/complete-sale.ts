import { isDesktop, isTillOffline } from '../../lib/context.ts';
import { showToast } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { captureSale } from './capture-sale.ts';
import { takeCardPart } from './charge-card.ts';
import { dropAnsweredSale, isPageLeft, keepSale } from './kept-sale.ts';
import { readPayment, unsellableGoodsText } from './read-payment.ts';
import type { Sale } from './records.ts';
import { runSaleAttempt, saleUnderWay } from './sale-under-way.ts';
import { sellOnTill } from './sell-on-till.ts';
import { sellOnline } from './sell-online.ts';
import { findBookedSale, findConflictingSale } from './unanswered-sale.ts';
import { keepChargeWithSale, rememberCharge } from './unrecorded-charge.ts';

/**
 * From the press of "ОПЛАТА" to a recorded sale: on the shop server, or on this computer under the same operation
 * id. An attempt that records nothing leaves the receipt and the payment window as they are.
 */
export async function completeSale(): Promise<void> {
  if (saleUnderWay() || cart.length === 0) return;
  const payment = readPayment();
  const refusal = typeof payment === 'string' ? payment : unsellableGoodsText();
  if (typeof payment === 'string' || refusal) {
    showToast(String(refusal), 'error', 3000, 'payment');
    return;
  }
  await runSaleAttempt(async () => {
    const sale = captureSale(payment);
    if (await resolveEarlierAttempt(sale)) return;
    // A terminal takes minutes, in which the line may go.
    if (await takeCardPart(sale, isTillOffline())) await recordSale(sale, isSoldOnTill());
  });
}

/** True when this attempt must not go out: the one before it is recorded, or nobody knows. */
export async function resolveEarlierAttempt(sale: Sale): Promise<boolean> {
  const earlier = findConflictingSale(sale);
  if (!earlier) return false;
  const recorded = await findBookedSale(earlier, sale);
  if (recorded) {
    if (recorded.charge) rememberCharge(recorded.charge);
    // Sent again, it is only answered.
    await recordSale(recorded, false);
  }
  return recorded !== false;
}

const isSoldOnTill = () => isDesktop() && (!isOnline || _isLocalShiftMode());

/** Records a sale whose money is taken, and closes its receipt. From here on it outlives the page. */
export async function recordSale(sale: Sale, onTill: boolean): Promise<void> {
  keepSale(sale, onTill);
  keepChargeWithSale(true);
  try {
    await (onTill ? sellOnTill(sale) : sellOnline(sale));
  } finally {
    if (!isPageLeft()) keepChargeWithSale(false);
    dropAnsweredSale();
  }
}
