/**
 * Collects the digits of a PIN. A cashier who has typed a digit too many or too few may still be typing when
 * the PIN is refused. These late digits must not become part of the next PIN. So after a refusal, four digits
 * are sent immediately only if they follow a pause. Otherwise the last four are sent after the next pause.
 */
const PIN_LENGTH = 4;
const MIN_PAUSE_MS = 500;
const MAX_PAUSE_MS = 1500;
/** For a slow typist, only a gap this many times as long as the gap before it counts as a pause. */
const PAUSE_FACTOR = 1.5;

let isPinRefused = false;
let lastDigitAt = Number.NEGATIVE_INFINITY;
let lastGapMs = 0;
/** Digits since the last pause. After a refusal it is `NaN` until there is a pause. */
let digitsSincePause = 0;
let sendTimer: ReturnType<typeof setTimeout> | undefined;

const pauseMs = () => Math.min(MAX_PAUSE_MS, Math.max(MIN_PAUSE_MS, PAUSE_FACTOR * lastGapMs));
const isPinCertain = () => !isPinRefused || digitsSincePause === PIN_LENGTH;

/**
 * Call it after a refusal, because late digits may follow. Call it with `false` when the PIN is sent, and
 * when the cashier erases a digit or leaves the page: then no late digits are expected.
 */
export function setPinRefused(isRefused = true): void {
  isPinRefused = isRefused;
  digitsSincePause = Number.NaN;
  clearTimeout(sendTimer);
}

/**
 * Returns the PIN with the new digit, or null if the PIN was already complete. After a refusal, a fifth digit
 * removes the first one instead, unless the four digits followed a pause. When the PIN has four digits, the
 * caller calls `sendWhenTyped`.
 */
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

/** Sends a complete PIN: immediately, or after a pause if more digits may follow. */
export function sendWhenTyped(send: () => void): void {
  clearTimeout(sendTimer);
  if (isPinCertain()) send();
  else sendTimer = setTimeout(send, pauseMs());
}
