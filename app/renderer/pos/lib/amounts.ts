/** Whole tenge on the screen, of records in which any amount may be missing. */
import { find, withTenge } from './dom.ts';
import { formatNumber } from './format.ts';

export const amountOf = (value: unknown): number => Number(value) || 0;

/** "5 000 ₸" */
export const tenge = (value: unknown): string => `${formatNumber(amountOf(value))}\u00a0₸`;

export const tengeNodes = (value: unknown, sign = '') => withTenge(sign + formatNumber(amountOf(value)));

export function setAmount(id: string, value: unknown, sign = ''): void {
  const element = find(id);
  element?.replaceChildren(...tengeNodes(value, sign));
  if (element?.matches('.sum')) element.classList.toggle('long', Math.abs(amountOf(value)) >= 1_000_000);
}
