/** Splits the bytes from the serial port into codes. */
import type { ScannerCode } from './records.ts';

const IDLE_FLUSH_MS = 80;
/** A timer that is later than this shows that the host was busy, not that the scanner was silent. */
const LATE_TIMER_MS = 40;
const MIN_CODE_LEN = 3;
/** No code is this long. Constant noise on the cable must not fill the memory. */
const MAX_BYTES = 8192;

/** Removes control characters, but not GS (0x1d), which separates the parts of a marking code. */
export function decodeScan(bytes: Buffer): string {
  const textBytes = bytes.filter((byte) => byte === 0x1d || (byte >= 0x20 && byte !== 0x7f));
  return Buffer.from(textBytes).toString('latin1').trim();
}

export function createScanSplitter(emit: (code: string, reason: ScannerCode['reason']) => void) {
  let buffered: Buffer = Buffer.alloc(0);
  let silenceTimer: NodeJS.Timeout | undefined;

  function emitCode(length: number, reason: ScannerCode['reason']): void {
    const code = decodeScan(buffered.subarray(0, length));
    buffered = buffered.subarray(length + 1);
    if (code.length >= MIN_CODE_LEN) emit(code, reason);
  }

  function emitCodeAfterSilence(): void {
    const due = performance.now() + IDLE_FLUSH_MS;
    const onSilence = () =>
      performance.now() - due > LATE_TIMER_MS ? emitCodeAfterSilence() : emitCode(buffered.length, 'idle');
    silenceTimer = setTimeout(onSilence, IDLE_FLUSH_MS).unref();
  }

  function dropBuffered(): void {
    clearTimeout(silenceTimer);
    buffered = Buffer.alloc(0);
  }

  const findSuffix = () => buffered.findIndex((byte) => byte === 0x0d || byte === 0x0a);
  return {
    /** Forgets the bytes of an incomplete code. */
    dropBuffered,
    addBytes(chunk: Buffer): void {
      clearTimeout(silenceTimer);
      buffered = Buffer.concat([buffered, chunk]);
      for (let end = findSuffix(); end >= 0; end = findSuffix()) emitCode(end, 'suffix');
      if (buffered.length > MAX_BYTES) dropBuffered();
      else if (buffered.length > 0) emitCodeAfterSilence();
    },
  };
}
