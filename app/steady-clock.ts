const clockStart = Date.now() - performance.now();

/**
 * Milliseconds since 1970. Unlike `Date.now()`, it ignores changes of the computer's clock after the start of
 * the program. Use it to measure waiting times: when the connection returns, the clock may be set back by a
 * day, and a wait would then last a day longer.
 */
export function steadyNow(): number {
  return clockStart + performance.now();
}
