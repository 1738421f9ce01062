/**
 * Reads SQLite's write-ahead log without SQLite. Its parts are called frames. Each frame has a new version of
 * one page. See https://www.sqlite.org/fileformat2.html#the_write_ahead_log
 */
import { fstatSync, readSync } from 'node:fs';

/** The page size of the till's database files. */
export const PAGE_BYTES = 4096;
const LOG_HEADER_BYTES = 32;
const FRAME_HEADER_BYTES = 24;
const FRAME_BYTES = FRAME_HEADER_BYTES + PAGE_BYTES;

/** Bytes that the disk can't read are returned as zeros. */
export function readBytesOrZeros(file: number, position: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  try {
    readSync(file, bytes, 0, length, position);
  } catch {
    bytes.fill(0);
  }
  return bytes;
}

/**
 * The position of the newest version of each page in the log. SQLite writes the log again from the start from
 * time to time, so old frames can follow the new ones. Old frames have another salt.
 */
export function newestPageOffsets(log: number): Map<number, number> {
  const offsets = new Map<number, number>();
  const salt = currentSalt(log);
  const { size } = fstatSync(log);
  for (let at = LOG_HEADER_BYTES; at + FRAME_BYTES <= size; at += FRAME_BYTES) {
    const header = readBytesOrZeros(log, at, FRAME_HEADER_BYTES);
    if (salt.equals(header.subarray(8, 16))) offsets.set(header.readUInt32BE(0), at + FRAME_HEADER_BYTES);
  }
  return offsets;
}

/**
 * The salt of the new frames. It is in the log's header and in every frame. If the first sector is damaged,
 * the header and the first frame's header are lost, so the salt is taken from the second frame.
 */
function currentSalt(log: number): Buffer {
  const header = readBytesOrZeros(log, 0, LOG_HEADER_BYTES);
  const checksum = headerChecksum(header);
  const isIntact = checksum[0] === header.readUInt32BE(24) && checksum[1] === header.readUInt32BE(28);
  return isIntact && checksum[0]
    ? header.subarray(16, 24)
    : readBytesOrZeros(log, LOG_HEADER_BYTES + FRAME_BYTES + 8, 8);
}

/**
 * The position of the first damaged frame, or Infinity.
 * A power cut can damage only the latest transaction, because each transaction begins after the previous one
 * is on the disk. So a wrong checksum counts as damage only if another transaction comes after it. This is
 * not true for save batches, which do not wait for the disk, but money records are never written in this way.
 */
export function findBrokenFrame(log: number): number {
  const header = readBytesOrZeros(log, 0, LOG_HEADER_BYTES);
  const salt = currentSalt(log);
  const checksum = headerChecksum(header);
  let brokenAt = 0;
  let isCommitted = false;
  const { size } = fstatSync(log);
  for (let at = LOG_HEADER_BYTES; at + FRAME_BYTES <= size; at += FRAME_BYTES) {
    const frame = readBytesOrZeros(log, at, brokenAt ? FRAME_HEADER_BYTES : FRAME_BYTES);
    const hasCurrentSalt = salt.equals(frame.subarray(8, 16));
    if (brokenAt && hasCurrentSalt && isCommitted) return brokenAt;
    if (!brokenAt) {
      addToChecksum(checksum, frame.subarray(0, 8), isLittleEndian(header));
      addToChecksum(checksum, frame.subarray(FRAME_HEADER_BYTES), isLittleEndian(header));
      const isIntact = checksum[0] === frame.readUInt32BE(16) && checksum[1] === frame.readUInt32BE(20);
      if (!hasCurrentSalt || !isIntact) brokenAt = at;
    }
    // Only the last frame of a transaction contains the size of the file. The next frame belongs to another
    // transaction.
    if (brokenAt && hasCurrentSalt && frame.readUInt32BE(4) > 0) isCommitted = true;
  }
  return Infinity;
}

const isLittleEndian = (header: Buffer) => header.readUInt32BE(0) % 2 === 0;

function headerChecksum(header: Buffer): Uint32Array {
  const checksum = new Uint32Array(2);
  addToChecksum(checksum, header.subarray(0, 24), isLittleEndian(header));
  return checksum;
}

/** Adds bytes to the log's checksum. The checksum of a frame includes all frames before it. */
function addToChecksum(checksum: Uint32Array, bytes: Buffer, isLittle: boolean): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let at = 0; at < bytes.length; at += 8) {
    checksum[0]! += view.getUint32(at, isLittle) + checksum[1]!;
    checksum[1]! += view.getUint32(at + 4, isLittle) + checksum[0]!;
  }
}
