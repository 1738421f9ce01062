import type { DatabaseSync } from 'node:sqlite';

export interface HeldEntry {
  id: number;
  receipt_number: string;
  chain_id: string;
  items: unknown[];
  items_count: number;
  total_amount: number;
  created_at: string;
  origin_offline_number: string | null;
}

/** The receipts that a shift has put aside and not taken up again. */
export function heldReceipts(db: DatabaseSync, shiftId: number): HeldEntry[] {
  return db
    .prepare(
      `SELECT id, receipt_number, chain_id, items, total_amount, created_at, origin_offline_number
       FROM held_receipts WHERE shift_id = ? AND left_by IS NULL ORDER BY id`,
    )
    .all(shiftId)
    .map((row) => {
      const items = JSON.parse(String(row.items));
      return { ...(row as unknown as HeldEntry), items, items_count: items.length };
    });
}

/** Takes a receipt off its list, named by its id, its token or either of its numbers; false when it is gone. */
export function leaveList(
  db: DatabaseSync,
  which: { id?: number; token?: string; number?: string },
  by: 'restore' | 'sale' | 'delete',
  { at, admin }: { at?: string; admin?: number | null } = {},
): boolean {
  const { changes } = db
    .prepare(
      `UPDATE held_receipts SET left_by = :by, left_at = :at, admin_id = :admin WHERE left_by IS NULL AND
         (id = :id OR client_token = :token OR receipt_number = :number OR origin_offline_number = :number)`,
    )
    .run({
      id: which.id ?? null,
      token: which.token ?? null,
      number: which.number ?? null,
      by,
      at: at ?? new Date().toISOString(),
      admin: admin ?? null,
    });
  return changes > 0;
}
