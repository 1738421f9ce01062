import { one, type Store } from './store.ts';

/** A sale as it was uploaded. Its number alone may be another's by now, if the database was replaced. */
export interface Uploaded {
  local_id: number | string;
  operation_id?: string;
}

export function numberOf(db: Store, { local_id, operation_id }: Uploaded): number | null {
  const row = operation_id
    ? (one<{ id: number }>(db, 'SELECT id FROM sales WHERE operation_id = ?', operation_id) ??
      // A bad spot on the disk may have spoilt the id in one of its two places, and the sale would wait for ever.
      one<{ id: number }>(
        db,
        `SELECT id FROM sales WHERE id = ? AND iif(json_valid(record), record ->> 'operation_id', NULL) = ?`,
        local_id,
        operation_id,
      ))
    : one<{ id: number }>(
        db,
        `SELECT id FROM sales WHERE id = ? AND coalesce(operation_id, '') = ''`,
        local_id,
      );
  return row?.id ?? null;
}
