import { setImmediate as nextTurn } from 'node:timers/promises';
import { deserialize, serialize } from 'node:v8';

/**
 * A long list is sent between the threads in slices of this many rows. One slice keeps the host busy for
 * about a millisecond. A whole catalogue in one message would block scans and the POS page for a third of a
 * second.
 */
const ROWS_PER_SLICE = 500;

type Slice = { keys: string[]; values: unknown[] } | { rows: unknown[] };

export function isLongList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > ROWS_PER_SLICE;
}

export async function* serializeInSlices(list: unknown[]): AsyncGenerator<Uint8Array> {
  for (let at = 0; at < list.length; at += ROWS_PER_SLICE) {
    yield serialize(packRows(list.slice(at, at + ROWS_PER_SLICE)));
    await nextTurn();
  }
}

export function readSlice(slice: Uint8Array): unknown[] {
  const packed: Slice = deserialize(slice);
  return 'rows' in packed ? packed.rows : unpackRows(packed.keys, packed.values);
}

/**
 * In most lists all records have the same keys. Such records are sent as one list of keys and one list of
 * values, which is four times as fast.
 */
function packRows(rows: unknown[]): Slice {
  const keys = recordKeys(rows[0]);
  const values: unknown[] = [];
  for (const row of rows) {
    const rowKeys = recordKeys(row);
    if (!rowKeys.length || rowKeys.length !== keys.length || !rowKeys.every((key, at) => key === keys[at]))
      return { rows };
    for (const key of keys) values.push((row as Record<string, unknown>)[key]);
  }
  return { keys, values };
}

function recordKeys(row: unknown): string[] {
  return typeof row === 'object' && row !== null && !Array.isArray(row) ? Object.keys(row) : [];
}

function unpackRows(keys: string[], values: unknown[]): unknown[] {
  const rows: unknown[] = [];
  for (let at = 0; at < values.length; ) {
    const row: Record<string, unknown> = {};
    for (const key of keys) row[key] = values[at++];
    rows.push(row);
  }
  return rows;
}
