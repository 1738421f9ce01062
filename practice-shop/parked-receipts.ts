import type { DatabaseSync } from 'node:sqlite';

export interface ParkedReceipt {
  id: number;
  receipt_number: string;
  chain_id: string;
  items: unknown[];
  items_count: number;
  total_amount: number;
  created_at: string;
  origin_offline_number: string | null;
}

/** The receipts that were parked in this shift and are still parked. */
export function parkedReceipts(db: DatabaseSync, shiftId: number): ParkedReceipt[] {
  return db
    .prepare(
      `SELECT id, receipt_number, chain_id, items, total_amount, created_at, origin_offline_number
       FROM held_receipts WHERE shift_id = ? AND left_by IS NULL ORDER BY id`,
    )
    .all(shiftId)
    .map((row) => {
      const items = JSON.parse(String(row.items));
      return { ...(row as unknown as ParkedReceipt), items, items_count: items.length };
    });
}

/**
 * Removes a parked receipt, found by its id, its token or one of its two numbers. Returns false if it is not
 * parked any more.
 */
export function removeParkedReceipt(
  db: DatabaseSync,
  receiptKey: { id?: number; token?: string; number?: string },
  reason: 'restore' | 'sale' | 'delete',
  { at, admin }: { at?: string; admin?: number | null } = {},
): boolean {
  const { changes } = db
    .prepare(
      `UPDATE held_receipts SET left_by = :by, left_at = :at, admin_id = :admin WHERE left_by IS NULL AND
         (id = :id OR client_token = :token OR receipt_number = :number OR origin_offline_number = :number)`,
    )
    .run({
      id: receiptKey.id ?? null,
      token: receiptKey.token ?? null,
      number: receiptKey.number ?? null,
      by: reason,
      at: at ?? new Date().toISOString(),
      admin: admin ?? null,
    });
  return changes > 0;
}
