import { errorText } from '../records/result.ts';
import { rowsWithReadableRecords } from './json-records.ts';
import { getSetting, inTransaction, putSetting, runSql, type Store } from './store.ts';

/**
 * The value of `synced` for an unreadable record, which is neither unsent nor sent. Such a row is never
 * deleted, so the support can still look at it.
 */
export const SET_ASIDE = -1;

/** The ids of unreadable rows that were found since the last report, by table. */
export type SetAsideRows = Partial<Record<'sales' | 'outbox', number[]>>;

/**
 * Reads the unsent rows. An unreadable record can never be sent, so it is taken out of the upload queue.
 * Otherwise it would stop all records after it, and the shift could not close.
 */
export function setAsideUnreadableRows<Item, Row extends { id: number; record: string }>(
  db: Store,
  table: keyof SetAsideRows,
  rows: Row[],
): (Omit<Row, 'record'> & { record: Item })[] {
  const readable = rowsWithReadableRecords<Item, Row>(rows);
  if (readable.length === rows.length) return readable;
  const readableIds = new Set<unknown>(readable.map(({ id }) => id));
  const unreadableIds = rows.map(({ id }) => id).filter((id) => !readableIds.has(id));
  console.error(`Нечитаемые записи отложены (${table}):`, unreadableIds.join(', '));
  try {
    inTransaction(db, () => {
      for (const id of unreadableIds)
        runSql(db, `UPDATE ${table} SET synced = ${SET_ASIDE} WHERE id = ?`, id);
      const note = getSetting<SetAsideRows>(db, 'set_aside');
      putSetting(db, 'set_aside', { ...note, [table]: [...(note?.[table] ?? []), ...unreadableIds] });
    });
  } catch (error) {
    // On a full disk this change fails, but the readable records must still be sent.
    console.error('Нечитаемые записи остались в очереди:', errorText(error));
  }
  return readable;
}
