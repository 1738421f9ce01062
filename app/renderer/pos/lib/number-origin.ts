/**
 * Remembers for each number field whether the cashier or the till has put the number there. The next digit
 * continues a number of the cashier, but replaces a number of the till: "500" and then "700" never become
 * 500700. A decimal point usually continues both. Code that restores an old number must also restore its
 * origin.
 */
import { findById } from './dom.ts';
import { showReason } from './show-reason.ts';

/**
 * - `till`: the till has put the number there.
 * - `left`: the cashier has typed it, and then left or touched the field. "Стереть" still removes only its
 *   last digit.
 * - `exact`: the till has calculated it from other sums, and does so again when they change.
 * - `notes`: the sum of the touched banknotes. The next banknote is added.
 * - `most`: the cashier has typed more than possible, so the till has put the maximum there.
 * - `short`: the cashier has typed it, but it was too little, or a scan came after it.
 * - `taken`: the till has removed a number of the cashier, so the present number is not the cashier's choice.
 */
export type NumberOrigin = 'till' | 'left' | 'exact' | 'notes' | 'most' | 'short' | 'taken';

/** Milliseconds after the maximum was put into a field. Until then, digits still belong to the old number. */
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

/**
 * Returns the text to which the key is added: the old text, or an empty text if the key begins a new number.
 * From now on the number counts as typed by the cashier.
 */
export function continueOrRestartNumber(field: string, text: string, key: string): string {
  const origin = numberOriginOf(field);
  // If the cashier types 5123 and 512 is already too large, the till shows the maximum. The 3 that follows
  // immediately still belongs to the old number. It must not begin a new one.
  const isRestOfNumber =
    origin === 'most' && /^[\d.]/.test(key) && performance.now() - reducedAt < REST_OF_NUMBER_MS;
  setNumberOrigin(field, isRestOfNumber ? origin : null);
  // No sum begins with a 0. So a 0 continues a sum that was too little: 20 becomes 200.
  if (!origin || isRestOfNumber || (origin === 'short' && /^0+$/.test(key))) return text;
  // Any key replaces a maximum of the till, even Backspace. Any other complete number is replaced by a digit,
  // and by a point if it already has a point.
  return origin === 'most' || /^\d/.test(key) || (key === '.' && text.includes('.')) ? '' : text;
}

/**
 * Returns the sum after a touch on a banknote. A typed sum or the sum of earlier banknotes grows by the
 * banknote. A sum of the till is replaced by it.
 */
export function addBanknote(field: string, amount: number, banknote: number): number {
  const origin = numberOriginOf(field);
  setNumberOrigin(field, 'notes');
  return origin && origin !== 'notes' && origin !== 'short' ? banknote : amount + banknote;
}

/**
 * For a number that the cashier has touched. If it was typed, the next digit or banknote replaces it. A sum
 * of banknotes stays open for the next banknote.
 */
export function endTypedNumber(field: string): void {
  if ([null, 'short'].includes(numberOriginOf(field))) setNumberOrigin(field, 'left');
}

/** For a field that the cashier has left. Its number is complete, so the next digit begins a new one. */
export function endNumberEntry(field: string): void {
  endTypedNumber(field);
  if (!/left|exact|taken/.test(numberOriginOf(field) ?? '')) setNumberOrigin(field);
}

/** Clears a sum that is too long. The cashier has probably typed a new sum behind the old one. */
export function clearOverlongSum(text: string): string {
  const [whole = ''] = text.split('.');
  if (whole.length < MIN_BARCODE_LENGTH) return text;
  showReason('Сумма получилась слишком большой — наберите её заново');
  return '';
}
