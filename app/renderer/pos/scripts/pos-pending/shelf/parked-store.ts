/**
 * Where held receipts lie: with the shop server and, in the program, on this computer too. Nothing in this folder
 * knows the page, so the storm drives it as a cashier does.
 *
 * A row on the computer is its own (`synced` 0: the shop may not know it), a copy (1) or a tombstone (2: used up
 * here, and the shop has still to hear of it).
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
  /** Until when a hold with this token may reach the shop: till then its "no such receipt" is not its last word. */
  mayArriveUntil: Map<string, number>;
  /** What a browser has to take back; it has no disk for tombstones. */
  browserTombstones: Set<HeldReceipt>;
  lastRowChange: Promise<unknown>;
  started: { flush?: number; upload?: number };
}

/** The sale that was probably made of a receipt. */
export interface LikelySale {
  receipt_number?: string;
  time?: string;
  total_amount?: number;
}

/** One card of the list. `id` is the row's where `is_offline`, else the shop's: the two are unrelated. */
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

/** How the shop calls a receipt that it holds. */
export interface RegisteredReceipt {
  id: number;
  receipt_number: string;
  chain_id?: string | null;
}

/** A request that hangs must not lock its work until the page is loaded again. */
const PENDING_GUARD_STALE_MS = 60_000;

export function createParkedStore(surroundings: StoreDependencies): ParkedStore {
  return Object.assign(surroundings, {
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

/** Marks the work as running while it does. */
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
