/**
 * Whose number stands in a field. One that the till has put there, at a touch, from before or by its own reckoning, is
 * replaced by the next digit or note: "500", then "700", is never 500 700. A point continues it. The mark lies on the field,
 * so whoever gives a number back gives it back, too.
 */
import { find } from './dom.ts';
import { sayWhy } from './say-why.ts';

/**
 * `exact` follows what it was reckoned from, `notes` add up, `most` is all that could be had of a larger number, and `short`
 * is a sum of hers that was too little, or before a code. Where the till has `taken` one away, what stands there is not
 * her word.
 */
export type Own = 'till' | 'exact' | 'notes' | 'most' | 'short' | 'taken';

/** The digits of a number that was too large are over after this silence. */
const TYPING_MS = 600;
let cutAt = 0;

export const SHORTEST_BARCODE = 8;

export function ownOf(field: string): Own | null {
  return (find(field)?.dataset.own as Own | '') || null;
}

export function markOwn(field: string, own: Own | null = 'till'): void {
  if (own === 'most') cutAt = performance.now();
  find(field)?.setAttribute('data-own', own ?? '');
}

/** What this key continues; from now on the number is hers. */
export function continued(field: string, text: string, key: string): string {
  const own = ownOf(field);
  // What follows at once is no number of its own: 5123 of 300 is no 3. Nor is a 0: behind 20 it makes 200.
  const goesOn = own === 'most' && /^[\d.]/.test(key) && performance.now() - cutAt < TYPING_MS;
  markOwn(field, goesOn ? own : null);
  if (!own || goesOn || (own === 'short' && /^0+$/.test(key))) return text;
  // Half of the most is nobody's number. And a second point begins the next one: after 0.5, ".7" is no 7.
  return own === 'most' || /^\d/.test(key) || (key === '.' && text.includes('.')) ? '' : text;
}

/** Notes also add up with a sum that she has typed. */
export function withNote(field: string, amount: number, note: number): number {
  const own = ownOf(field);
  markOwn(field, 'notes');
  return own && own !== 'notes' && own !== 'short' ? note : amount + note;
}

/** She has gone elsewhere and come back: what she typed there was complete. */
export function markLeft(field: string): void {
  if (!/exact|taken/.test(ownOf(field) ?? '')) markOwn(field);
}

/** A new sum that was typed behind the old one: neither of them may be left. */
export function sumInReach(text: string): string {
  const [whole = ''] = text.split('.');
  if (whole.length < SHORTEST_BARCODE) return text;
  sayWhy('Сумма получилась слишком большой — наберите её заново');
  return '';
}
