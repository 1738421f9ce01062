import { closeSync, existsSync, fstatSync, openSync } from 'node:fs';
import { findBrokenFrame, newestPageOffsets, PAGE_BYTES, readBytesOrZeros } from './wal-frames.ts';

/** The code below follows the description of SQLite's files: https://www.sqlite.org/fileformat2.html */
const SECTOR_BYTES = 512;
const TABLE_LEAF_TYPE = 13;
const INTEGER_BYTES = [0, 1, 2, 3, 4, 6, 8, 8, 0, 0];

export interface RawRow {
  rowid: number;
  values: (string | number | null)[];
}

type ReadPage = (number: number) => Buffer;

/**
 * Reads the rows of all tables directly from the pages of the file, without SQLite. SQLite finds rows only
 * through the header, the schema and the upper pages of a table, so one bad sector there hides all rows.
 * Pages that SQLite no longer uses are read, too. So a row can appear twice, or after it was deleted.
 * `onlyHidden` reads only the rows in the write-ahead log that come after a damaged place. SQLite stops
 * reading there without an error.
 */
export function* readRawRows(file: string, onlyHidden = false): Generator<RawRow> {
  const main = openSync(file, 'r');
  const log = existsSync(`${file}-wal`) ? openSync(`${file}-wal`, 'r') : null;
  try {
    const newestOffsets = log === null ? new Map<number, number>() : newestPageOffsets(log);
    const readPage: ReadPage = (number) =>
      newestOffsets.has(number)
        ? readBytesOrZeros(log!, newestOffsets.get(number)!, PAGE_BYTES)
        : readBytesOrZeros(main, (number - 1) * PAGE_BYTES, PAGE_BYTES);
    const { size } = fstatSync(main);
    if (onlyHidden) {
      // If the database file is empty, SQLite reads nothing from the log, so all rows of the log are hidden.
      const brokenAt = log === null ? Infinity : size === 0 ? 0 : findBrokenFrame(log);
      for (const [number, at] of newestOffsets)
        if (at > brokenAt) yield* rowsOnPage(readPage(number), readPage);
      return;
    }
    const inFile = Array.from({ length: Math.ceil(size / PAGE_BYTES) }, (_, at) => at + 1);
    for (const number of new Set([...newestOffsets.keys(), ...inFile]))
      yield* rowsOnPage(readPage(number), readPage);
  } finally {
    closeSync(main);
    if (log !== null) closeSync(log);
  }
}

function* rowsOnPage(leaf: Buffer, readPage: ReadPage): Generator<RawRow> {
  for (const cell of cellOffsets(leaf)) {
    try {
      const [length, afterLength] = readVarint(leaf, cell);
      const [rowid, start] = readVarint(leaf, afterLength);
      const values = readValues(readPayload(leaf, start, length, readPage));
      if (values) yield { rowid, values };
    } catch {
      // This cell points outside its page, so it contains no row.
    }
  }
}

/**
 * The positions at which a row may begin. A page without its first sector has no list of them, so every
 * position is tried.
 */
function cellOffsets(leaf: Buffer): number[] {
  if (leaf[0] === TABLE_LEAF_TYPE) {
    const length = Math.min(leaf.readUInt16BE(3), PAGE_BYTES / 4);
    return Array.from({ length }, (_, cell) => leaf.readUInt16BE(8 + 2 * cell));
  }
  return leaf.subarray(0, SECTOR_BYTES).some(Boolean) ? [] : [...leaf.keys()].filter((at) => leaf[at]);
}

/** A long row begins in its cell and continues on other pages. Each page names the next one. */
function readPayload(leaf: Buffer, start: number, length: number, readPage: ReadPage): Buffer {
  const maxLocalLength = PAGE_BYTES - 35;
  if (length <= maxLocalLength) return leaf.subarray(start, start + length);
  const minLocalLength = Math.floor(((PAGE_BYTES - 12) * 32) / 255) - 23;
  const fittingLength = minLocalLength + ((length - minLocalLength) % (PAGE_BYTES - 4));
  const localLength = fittingLength <= maxLocalLength ? fittingLength : minLocalLength;
  const parts = [leaf.subarray(start, start + localLength)];
  const seen = new Set<number>();
  for (
    let next = leaf.readUInt32BE(start + localLength);
    next && !seen.has(next) && seen.size * (PAGE_BYTES - 4) < length;
  ) {
    seen.add(next);
    const nextPage = readPage(next);
    parts.push(nextPage.subarray(4));
    next = nextPage.readUInt32BE(0);
  }
  return Buffer.concat(parts).subarray(0, length);
}

/** Returns null if the values don't fill these bytes exactly, because then this is not a row. */
function readValues(row: Buffer): RawRow['values'] | null {
  const values: RawRow['values'] = [];
  const [headerEnd, firstType] = readVarint(row, 0);
  let at = headerEnd;
  for (let next = firstType; next < headerEnd && at <= row.length; ) {
    const [type, after] = readVarint(row, next);
    const length = type >= 12 ? Math.floor((type - 12) / 2) : (INTEGER_BYTES[type] ?? 0);
    if (type >= 12) values.push(row.toString('utf8', at, at + length));
    else if (type === 8 || type === 9) values.push(type - 8);
    else values.push(length > 0 && length <= 6 ? row.readIntBE(at, length) : null);
    next = after;
    at += length;
  }
  return at === row.length ? values : null;
}

/** Reads a number of variable length, and returns it with the position after it. */
function readVarint(bytes: Buffer, start: number): [value: number, end: number] {
  let value = 0;
  for (let at = start; ; at++) {
    const byte = bytes.readUInt8(at);
    value = value * 128 + (byte & 127);
    if (byte < 128) return [value, at + 1];
  }
}
