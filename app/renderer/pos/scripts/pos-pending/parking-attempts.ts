/** The holds of the open receipt whose end is not known: still on their way, or without an answer. */
import type { CartLine } from '../../globals.ts';
import { currentCashier } from '../../lib/context.ts';
import { posClientToken } from '../pos-core/index.ts';
import { loadPendingReceipts } from './load-list.ts';
import { parkedStore } from './page-store.ts';
import { noteLateArrival, type ParkingRequest, takeBackParking } from './shelf/park.ts';
import { itemsTotal } from './shelf/rows.ts';

export interface ParkingAttempt extends ParkingRequest {
  /** The cart's own lines, and how much of each is meant. */
  lines: Map<CartLine, number>;
  signature: string;
  /** Presses that have not come to their end. */
  runningPresses: number;
  isTakenBack?: boolean;
}

/** As much of it as outlives the page. */
export type KeptParking = Pick<ParkingAttempt, 'signature' | 'row'>;

const openAttempts = new Set<ParkingAttempt>();
const attemptsWithLines = (lines: Map<CartLine, number>) =>
  [...openAttempts].filter((attempt) => [...attempt.lines.keys()].some((line) => lines.has(line)));

/** The same goods keep their token and number, so the shop makes one receipt of all tries. */
export function _ensureHoldIdentity(): ParkingAttempt {
  const signature = JSON.stringify(
    cart.map(({ product_id, quantity, price }) => [product_id, quantity, price]),
  );
  const isSame = (attempt: ParkingAttempt) =>
    attempt.signature === signature && cart.every((line) => attempt.lines.has(line));
  const attempt = [...openAttempts].find(isSame) ?? createParkingAttempt(signature);
  openAttempts.add(attempt);
  return attempt;
}

function createParkingAttempt(signature: string): ParkingAttempt {
  const items: CartLine[] = JSON.parse(JSON.stringify(cart));
  return {
    signature,
    runningPresses: 0,
    lines: new Map(cart.map((line) => [line, Number(line.quantity) || 0])),
    row: {
      receipt_number: `OFF-${Date.now()}`,
      items,
      total_amount: itemsTotal(items),
      cashier_id: currentCashier()?.id ?? 0,
      synced: 0,
      client_token: posClientToken(),
      source_pending_number: window._restoredPendingNumber ?? null,
      chain_id: window._restoredChainId ?? null,
    },
  };
}

export function endParkingAttempt(attempt: ParkingAttempt): void {
  attempt.isEnded = true;
  openAttempts.delete(attempt);
}

/** With the end of a receipt. An old token would be answered with a receipt that has long left the list. */
export function _resetHoldIdentity(): void {
  for (const attempt of openAttempts) if (attempt.runningPresses === 0) openAttempts.delete(attempt);
}

/** For the page that may have to finish the sale of these lines. */
export function unansweredHoldsOf(lines: Map<CartLine, number>): KeptParking[] {
  return attemptsWithLines(lines).map(({ signature, row }) => ({ signature, row }));
}

export function adoptHolds(holds: KeptParking[], lines: Map<CartLine, number>): void {
  for (const hold of holds) {
    noteLateArrival(parkedStore, hold.row);
    openAttempts.add({ ...hold, lines, runningPresses: 0 });
  }
}

/** These lines were sold, or parked by another attempt: they must not stand on the list as somebody's goods. */
export function takeBackHoldsOf(lines: Map<CartLine, number>): void {
  for (const attempt of attemptsWithLines(lines)) {
    endParkingAttempt(attempt);
    attempt.isTakenBack = true;
    withdrawParking(attempt);
  }
}

/** The list sends the word. */
export async function withdrawParking(attempt: ParkingAttempt): Promise<void> {
  await takeBackParking(parkedStore, attempt);
  await loadPendingReceipts();
}
