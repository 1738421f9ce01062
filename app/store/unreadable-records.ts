import { errorText } from '../records/result.ts';
import { rowsWithReadableRecords } from './json-records.ts';
import { getSetting, inTransaction, putSetting, runSql, type Store } from './store.ts';

/** As `synced`: neither waiting nor sent. Such a row is never cleaned up, so the support can still look at it. */
export const SET_ASIDE = -1;

/** The numbers of the rows set aside since the last report, by their table. */
export type SetAsideRows = Partial<Record<'sales' | 'outbox', number[]>>;

/**
 * Reads rows that wait for their upload. One that can't be read can never be sent: it leaves the queue, or it
 * would hold up all behind it, and the closing of the shift.
 */
export function readUnsentRows<Item, Row extends { id: number; record: string }>(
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
    // On a full disk the others still have to go up.
    console.error('Нечитаемые записи остались в очереди:', errorText(error));
  }
  return readable;
}
