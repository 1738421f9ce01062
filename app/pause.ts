/** By the global timer, which a test's clock can move; that of `node:timers/promises` it can't. */
export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
