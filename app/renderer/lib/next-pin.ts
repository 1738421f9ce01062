/**
 * Whoever has hit a key too many or too few types on while the PIN is refused. What that leaves in the field would spoil
 * the right PIN, and the rest of that one the next.
 */

/** No quick hand pauses so long within its PIN … */
const PAUSE_MS = 500;
/** … and a slow one not so much longer than before its last key. */
const LONGER = 1.5;

let isRefused = false;
let lastAt = Number.NEGATIVE_INFINITY;
let pause = 0;

/** False once the cashier erases: what stands there then is what she wants. */
export function pinRefused(refused = true): void {
  isRefused = refused;
}

/** Asked at every digit, also one that comes too late: whether the next PIN begins with it, whatever stands there. */
export function beginsPin(): boolean {
  const now = performance.now();
  const usual = pause;
  pause = now - lastAt;
  lastAt = now;
  const begins = isRefused && pause >= Math.max(PAUSE_MS, LONGER * usual);
  if (begins) isRefused = false;
  return begins;
}
