/** The holds of the open receipt whose end is not known: still on their way, or without an answer. */
import type { CartLine } from '../../globals.ts';
import { cashier } from '../../lib/context.ts';
import { posClientToken } from '../pos-core/index.ts';
import { loadPendingReceipts } from './load.ts';
import { shelf } from './place.ts';
import { type Hold, mayArriveLate, takeBack } from './shelf/park.ts';
import { totalOf } from './shelf/rows.ts';

export interface Attempt extends Hold {
  /** The cart's own lines, and how much of each is meant. */
  lines: Map<CartLine, number>;
  signature: string;
  /** Presses that have not come to their end. */
  running: number;
  isTakenBack?: boolean;
}

/** As much of it as outlives the page. */
export type KeptHold = Pick<Attempt, 'signature' | 'row'>;

const open = new Set<Attempt>();
const ofThese = (lines: Map<CartLine, number>) =>
  [...open].filter((attempt) => [...attempt.lines.keys()].some((line) => lines.has(line)));

/** The same goods keep their token and number, so the shop makes one receipt of all tries. */
export function _ensureHoldIdentity(): Attempt {
  const signature = JSON.stringify(
    cart.map(({ product_id, quantity, price }) => [product_id, quantity, price]),
  );
  const isSame = (attempt: Attempt) =>
    attempt.signature === signature && cart.every((line) => attempt.lines.has(line));
  const attempt = [...open].find(isSame) ?? newAttempt(signature);
  open.add(attempt);
  return attempt;
}

function newAttempt(signature: string): Attempt {
  const items: CartLine[] = JSON.parse(JSON.stringify(cart));
  return {
    signature,
    running: 0,
    lines: new Map(cart.map((line) => [line, Number(line.quantity) || 0])),
    row: {
      receipt_number: `OFF-${Date.now()}`,
      items,
      total_amount: totalOf(items),
      cashier_id: cashier()?.id ?? 0,
      synced: 0,
      client_token: posClientToken(),
      source_pending_number: window._restoredPendingNumber ?? null,
      chain_id: window._restoredChainId ?? null,
    },
  };
}

export function endAttempt(attempt: Attempt): void {
  attempt.isOver = true;
  open.delete(attempt);
}

/** With the end of a receipt. An old token would be answered with a receipt that has long left the list. */
export function _resetHoldIdentity(): void {
  for (const attempt of open) if (attempt.running === 0) open.delete(attempt);
}

/** For the page that may have to finish the sale of these lines. */
export function unansweredHoldsOf(lines: Map<CartLine, number>): KeptHold[] {
  return ofThese(lines).map(({ signature, row }) => ({ signature, row }));
}

export function adoptHolds(holds: KeptHold[], lines: Map<CartLine, number>): void {
  for (const hold of holds) {
    mayArriveLate(shelf, hold.row);
    open.add({ ...hold, lines, running: 0 });
  }
}

/** These lines were sold, or parked by another attempt: they must not stand on the list as somebody's goods. */
export function takeBackHoldsOf(lines: Map<CartLine, number>): void {
  for (const attempt of ofThese(lines)) {
    endAttempt(attempt);
    attempt.isTakenBack = true;
    withdraw(attempt);
  }
}

/** The list sends the word. */
export async function withdraw(attempt: Attempt): Promise<void> {
  await takeBack(shelf, attempt);
  await loadPendingReceipts();
}
