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
const TYPING_MS = 1000;
let cutAt = 0;

/** The shortest barcode has one more. */
const MOST_DIGITS = 7;

export function ownOf(field: string): Own | null {
  return (find(field)?.dataset.own as Own | undefined) ?? null;
}

export function markOwn(field: string, own: Own | null = 'till'): void {
  const element = find(field);
  if (own === 'most') cutAt = performance.now();
  if (own) element?.setAttribute('data-own', own);
  else element?.removeAttribute('data-own');
}

/** What this key continues; from now on the number is hers. */
export function continued(field: string, text: string, key: string): string {
  const own = ownOf(field);
  markOwn(field, null);
  // No number begins with 0: that still belongs to the one that was too large, or too little.
  if (key === '0' && (own === 'most' || own === 'short')) return text;
  // Nor does one begin with the end of another: 5123 of 300 is no 3. And half of the most is nobody's number.
  const goesOn = text.length > 1 && /\d/.test(key) && performance.now() - cutAt < TYPING_MS;
  if (own === 'most') return key === '.' || goesOn ? text : '';
  // A second point begins the next one: after 0.5, ".7" is no 7.
  return own && (/^\d/.test(key) || (key === '.' && text.includes('.'))) ? '' : text;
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
  if (whole.length <= MOST_DIGITS) return text;
  sayWhy('Сумма получилась слишком большой — наберите её заново');
  return '';
}
