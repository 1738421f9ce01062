/** The sum moved to a multiple of the step, upwards or downwards. */
export function roundAmount(sum: number, step: number, direction: string): number {
  const steps = sum / step;
  return (direction === 'up' ? Math.ceil(steps) : Math.floor(steps)) * step;
}

/** What two amounts in tenge and tiyn leave, without the dust of binary fractions. */
export const hundredths = (amount: number) => Math.round(amount * 100) / 100;
