import { roundToHundredths } from '../../lib/money.ts';

/** "8,18" and "8.18" are both 8.18. An empty or unreadable text means no discount. */
export function _parseDiscountPct(raw: unknown): number {
  const value = Number.parseFloat(String(raw ?? '').replace(',', '.'));
  return Number.isFinite(value) && value > 0 ? roundToHundredths(value) : 0;
}

/**
 * The text of a percent after a number button was pressed: at most 100, with at most two decimals, and never
 * above the shop's limit.
 */
export function applyPercentKey(text: string, key: string, limit: number): string {
  const [whole = '', decimals] = text.split('.');
  if (key === '.') return decimals === undefined ? `${text || '0'}.` : text;
  if (decimals === undefined ? whole.length >= 3 : decimals.length >= 2) return text;
  const longer = text + key;
  return _parseDiscountPct(longer) > limit ? String(limit) : longer;
}
