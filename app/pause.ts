/**
 * Uses the global `setTimeout`, because a test can control its clock. A test can't do this with the one from
 * `node:timers/promises`.
 */
export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
