import { continueOrRestartNumber } from './number-origin.ts';

/** Returns the typed price with the next key: a digit, a point or `back`. It has at most two decimals. */
export function applyPriceKey(field: string, typed: string, key: string): string {
  const text = continueOrRestartNumber(field, typed, key);
  const [, decimals] = text.split('.');
  if (key === 'back') return text.slice(0, -1);
  if (key === '.' && decimals !== undefined) return text;
  return decimals !== undefined && decimals.length >= 2 ? text : text + key;
}

/** The typed price, or null if it is not above zero. */
export function parsePrice(text: string): number | null {
  const price = Number.parseFloat(text);
  return price > 0 ? price : null;
}
