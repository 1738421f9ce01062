/** Rounds a sum up or down to a multiple of `step`. */
export function roundAmount(sum: number, step: number, direction: string): number {
  const steps = sum / step;
  return (direction === 'up' ? Math.ceil(steps) : Math.floor(steps)) * step;
}

/** Rounds to whole tiyn, because binary fractions are not exact: 0.1 + 0.2 is 0.30000000000000004. */
export const roundToHundredths = (amount: number) => Math.round(amount * 100) / 100;

/**
 * Rounds half a tenge up, even if 16.5 was calculated as 16.499999999999996. Don't round `amount` to tiyn
 * before: 16.496 would become 16.5, and then 17.
 */
export const roundToWholeTenge = (amount: number) => Math.round(amount + 0.0000001);
