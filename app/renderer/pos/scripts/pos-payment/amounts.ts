/** The three amount fields. They hold plain digits; the gaps between thousands are only drawn. */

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

/** Whoever changes a field shows the payment's outcome afterwards, which draws the fields too. */
export function drawAmountFields(): void {
  for (const input of amountInputs) {
    const [whole = '', decimals] = typedText(input).split('.');
    const grouped = groupThousands(whole);
    const drawn = amountField(input)?.nextElementSibling;
    if (drawn) drawn.textContent = decimals === undefined ? grouped : `${grouped}.${decimals}`;
  }
}

/** What one key of the number pad makes of an amount. */
export function applyNumpadKey(text: string, key: string): string {
  if (key === 'clear') return '0';
  if (key === 'backspace') {
    const shorter = text.slice(0, -1);
    return shorter === '' || shorter === '0.' ? '0' : shorter;
  }
  if (key === '.') return text.includes('.') ? text : `${text || '0'}.`;
  return text === '0' ? key : text + key;
}

/** Before anything was typed nobody has made a mistake: the line then only says why nothing can be paid. */
export function warnOfShortage(short: boolean, received: number): void {
  setShown('paymentWarning', short);
  findById('paymentWarning')?.classList.toggle('untouched', received === 0);
}

/** The sums beside the fields. */
export function showSum(id: string, amount: number): void {
  const element = findById(id);
  element?.replaceChildren(...withTengeSign(formatNumber(amount), ''));
  element?.classList.toggle('long', amount >= 1_000_000);
}
