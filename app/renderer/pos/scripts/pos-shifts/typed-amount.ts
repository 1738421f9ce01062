import { fieldAmountText } from '../../lib/fields.ts';
import { formatNumber } from '../../lib/format.ts';
import { continueOrRestartNumber } from '../../lib/number-origin.ts';
import type { NumberField } from '../../lib/window-rules.ts';

/** The largest amount is 999 999 999. */
const MAX_DIGITS = 9;

/** The text after a number button was pressed, in whole tenge. A tenth digit changes nothing. */
export function applyAmountKey(text: string, key: string): string {
  const digits = text.replace(/\s/g, '');
  if (key === 'clear') return '';
  if (key === 'backspace') return digits.slice(0, -1);
  const typed = (digits + key).replace(/^0+(?=\d)/, '');
  return typed.length > MAX_DIGITS ? digits : typed;
}

/** The new text of a field after a number button was pressed. The button may also start a new amount. */
export function applyKeyToField(field: string, key: string): string {
  return applyAmountKey(continueOrRestartNumber(field, fieldAmountText(field), key), key);
}

export function groupDigits(digits: string): string {
  return digits && formatNumber(Number(digits));
}

/** The amount of a field, 0 when it is empty. */
export function amountInField(id: string): number {
  return Number(fieldAmountText(id)) || 0;
}

/** The field of an amount. The keyboard fills it by the same function as the number buttons. */
export function amountNumberField(field: string, press: (key: string) => void): NumberField {
  const [erase, clear] = [() => press('backspace'), () => press('clear')];
  return { field, press, erase, clear, maxDigits: MAX_DIGITS, isMoney: true };
}
