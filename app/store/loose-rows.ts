import { closeSync, existsSync, fstatSync, openSync } from 'node:fs';
import { breakIn, framesOf, PAGE, read } from './log-frames.ts';

/** The layout is that of https://www.sqlite.org/fileformat2.html. */
const SECTOR = 512;
const TABLE_LEAF = 13;
const INTEGER_BYTES = [0, 1, 2, 3, 4, 6, 8, 8, 0, 0];

export interface LooseRow {
  rowid: number;
  values: (string | number | null)[];
}

type ReadPage = (number: number) => Buffer;

/**
 * Every row that lies in the file, of whatever table, found by looking at each page. SQLite reaches a row only
 * through the header, the schema and the table's upper pages: one bad sector there hides all of them. Pages that
 * were freed are read as well, so a row may come twice, or after it was deleted. `onlyUnseen`: only what lies in
 * the log behind a bad spot, where SQLite stops reading it without a word.
 */
export function* looseRows(file: string, onlyUnseen = false): Generator<LooseRow> {
  const main = openSync(file, 'r');
  const log = existsSync(`${file}-wal`) ? openSync(`${file}-wal`, 'r') : null;
  try {
    const newer = log === null ? new Map<number, number>() : framesOf(log);
    const page: ReadPage = (number) =>
      newer.has(number) ? read(log!, newer.get(number)!, PAGE) : read(main, (number - 1) * PAGE, PAGE);
    const { size } = fstatSync(main);
    if (onlyUnseen) {
      // Beside an empty file SQLite reads nothing of the log.
      const unseen = log === null ? Infinity : size === 0 ? 0 : breakIn(log);
      for (const [number, at] of newer) if (at > unseen) yield* rowsOf(page(number), page);
      return;
    }
    const inFile = Array.from({ length: Math.ceil(size / PAGE) }, (_, at) => at + 1);
    for (const number of new Set([...newer.keys(), ...inFile])) yield* rowsOf(page(number), page);
  } finally {
    closeSync(main);
    if (log !== null) closeSync(log);
  }
}

function* rowsOf(leaf: Buffer, page: ReadPage): Generator<LooseRow> {
  for (const cell of cellsOf(leaf)) {
    try {
      const [length, afterLength] = varint(leaf, cell);
      const [rowid, start] = varint(leaf, afterLength);
      const values = valuesOf(payload(leaf, start, length, page));
      if (values) yield { rowid, values };
    } catch {
      // This cell points outside its page.
    }
  }
}

/** Where rows may begin. A page that has lost its first sector does not tell, so each place is tried. */
function cellsOf(leaf: Buffer): number[] {
  if (leaf[0] === TABLE_LEAF) {
    const length = Math.min(leaf.readUInt16BE(3), PAGE / 4);
    return Array.from({ length }, (_, cell) => leaf.readUInt16BE(8 + 2 * cell));
  }
  return leaf.subarray(0, SECTOR).some(Boolean) ? [] : [...leaf.keys()].filter((at) => leaf[at]);
}

/** A long row begins in its cell and goes on through a chain of pages. */
function payload(leaf: Buffer, start: number, length: number, page: ReadPage): Buffer {
  const most = PAGE - 35;
  if (length <= most) return leaf.subarray(start, start + length);
  const least = Math.floor(((PAGE - 12) * 32) / 255) - 23;
  const fitting = least + ((length - least) % (PAGE - 4));
  const here = fitting <= most ? fitting : least;
  const parts = [leaf.subarray(start, start + here)];
  const seen = new Set<number>();
  for (
    let next = leaf.readUInt32BE(start + here);
    next && !seen.has(next) && seen.size * (PAGE - 4) < length;
  ) {
    seen.add(next);
    const more = page(next);
    parts.push(more.subarray(4));
    next = more.readUInt32BE(0);
  }
  return Buffer.concat(parts).subarray(0, length);
}

/** Null when the values don't fill the row exactly: then it is none. */
function valuesOf(row: Buffer): LooseRow['values'] | null {
  const values: LooseRow['values'] = [];
  const [headerEnd, firstType] = varint(row, 0);
  let at = headerEnd;
  for (let next = firstType; next < headerEnd && at <= row.length; ) {
    const [type, after] = varint(row, next);
    const length = type >= 12 ? Math.floor((type - 12) / 2) : (INTEGER_BYTES[type] ?? 0);
    if (type >= 12) values.push(row.toString('utf8', at, at + length));
    else if (type === 8 || type === 9) values.push(type - 8);
    else values.push(length > 0 && length <= 6 ? row.readIntBE(at, length) : null);
    next = after;
    at += length;
  }
  return at === row.length ? values : null;
}

/** The number that begins here, and where it ends. */
function varint(bytes: Buffer, start: number): [value: number, end: number] {
  let value = 0;
  for (let at = start; ; at++) {
    const byte = bytes.readUInt8(at);
    value = value * 128 + (byte & 127);
    if (byte < 128) return [value, at + 1];
  }
}
