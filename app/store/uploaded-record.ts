import { type Store, selectOne } from './store.ts';

/** A sale as it was uploaded. Its number alone may be another's by now, if the database was replaced. */
export interface UploadedRecord {
  local_id: number | string;
  operation_id?: string;
}

export function findSaleId(db: Store, { local_id, operation_id }: UploadedRecord): number | null {
  const row = operation_id
    ? (selectOne<{ id: number }>(db, 'SELECT id FROM sales WHERE operation_id = ?', operation_id) ??
      // A bad spot on the disk may have spoilt the id in one of its two places, and the sale would wait for ever.
      selectOne<{ id: number }>(
        db,
        `SELECT id FROM sales WHERE id = ? AND iif(json_valid(record), record ->> 'operation_id', NULL) = ?`,
        local_id,
        operation_id,
      ))
    : selectOne<{ id: number }>(
        db,
        `SELECT id FROM sales WHERE id = ? AND coalesce(operation_id, '') = ''`,
        local_id,
      );
  return row?.id ?? null;
}
