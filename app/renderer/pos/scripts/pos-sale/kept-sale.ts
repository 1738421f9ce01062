/**
 * What is being sold, kept outside the page until it is answered: the page may die or be left meanwhile. In the
 * program the host keeps it, for the page that comes back may be the offline one, which shares no storage with
 * the server's.
 */
import type { LoyaltyMember } from '../../../../records/people.ts';
import type { CartLine } from '../../globals.ts';
import { currentCashier } from '../../lib/context.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';
import type { KeptParking } from '../pos-pending/parking-attempts.ts';
import type { Sale } from './records.ts';

export type KeptSale = {
  sale: Omit<Sale, 'sold'>;
  /** It was not meant for the server. */
  onTill: boolean;
  /** The cashier was told that no answer came: she may have sent the customer away, so only she sends it again. */
  isGivenUp?: true;
  givenUpAt?: number;
  /** The receipt, should the sale be refused after all. */
  lines: CartLine[];
  discounts: { receipt: number; products: Record<number, number> };
  /** The shop may have these goods as a held receipt, too. */
  holds?: KeptParking[];
  loyalty?: { member: LoyaltyMember; spend: number };
};

/** A browser can finish a sale only in the session of the cashier who made it. */
const storageKey = () => `posSaleUnderWay:${currentCashier()?.id ?? 0}`;

/** A page that is left breaks off its requests. That is no answer. */
let isLeavingPage = false;

export const isPageLeft = () => isLeavingPage;

export function watchPageLeave(): void {
  window.addEventListener('pagehide', () => (isLeavingPage = true));
  window.addEventListener('pageshow', () => (isLeavingPage = false));
}

/** What this page has kept, or taken over. */
let keptSale: KeptSale | null = null;

/** The attempt before, while its sale is tried again. Only a yes is about both; a no tells nothing of the first. */
let repeatedSale: KeptSale | null = null;

export const isRepeatedSale = () => repeatedSale !== null;

export function keepSale({ sold, ...sale }: Sale, onTill: boolean): void {
  const earlier = unansweredSale();
  repeatedSale = earlier?.sale.operation_id === sale.operation_id ? earlier : null;
  // Of an earlier receipt that was changed `sold` knows only what is still there.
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

/** The open receipt, as it was when its sale got no answer. */
export const unansweredSale = () => (keptSale?.isGivenUp ? keptSale : undefined);

/** Nobody knows yet whether it is recorded: receipt and operation id stay kept for the next try. */
export function markSaleUnanswered(kept = keptSale): void {
  if (kept && !isLeavingPage) saveKeptSale({ givenUpAt: Date.now(), ...kept, isGivenUp: true });
}

/** With the end of an attempt. */
export function dropAnsweredSale(): void {
  if (!keptSale?.isGivenUp && !isLeavingPage) saveKeptSale(repeatedSale);
}

/** With the end of a receipt. */
export function dropUnansweredSale(): void {
  repeatedSale = null;
  if (keptSale?.isGivenUp) saveKeptSale(null);
}

/** Never waited for: the host has the message before the sale leaves, and a slow disk holds up no customer. */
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
