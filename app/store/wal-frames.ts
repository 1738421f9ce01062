/** SQLite's write-ahead log, read without SQLite: https://www.sqlite.org/fileformat2.html#the_write_ahead_log */
import { fstatSync, readSync } from 'node:fs';

/** The size that our files have. */
export const PAGE_BYTES = 4096;
const LOG_HEADER_BYTES = 32;
const FRAME_HEADER_BYTES = 24;
const FRAME_BYTES = FRAME_HEADER_BYTES + PAGE_BYTES;

/** What the disk can't give reads as zeros. */
export function readBytesOrZeros(file: number, position: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  try {
    readSync(file, bytes, 0, length, position);
  } catch {
    bytes.fill(0);
  }
  return bytes;
}

/** Where the log has the newest version of a page. Frames of its earlier rounds carry another salt. */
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

/** The mark of the log's present round. The first sector may be lost, and the first frame's header with it. */
function currentSalt(log: number): Buffer {
  const header = readBytesOrZeros(log, 0, LOG_HEADER_BYTES);
  const checksum = headerChecksum(header);
  const isIntact = checksum[0] === header.readUInt32BE(24) && checksum[1] === header.readUInt32BE(28);
  return isIntact && checksum[0]
    ? header.subarray(16, 24)
    : readBytesOrZeros(log, LOG_HEADER_BYTES + FRAME_BYTES + 8, 8);
}

/**
 * Where the chain of checksums breaks, or nowhere. A power cut tears the latest transaction alone, for each begins
 * only when the one before is on the disk: so a break counts when a transaction has begun behind its own one. Save
 * batches don't wait for the disk, but of money records none is ever left to them.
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
    // The last frame of a transaction tells the size of the file.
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

/** The log's own checksum, which goes on from frame to frame. */
function addToChecksum(checksum: Uint32Array, bytes: Buffer, isLittle: boolean): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let at = 0; at < bytes.length; at += 8) {
    checksum[0]! += view.getUint32(at, isLittle) + checksum[1]!;
    checksum[1]! += view.getUint32(at + 4, isLittle) + checksum[0]!;
  }
}
