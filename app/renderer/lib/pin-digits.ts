/**
 * Whoever has hit a key too many or too few types on while the PIN is refused, and that would spoil the right one. So
 * behind a refusal the last four digits are the PIN: at once where a pause stands before them, else when one follows.
 */
const PIN_LENGTH = 4;
const MIN_PAUSE_MS = 500;
const MAX_PAUSE_MS = 1500;
/** A slow hand pauses before each digit, but never so much longer than before the last one. */
const PAUSE_FACTOR = 1.5;

let isPinRefused = false;
let lastDigitAt = Number.NEGATIVE_INFINITY;
let lastGapMs = 0;
/** Digits since the latest pause. Behind a refusal it is no number until there was one. */
let digitsSincePause = 0;
let sendTimer: ReturnType<typeof setTimeout> | undefined;

const pauseMs = () => Math.min(MAX_PAUSE_MS, Math.max(MIN_PAUSE_MS, PAUSE_FACTOR * lastGapMs));
const isPinCertain = () => !isPinRefused || digitsSincePause === PIN_LENGTH;

/** False once the PIN is sent, or she erases or leaves: what stands there then is what she wants. */
export function setPinRefused(isRefused = true): void {
  isPinRefused = isRefused;
  digitsSincePause = Number.NaN;
  clearTimeout(sendTimer);
}

/** The PIN with one more digit, and null for one that comes too late. Whoever gets a whole one calls `sendWhenTyped`. */
export function addPinDigit(pin: string, digit: string): string | null {
  const now = performance.now();
  const hasPaused = now - lastDigitAt >= pauseMs();
  lastGapMs = now - lastDigitAt;
  lastDigitAt = now;
  if (pin.length === PIN_LENGTH && isPinCertain()) return null;
  clearTimeout(sendTimer);
  digitsSincePause = hasPaused ? 1 : digitsSincePause + 1;
  return (pin + digit).slice(-PIN_LENGTH);
}

/** Sends a whole PIN, unless it may go on. */
export function sendWhenTyped(send: () => void): void {
  clearTimeout(sendTimer);
  if (isPinCertain()) send();
  else sendTimer = setTimeout(send, pauseMs());
}
