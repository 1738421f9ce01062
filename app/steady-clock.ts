const clockStart = Date.now() - performance.now();

/**
 * Milliseconds since 1970 by the clock as it stood when the program began. Waits are measured by it: a clock set
 * back by a day, as happens when the line returns and the time with it, would make them last a day.
 */
export function steadyNow(): number {
  return clockStart + performance.now();
}
