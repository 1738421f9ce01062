/** SQLite's write-ahead log, read without SQLite: https://www.sqlite.org/fileformat2.html#the_write_ahead_log */
import { fstatSync, readSync } from 'node:fs';

/** The size that our files have. */
export const PAGE = 4096;
const LOG_HEADER = 32;
const FRAME_HEADER = 24;
const FRAME = FRAME_HEADER + PAGE;

/** What the disk can't give reads as zeros. */
export function read(file: number, position: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  try {
    readSync(file, bytes, 0, length, position);
  } catch {
    bytes.fill(0);
  }
  return bytes;
}

/** Where the log has the newest version of a page. Frames of its earlier rounds carry another salt. */
export function framesOf(log: number): Map<number, number> {
  const frames = new Map<number, number>();
  const salt = saltOf(log);
  const { size } = fstatSync(log);
  for (let at = LOG_HEADER; at + FRAME <= size; at += FRAME) {
    const header = read(log, at, FRAME_HEADER);
    if (salt.equals(header.subarray(8, 16))) frames.set(header.readUInt32BE(0), at + FRAME_HEADER);
  }
  return frames;
}

/** The mark of the log's present round. The first sector may be lost, and the first frame's header with it. */
function saltOf(log: number): Buffer {
  const header = read(log, 0, LOG_HEADER);
  const sums = sumsOf(header);
  const isWhole = sums[0] === header.readUInt32BE(24) && sums[1] === header.readUInt32BE(28);
  return isWhole && sums[0] ? header.subarray(16, 24) : read(log, LOG_HEADER + FRAME + 8, 8);
}

/**
 * Where the chain of checksums breaks, or nowhere. A power cut tears the latest transaction alone, for each begins
 * only when the one before is on the disk: so a break counts when a transaction has begun behind its own one. Save
 * batches don't wait for the disk, but of money records none is ever left to them.
 */
export function breakIn(log: number): number {
  const header = read(log, 0, LOG_HEADER);
  const salt = saltOf(log);
  const sums = sumsOf(header);
  let broken = 0;
  let isCommitted = false;
  const { size } = fstatSync(log);
  for (let at = LOG_HEADER; at + FRAME <= size; at += FRAME) {
    const frame = read(log, at, broken ? FRAME_HEADER : FRAME);
    const isOfRound = salt.equals(frame.subarray(8, 16));
    if (broken && isOfRound && isCommitted) return broken;
    if (!broken) {
      addTo(sums, frame.subarray(0, 8), isLittle(header));
      addTo(sums, frame.subarray(FRAME_HEADER), isLittle(header));
      const isWhole = sums[0] === frame.readUInt32BE(16) && sums[1] === frame.readUInt32BE(20);
      if (!isOfRound || !isWhole) broken = at;
    }
    // The last frame of a transaction tells the size of the file.
    if (broken && isOfRound && frame.readUInt32BE(4) > 0) isCommitted = true;
  }
  return Infinity;
}

const isLittle = (header: Buffer) => header.readUInt32BE(0) % 2 === 0;

function sumsOf(header: Buffer): Uint32Array {
  const sums = new Uint32Array(2);
  addTo(sums, header.subarray(0, 24), isLittle(header));
  return sums;
}

/** The log's own checksum, which goes on from frame to frame. */
function addTo(sums: Uint32Array, bytes: Buffer, little: boolean): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let at = 0; at < bytes.length; at += 8) {
    sums[0]! += view.getUint32(at, little) + sums[1]!;
    sums[1]! += view.getUint32(at + 4, little) + sums[0]!;
  }
}
