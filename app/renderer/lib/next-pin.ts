/**
 * Whoever has hit a key too many or too few types on while the PIN is refused, and that would spoil the right one. So
 * behind a refusal the last four digits are the PIN: at once where a pause stands before them, else when one follows.
 */
const PIN_LENGTH = 4;
const SHORTEST_MS = 500;
const LONGEST_MS = 1500;
/** A slow hand pauses before each digit, but never so much longer than before the last one. */
const LONGER = 1.5;

let isRefused = false;
let lastAt = Number.NEGATIVE_INFINITY;
let gap = 0;
/** Digits since the latest pause. Behind a refusal it is no number until there was one. */
let sincePause = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

const pauseMs = () => Math.min(LONGEST_MS, Math.max(SHORTEST_MS, LONGER * gap));
const isCertain = () => !isRefused || sincePause === PIN_LENGTH;

/** False once the PIN is sent, or she erases or leaves: what stands there then is what she wants. */
export function pinRefused(refused = true): void {
  isRefused = refused;
  sincePause = Number.NaN;
  clearTimeout(timer);
}

/** The PIN with one more digit, and null for one that comes too late. Whoever gets a whole one calls `onceTyped`. */
export function withDigit(pin: string, digit: string): string | null {
  const now = performance.now();
  const hasPaused = now - lastAt >= pauseMs();
  gap = now - lastAt;
  lastAt = now;
  if (pin.length === PIN_LENGTH && isCertain()) return null;
  clearTimeout(timer);
  sincePause = hasPaused ? 1 : sincePause + 1;
  return (pin + digit).slice(-PIN_LENGTH);
}

/** Sends a whole PIN, unless it may go on. */
export function onceTyped(send: () => void): void {
  clearTimeout(timer);
  if (isCertain()) send();
  else timer = setTimeout(send, pauseMs());
}
