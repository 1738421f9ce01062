/** Shows amounts in whole tenge. An amount that is missing in its record counts as 0. */
import { findById, withTengeSign } from './dom.ts';
import { formatNumber } from './format.ts';

export const amountOrZero = (value: unknown): number => Number(value) || 0;

/** "5 000 ₸" */
export const formatTenge = (value: unknown): string => `${formatNumber(amountOrZero(value))}\u00a0₸`;

export const tengeNodes = (value: unknown, sign = '') =>
  withTengeSign(sign + formatNumber(amountOrZero(value)));

export function setAmount(id: string, value: unknown, sign = ''): void {
  const element = findById(id);
  element?.replaceChildren(...tengeNodes(value, sign));
  if (element?.matches('.sum')) element.classList.toggle('long', Math.abs(amountOrZero(value)) >= 1_000_000);
}
