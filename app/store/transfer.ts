import { setImmediate as nextTurn } from 'node:timers/promises';
import { deserialize, serialize } from 'node:v8';

/**
 * A long list crosses between the threads in slices, each of which takes the host about a millisecond: as
 * one message, a catalogue would stop the scanner and the sale screen for a third of a second.
 */
const SLICE_ROWS = 500;

type Slice = { keys: string[]; values: unknown[] } | { rows: unknown[] };

export function isLong(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > SLICE_ROWS;
}

export async function* inSlices(list: unknown[]): AsyncGenerator<Uint8Array> {
  for (let at = 0; at < list.length; at += SLICE_ROWS) {
    yield serialize(pack(list.slice(at, at + SLICE_ROWS)));
    await nextTurn();
  }
}

export function rowsOf(slice: Uint8Array): unknown[] {
  const packed: Slice = deserialize(slice);
  return 'rows' in packed ? packed.rows : unpack(packed.keys, packed.values);
}

/** Records that have the same keys, as a list's records mostly do, travel as one table: four times as fast. */
function pack(rows: unknown[]): Slice {
  const keys = keysOf(rows[0]);
  const values: unknown[] = [];
  for (const row of rows) {
    const own = keysOf(row);
    if (!own.length || own.length !== keys.length || !own.every((key, at) => key === keys[at]))
      return { rows };
    for (const key of keys) values.push((row as Record<string, unknown>)[key]);
  }
  return { keys, values };
}

function keysOf(row: unknown): string[] {
  return typeof row === 'object' && row !== null && !Array.isArray(row) ? Object.keys(row) : [];
}

function unpack(keys: string[], values: unknown[]): unknown[] {
  const rows: unknown[] = [];
  for (let at = 0; at < values.length; ) {
    const row: Record<string, unknown> = {};
    for (const key of keys) row[key] = values[at++];
    rows.push(row);
  }
  return rows;
}
