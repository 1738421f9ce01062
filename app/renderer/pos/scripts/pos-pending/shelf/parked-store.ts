/**
 * Parked receipts are stored on the server and, in the desktop program, also on the till. The code in this
 * folder doesn't use the page, so that `npm run storm` can park and restore receipts as a cashier does.
 *
 * `synced` tells what a row on the till is:
 * 0: the till's own receipt. The server may not have it.
 * 1: a copy of a receipt that the server has.
 * 2: a tombstone. The receipt was restored or deleted on this till, and the server must still be told.
 */
import type { DesktopBridge } from '../../../../../bridge/contract.ts';
import type { CartLine } from '../../../../../records/cart-line.ts';
import type { HeldReceipt } from '../../../../../records/sale.ts';
import type { AskServer } from '../../../lib/reply.ts';

type ParkingHost = Pick<
  DesktopBridge,
  | 'savePendingReceiptOffline'
  | 'getPendingReceiptsOffline'
  | 'deletePendingReceiptOffline'
  | 'markPendingConsumedOffline'
  | 'getOfflineSalesHistory'
>;

export interface StoreDependencies {
  /** Absent in a browser. */
  host: ParkingHost | undefined;
  ask: AskServer;
  track(event: string, details: Record<string, unknown>): void;
}

export interface ParkedStore extends StoreDependencies {
  /**
   * The time until which the request with this token may still reach the server. Before that time, the answer
   * "not found" doesn't prove that the server will never have the receipt.
   */
  mayArriveUntil: Map<string, number>;
  /** The tombstones of a browser, which has no local database for them. */
  browserTombstones: Set<HeldReceipt>;
  lastRowChange: Promise<unknown>;
  started: { flush?: number; upload?: number };
}

/** The sale in which the goods of a parked receipt were probably sold. */
export interface LikelySale {
  receipt_number?: string;
  time?: string;
  total_amount?: number;
}

/**
 * One card of the list. With `is_offline`, `id` is the id of the till's row, otherwise the server's id. These
 * ids have nothing to do with each other.
 */
export interface ParkedEntry {
  id: number;
  is_offline: boolean;
  receipt_number: string;
  items: CartLine[];
  items_count: number;
  total_amount: number;
  created_at: string;
  chain_id?: string | null;
  client_token?: string | null;
  origin_offline_number?: string | null;
  probably_sold?: LikelySale;
}

/** The ids and the number that the server has given to a parked receipt. */
export interface RegisteredReceipt {
  id: number;
  receipt_number: string;
  chain_id?: string | null;
}

/**
 * After this time, an upload no longer counts as running. Otherwise a request that hangs would prevent later
 * uploads.
 */
const PENDING_GUARD_STALE_MS = 60_000;

export function createParkedStore(dependencies: StoreDependencies): ParkedStore {
  return Object.assign(dependencies, {
    mayArriveUntil: new Map<string, number>(),
    browserTombstones: new Set<HeldReceipt>(),
    lastRowChange: Promise.resolve(),
    started: {},
  });
}

export function isWorkRunning({ started }: ParkedStore, work: keyof ParkedStore['started']): boolean {
  const since = started[work];
  return since !== undefined && performance.now() - since < PENDING_GUARD_STALE_MS;
}

/** Marks the work as running until its steps have ended. */
export async function runWork<Result>(
  { started }: ParkedStore,
  work: keyof ParkedStore['started'],
  steps: () => Promise<Result>,
): Promise<Result> {
  const since = performance.now();
  started[work] = since;
  try {
    return await steps();
  } finally {
    if (started[work] === since) started[work] = undefined;
  }
}
