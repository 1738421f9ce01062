import { errorText } from '../records/result.ts';
import { readable } from './record.ts';
import { change, getSetting, putSetting, run, type Store } from './store.ts';

/** As `synced`: neither waiting nor sent. Such a row is never cleaned up, so the support can still look at it. */
export const SET_ASIDE = -1;

/** The numbers of the rows set aside since the last report, by their table. */
export type SetAside = Partial<Record<'sales' | 'outbox', number[]>>;

/**
 * Reads rows that wait for their upload. One that can't be read can never be sent: it leaves the queue, or it
 * would hold up all behind it, and the closing of the shift.
 */
export function readWaiting<Item, Row extends { id: number; record: string }>(
  db: Store,
  table: keyof SetAside,
  rows: Row[],
): (Omit<Row, 'record'> & { record: Item })[] {
  const whole = readable<Item, Row>(rows);
  if (whole.length === rows.length) return whole;
  const kept = new Set<unknown>(whole.map(({ id }) => id));
  const spoilt = rows.map(({ id }) => id).filter((id) => !kept.has(id));
  console.error(`Нечитаемые записи отложены (${table}):`, spoilt.join(', '));
  try {
    change(db, () => {
      for (const id of spoilt) run(db, `UPDATE ${table} SET synced = ${SET_ASIDE} WHERE id = ?`, id);
      const note = getSetting<SetAside>(db, 'set_aside');
      putSetting(db, 'set_aside', { ...note, [table]: [...(note?.[table] ?? []), ...spoilt] });
    });
  } catch (error) {
    // On a full disk the others still have to go up.
    console.error('Нечитаемые записи остались в очереди:', errorText(error));
  }
  return whole;
}
