/** Attempts to park the open receipt whose result is not known: they are still running or unanswered. */
import type { CartLine } from '../../globals.ts';
import { currentCashier } from '../../lib/context.ts';
import { askServer } from '../../lib/server.ts';
import { endToasts, posClientToken, showToast } from '../pos-core/index.ts';
import { loadPendingReceipts } from './load-list.ts';
import { parkedStore } from './page-store.ts';
import { expectLateArrival, type ParkingRequest, postParking, takeBackParking } from './shelf/park.ts';
import { itemsTotal } from './shelf/rows.ts';

const CHECK_TIMEOUT_MS = 3000;
const NOTICE_MS = 10_000;
const RESTORED_ELSEWHERE =
  'Этот чек уже восстановили или удалили из отложек. ' +
  'Если он оплачен на другом устройстве, очистите корзину. Если нет — нажмите «ОПЛАТА» ещё раз';

export interface ParkingAttempt extends ParkingRequest {
  /** The line objects of the cart, each with the quantity that is parked. */
  lines: Map<CartLine, number>;
  signature: string;
  /** How many presses of "Отложить чек" are still waiting for the result of this attempt. */
  runningPresses: number;
  isTakenBack?: boolean;
}

/**
 * The part of an attempt that is stored with a sale. After a reload, the page gets it back by `adoptHolds`.
 */
export type StoredParkingAttempt = Pick<ParkingAttempt, 'signature' | 'row'>;

const openAttempts = new Set<ParkingAttempt>();
const attemptsWithLines = (lines: Map<CartLine, number>) =>
  [...openAttempts].filter((attempt) => [...attempt.lines.keys()].some((line) => lines.has(line)));

/** A new try with the same goods reuses token and number, so the server makes only one parked receipt. */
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

/**
 * Call this when a receipt ends. If the next receipt has the same goods, it must not reuse the old token: the
 * server would answer with the old parked receipt, which has already left the list.
 */
export function _resetHoldIdentity(): void {
  endToasts('restored');
  for (const attempt of openAttempts) if (attempt.runningPresses === 0) openAttempts.delete(attempt);
}

/**
 * Returns the attempts to park these lines. They are stored with the sale of these lines, because the page
 * may have to finish this sale after a reload.
 */
export function unansweredHoldsOf(lines: Map<CartLine, number>): StoredParkingAttempt[] {
  return attemptsWithLines(lines).map(({ signature, row }) => ({ signature, row }));
}

/** After a reload, puts the parking attempts that were stored with a sale back into `openAttempts`. */
export function adoptHolds(holds: StoredParkingAttempt[], lines: Map<CartLine, number>): void {
  for (const hold of holds) {
    expectLateArrival(parkedStore, hold.row);
    openAttempts.add({ ...hold, lines, runningPresses: 0 });
  }
}

/**
 * Call this when these lines were sold, may have been sold, or were parked by another attempt. Otherwise an
 * unanswered attempt could leave the same goods on the list as a parked receipt.
 */
export function takeBackHoldsOf(lines: Map<CartLine, number>): void {
  for (const attempt of attemptsWithLines(lines)) {
    endParkingAttempt(attempt);
    attempt.isTakenBack = true;
    takeBackParkingAndReloadList(attempt);
  }
}

/**
 * Returns true and warns the cashier if these goods were parked without an answer, and their parked receipt
 * has left the list since: another browser may already have sold it. To find the receipt, this parks the
 * goods again under the same token, and takes them off the list.
 */
export async function warnOfRestoredElsewhere(lines: Map<CartLine, number>): Promise<boolean> {
  for (const attempt of attemptsWithLines(lines)) {
    if (attempt.runningPresses > 0 || !parkedStore.mayArriveUntil.has(attempt.row.client_token)) continue;
    const { answer } = await postParking(parkedStore, attempt.row, CHECK_TIMEOUT_MS);
    if (!answer.pending) continue;
    const path = `/api/pos/pending-receipt/${answer.pending.id}?tombstone=1&reason=restore`;
    const removal = await askServer(path, { method: 'DELETE', timeoutMs: CHECK_TIMEOUT_MS });
    if (removal.answer.success || removal.status === 404) endParkingAttempt(attempt);
    if (removal.status !== 404) continue;
    showToast(RESTORED_ELSEWHERE, 'warning', NOTICE_MS, 'restored');
    return true;
  }
  return false;
}

/** While the till is online, loading the list also tells the server to delete the receipt. */
export async function takeBackParkingAndReloadList(attempt: ParkingAttempt): Promise<void> {
  await takeBackParking(parkedStore, attempt);
  await loadPendingReceipts();
}
