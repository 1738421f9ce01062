/** Cuts what comes over the cable into codes. */
import type { ScannerCode } from './records.ts';

const IDLE_FLUSH_MS = 80;
/** A timer this late says that the host was busy, not that the scanner was silent. */
const LATE_MS = 40;
const MIN_CODE_LEN = 3;
/** More than any code holds; a line that rustles without a pause must not fill the memory. */
const MOST_BYTES = 8192;

/** GS stays: it parts the groups of a marking code. */
export function decodeFrame(bytes: Buffer): string {
  const kept = bytes.filter((byte) => byte === 0x1d || (byte >= 0x20 && byte !== 0x7f));
  return Buffer.from(kept).toString('latin1').trim();
}

export function createFramer(emit: (code: string, reason: ScannerCode['reason']) => void) {
  let rest: Buffer = Buffer.alloc(0);
  let idle: NodeJS.Timeout | undefined;

  function cut(length: number, reason: ScannerCode['reason']): void {
    const code = decodeFrame(rest.subarray(0, length));
    rest = rest.subarray(length + 1);
    if (code.length >= MIN_CODE_LEN) emit(code, reason);
  }

  function awaitSilence(): void {
    const due = performance.now() + IDLE_FLUSH_MS;
    const ended = () => (performance.now() - due > LATE_MS ? awaitSilence() : cut(rest.length, 'idle'));
    idle = setTimeout(ended, IDLE_FLUSH_MS).unref();
  }

  function drop(): void {
    clearTimeout(idle);
    rest = Buffer.alloc(0);
  }

  const suffix = () => rest.findIndex((byte) => byte === 0x0d || byte === 0x0a);
  return {
    /** Forgets a code that has only begun. */
    drop,
    take(chunk: Buffer): void {
      clearTimeout(idle);
      rest = Buffer.concat([rest, chunk]);
      for (let end = suffix(); end >= 0; end = suffix()) cut(end, 'suffix');
      if (rest.length > MOST_BYTES) drop();
      else if (rest.length > 0) awaitSilence();
    },
  };
}
