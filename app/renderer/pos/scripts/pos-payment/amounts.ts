/** The three fields for amounts. They contain plain digits. The spaces between thousands are only drawn. */

import { findById, setShown, withTengeSign } from '../../lib/dom.ts';
import { formatNumber, groupThousands } from '../../lib/format.ts';

export type AmountInput = typeof currentPaymentInput;

export const amountInputs: AmountInput[] = ['received', 'mixedCash', 'mixedCard'];

const amountField = (input: AmountInput) => findById<HTMLInputElement>(`${input}Input`);

export function typedText(input: AmountInput): string {
  return amountField(input)?.value.replace(/\s/g, '') ?? '';
}

export function typedAmount(input: AmountInput): number {
  return Number.parseFloat(typedText(input)) || 0;
}

export function setTypedText(input: AmountInput, text: string): void {
  const target = amountField(input);
  if (target) target.value = text;
}

/**
 * Draws the amounts with spaces. This must follow every change of a field. Usually `updatePaymentDisplay` or
 * `calculateMixedRemaining` does it.
 */
export function drawAmountFields(): void {
  for (const input of amountInputs) {
    const [whole = '', decimals] = typedText(input).split('.');
    const grouped = groupThousands(whole);
    const drawn = amountField(input)?.nextElementSibling;
    if (drawn) drawn.textContent = decimals === undefined ? grouped : `${grouped}.${decimals}`;
  }
}

/** Returns the amount after one key of the number pad. */
export function applyNumpadKey(text: string, key: string): string {
  if (key === 'clear') return '0';
  if (key === 'backspace') {
    const shorter = text.slice(0, -1);
    return shorter === '' || shorter === '0.' ? '0' : shorter;
  }
  if (key === '.') return text.includes('.') ? text : `${text || '0'}.`;
  return text === '0' ? key : text + key;
}

/**
 * Shows or hides the warning that the amount is too small. Before anything is typed, the warning looks less
 * alarming, because nobody has made a mistake yet.
 */
export function updateShortageWarning(isShort: boolean, received: number): void {
  setShown('paymentWarning', isShort);
  findById('paymentWarning')?.classList.toggle('untouched', received === 0);
}

/** Shows one of the sums beside the fields. */
export function showSum(id: string, amount: number): void {
  const element = findById(id);
  element?.replaceChildren(...withTengeSign(formatNumber(amount), ''));
  element?.classList.toggle('long', amount >= 1_000_000);
}
