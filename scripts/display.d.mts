/**
 * Gives the functions of `display.mjs` their types.
 */
export function hasVirtualDisplays(): boolean;
/**
 * Rejects if Xvfb fails or exits before reporting its display number.
 */
export function startDisplay(): Promise<{ name: string; stop(): void }>;
