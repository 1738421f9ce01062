import { type Store, selectOne } from './store.ts';

/**
 * Identifies a record after its upload. For a sale, `local_id` alone is not enough: if the database was
 * replaced, another sale may have this id.
 */
export interface UploadedRecord {
  local_id: number | string;
  operation_id?: string;
}

export function findSaleId(db: Store, { local_id, operation_id }: UploadedRecord): number | null {
  const row = operation_id
    ? (selectOne<{ id: number }>(db, 'SELECT id FROM sales WHERE operation_id = ?', operation_id) ??
      // The operation id is stored in the column and in the record. The disk may have damaged one of them.
      // Without this second search the sale would then stay unsent for ever.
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
