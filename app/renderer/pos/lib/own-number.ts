/**
 * Whose number stands in a field. One that the till has put there, at a touch, from before or by its own reckoning, is
 * replaced by the next digit or note: "500", then "700", is never 500 700. A point continues it. The mark lies on the field,
 * so whoever gives a number back gives it back, too.
 */
import { find } from './dom.ts';
import { sayWhy } from './say-why.ts';

/** `exact` follows what it was reckoned from, `notes` add up, and `most` is all that could be had of a larger number. */
export type Own = 'till' | 'exact' | 'notes' | 'most';

/** The shortest barcode has one more. */
const MOST_DIGITS = 7;

export function ownOf(field: string): Own | null {
  return (find(field)?.dataset.own as Own | undefined) ?? null;
}

export function markOwn(field: string, own: Own | null = 'till'): void {
  const element = find(field);
  if (own) element?.setAttribute('data-own', own);
  else element?.removeAttribute('data-own');
}

/** What this key continues; from now on the number is hers. */
export function continued(field: string, text: string, key: string): string {
  const own = ownOf(field);
  markOwn(field, null);
  // No number begins with 0: that still belongs to the one that was too large. And half of the most is nobody's number.
  if (own === 'most') return key === '0' || key === '.' ? text : '';
  // A second point begins the next one: after 0.5, ".7" is no 7.
  return own && (/^\d/.test(key) || (key === '.' && text.includes('.'))) ? '' : text;
}

/** Notes also add up with a sum that she has typed. */
export function withNote(field: string, amount: number, note: number): number {
  const own = ownOf(field);
  markOwn(field, 'notes');
  return own && own !== 'notes' ? note : amount + note;
}

/** She has gone elsewhere and come back: what she typed there was complete. */
export function markLeft(field: string): void {
  if (ownOf(field) !== 'exact') markOwn(field);
}

/** A new sum that was typed behind the old one: neither of them may be left. */
export function sumInReach(text: string): string {
  const [whole = ''] = text.split('.');
  if (whole.length <= MOST_DIGITS) return text;
  sayWhy('Сумма получилась слишком большой — наберите её заново');
  return '';
}
