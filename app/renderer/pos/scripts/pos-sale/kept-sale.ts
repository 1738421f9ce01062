/**
 * Keeps the sale that is being sent, until its answer comes. It is kept outside the page, because the page
 * may die or be left meanwhile. In the program the host keeps it, because the next page may be the offline
 * one, which can't read the storage of the server's page.
 */
import type { LoyaltyMember } from '../../../../records/people.ts';
import type { CartLine } from '../../globals.ts';
import { currentCashier } from '../../lib/context.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';
import type { StoredParkingAttempt } from '../pos-pending/parking-attempts.ts';
import type { Sale } from './records.ts';

export type KeptSale = {
  sale: Omit<Sale, 'sold'>;
  /** The sale was to be stored on the till, not sent to the server. */
  onTill: boolean;
  /**
   * The cashier was told that no answer came, and may have sent the customer away. So only the cashier sends
   * this sale again, never the till by itself.
   */
  isGivenUp?: true;
  givenUpAt?: number;
  /** The lines of the receipt. The page needs them if the sale is refused after all. */
  lines: CartLine[];
  discounts: { receipt: number; products: Record<number, number> };
  /** Unanswered requests to park these goods. The server may have made a parked receipt of them. */
  holds?: StoredParkingAttempt[];
  loyalty?: { member: LoyaltyMember; spend: number };
};

/** In a browser only the cashier who has made a sale can finish it, so the key contains the cashier's id. */
const storageKey = () => `posSaleUnderWay:${currentCashier()?.id ?? 0}`;

/** When a page is left, its requests break off. That does not count as an answer to the sale. */
let isLeavingPage = false;

export const isPageLeft = () => isLeavingPage;

export function watchPageLeave(): void {
  window.addEventListener('pagehide', () => (isLeavingPage = true));
  window.addEventListener('pageshow', () => (isLeavingPage = false));
}

/** The sale that this page keeps, or has taken over from the previous page. */
let keptSale: KeptSale | null = null;

/**
 * The earlier try, while the same sale is sent again. If the server accepts the new try, both are settled. If
 * it refuses the new try, the earlier one may still be booked.
 */
let repeatedSale: KeptSale | null = null;

export const isRepeatedSale = () => repeatedSale !== null;

export function keepSale({ sold, ...sale }: Sale, onTill: boolean): void {
  const earlier = unansweredSale();
  repeatedSale = earlier?.sale.operation_id === sale.operation_id ? earlier : null;
  // Take the lines of the first try. `sold` lacks those that were removed from the receipt since.
  const lines = repeatedSale?.lines ?? [...sold].map(([line, quantity]) => ({ ...line, quantity }));
  const discounts = { receipt: cartDiscountPercent, products: itemDiscounts };
  const member = window.loyaltyMember;
  const holds = window.unansweredHoldsOf?.(sold);
  const loyalty = member && { member, spend: loyaltyBonusSpend };
  saveKeptSale({
    sale,
    onTill,
    lines,
    discounts,
    ...(holds?.length && { holds }),
    ...(loyalty && { loyalty }),
  });
}

/** The kept sale of the open receipt, if it got no answer. Its lines are as they were sent. */
export const unansweredSale = () => (keptSale?.isGivenUp ? keptSale : undefined);

/** Called when nobody knows whether the server has booked the sale. It stays kept for the next try. */
export function markSaleUnanswered(kept = keptSale): void {
  if (kept && !isLeavingPage) saveKeptSale({ givenUpAt: Date.now(), ...kept, isGivenUp: true });
}

/**
 * Called when the server has refused the sale, because the cashier's session has ended. The sale stays kept,
 * so that its receipt comes back after the sign-in. Only an earlier try may still be booked.
 */
export function keepRefusedSale(): void {
  if (keptSale) markSaleUnanswered({ ...keptSale, givenUpAt: repeatedSale?.givenUpAt ?? 0 });
}

/** Called when a try to sell has ended. A sale that got no answer stays kept for the next try. */
export function dropAnsweredSale(): void {
  if (!keptSale?.isGivenUp && !isLeavingPage) saveKeptSale(repeatedSale);
}

/** Called when the receipt has ended, sold or emptied. After that there is no next try. */
export function dropUnansweredSale(): void {
  repeatedSale = null;
  if (keptSale?.isGivenUp) saveKeptSale(null);
}

/** Does not wait for the disk, to save time. The host gets this message before the sale is sent. */
function saveKeptSale(kept: KeptSale | null): void {
  keptSale = kept;
  const keep = window.DesktopBridge?.keepSaleUnderWay;
  if (keep) keep(kept).catch((error) => console.error('[sale] not kept:', error));
  else writeStoredJson(storageKey(), kept);
}

export async function readKeptSale(): Promise<KeptSale | null> {
  const ask = window.DesktopBridge?.getSaleUnderWay;
  const kept = (ask ? (await ask()).kept : readStoredJson(storageKey())) as
    | Partial<KeptSale>
    | null
    | undefined;
  return kept?.sale?.operation_id && kept.lines?.length && kept.discounts ? (kept as KeptSale) : null;
}
