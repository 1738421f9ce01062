/** The sum moved to a multiple of the step, upwards or downwards. */
export function roundAmount(sum: number, step: number, direction: string): number {
  const steps = sum / step;
  return (direction === 'up' ? Math.ceil(steps) : Math.floor(steps)) * step;
}

/** What two amounts in tenge and tiyn leave, without the dust of binary fractions. */
export const roundToHundredths = (amount: number) => Math.round(amount * 100) / 100;

/** Half a tenge goes upwards, also where binary fractions make 16.499999999999996 of 16.5. Nothing is rounded before. */
export const roundToWholeTenge = (amount: number) => Math.round(amount + 0.0000001);
