import { isDesktop, isTillOffline } from '../../lib/context.ts';
import { showToast } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { captureSale } from './capture-sale.ts';
import { takeCashlessParts } from './charge-card.ts';
import { dropAnsweredSale, isPageLeft, keepSale } from './kept-sale.ts';
import { readPayment, unsellableGoodsText } from './read-payment.ts';
import type { Sale } from './records.ts';
import { runSaleAttempt, saleUnderWay } from './sale-under-way.ts';
import { sellOnTill } from './sell-on-till.ts';
import { sellOnline } from './sell-online.ts';
import { findBookedSale, findConflictingSale } from './unanswered-sale.ts';
import { rememberCharge, setChargeKeptWithSale } from './unrecorded-charge.ts';

/**
 * From the press of "ОПЛАТА" to a recorded sale: on the server, or on the till under the same operation id.
 * If nothing is recorded, the receipt and the payment window stay as they are.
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
    // Decide only after the card payment where the sale goes, because the connection may be lost meanwhile.
    if (await takeCashlessParts(sale, isTillOffline())) await recordSale(sale, mustSellOnTill());
  });
}

/** Returns true when this sale must not be sent now, because its goods are already sold, or may be. */
export async function resolveEarlierAttempt(sale: Sale): Promise<boolean> {
  const earlier = findConflictingSale(sale);
  if (!earlier) return (await window.warnOfRestoredElsewhere?.(sale.sold)) ?? false;
  const recorded = await findBookedSale(earlier, sale);
  if (recorded) {
    if (recorded.charge) rememberCharge(recorded.charge);
    // The server already has this sale. It does not book it again, but its answer closes the receipt.
    await recordSale(recorded, false);
  }
  return recorded !== false;
}

const mustSellOnTill = () => isDesktop() && (!isOnline || _isLocalShiftMode());

/**
 * Records a sale whose money was taken, and closes its receipt. If the page dies from here on, the next page
 * finishes the sale.
 */
export async function recordSale(sale: Sale, onTill: boolean): Promise<void> {
  keepSale(sale, onTill);
  setChargeKeptWithSale(true);
  try {
    await (onTill ? sellOnTill(sale) : sellOnline(sale));
  } finally {
    if (!isPageLeft()) setChargeKeptWithSale(false);
    dropAnsweredSale();
  }
}
