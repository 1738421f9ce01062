/**
 * Whose number stands in a field. One that the till has put there, at a touch, from before or by its own reckoning, is
 * replaced by the next digit or note: "500", then "700", is never 500 700. A point continues it. The mark lies on the field,
 * so whoever gives a number back gives it back, too.
 */
import { findById } from './dom.ts';
import { showReason } from './show-reason.ts';

/**
 * `exact` follows what it was reckoned from, `notes` add up, `most` is all that could be had of a larger number, and `short`
 * is a sum of hers that was too little, or before a code. Where the till has `taken` one away, what stands there is not
 * her word.
 */
export type NumberOrigin = 'till' | 'exact' | 'notes' | 'most' | 'short' | 'taken';

/** The digits of a number that was too large are over after this silence. */
const REST_OF_NUMBER_MS = 600;
let reducedAt = 0;

export const MIN_BARCODE_LENGTH = 8;

export function numberOriginOf(field: string): NumberOrigin | null {
  return (findById(field)?.dataset.own as NumberOrigin | '') || null;
}

export function setNumberOrigin(field: string, origin: NumberOrigin | null = 'till'): void {
  if (origin === 'most') reducedAt = performance.now();
  findById(field)?.setAttribute('data-own', origin ?? '');
}

/** What this key continues; from now on the number is hers. */
export function continueOrRestartNumber(field: string, text: string, key: string): string {
  const origin = numberOriginOf(field);
  // What follows at once is no number of its own: 5123 of 300 is no 3. Nor is a 0: behind 20 it makes 200.
  const isRestOfNumber =
    origin === 'most' && /^[\d.]/.test(key) && performance.now() - reducedAt < REST_OF_NUMBER_MS;
  setNumberOrigin(field, isRestOfNumber ? origin : null);
  if (!origin || isRestOfNumber || (origin === 'short' && /^0+$/.test(key))) return text;
  // Half of the most is nobody's number. And a second point begins the next one: after 0.5, ".7" is no 7.
  return origin === 'most' || /^\d/.test(key) || (key === '.' && text.includes('.')) ? '' : text;
}

/** Notes also add up with a sum that she has typed. */
export function addBanknote(field: string, amount: number, banknote: number): number {
  const origin = numberOriginOf(field);
  setNumberOrigin(field, 'notes');
  return origin && origin !== 'notes' && origin !== 'short' ? banknote : amount + banknote;
}

/** She has gone elsewhere and come back: what she typed there was complete. */
export function endNumberEntry(field: string): void {
  if (!/exact|taken/.test(numberOriginOf(field) ?? '')) setNumberOrigin(field);
}

/** A new sum that was typed behind the old one: neither of them may be left. */
export function clearOverlongSum(text: string): string {
  const [whole = ''] = text.split('.');
  if (whole.length < MIN_BARCODE_LENGTH) return text;
  showReason('Сумма получилась слишком большой — наберите её заново');
  return '';
}
