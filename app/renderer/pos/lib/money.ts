/** The sum moved to a multiple of the step, upwards or downwards. */
export function roundAmount(sum: number, step: number, direction: string): number {
  const steps = sum / step;
  return (direction === 'up' ? Math.ceil(steps) : Math.floor(steps)) * step;
}

/**
 * The sum of one line before discounts, in whole tenge. With a fiscal operator the line is rounded as the
 * operator does it, or the receipt would be refused; else the shop's rule counts ("none", "5up", "10down" …).
 */
export function lineSum(price: number, quantity: number, fiscal: boolean, mode: string): number {
  if (fiscal) return Math.round(price * (Math.round(quantity * 1000) / 1000) + 0.0000001);
  const raw = price * quantity;
  if (mode === 'none') return Math.round(raw);
  // 100 × 1.1 is 110.00000000000001, which a step would carry to 120.
  const clean = Math.round(raw * 1e6) / 1e6;
  return roundAmount(clean, Number.parseInt(mode, 10), mode.replace(/\d+/, ''));
}

/** What two amounts in tenge and tiyn leave, without the dust of binary fractions. */
export const hundredths = (amount: number) => Math.round(amount * 100) / 100;
