import { find } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';

/** The largest amount is 999 999 999: a scan that ends in such a field must not become a sum. */
const MAX_DIGITS = 9;

/** Whole tenge as the number keys make them; a key that would make the amount too long changes nothing. */
export function typeAmount(text: string, key: string): string {
  const digits = text.replace(/\s/g, '');
  if (key === 'clear') return '';
  if (key === 'backspace') return digits.slice(0, -1);
  const typed = (digits + key).replace(/^0+(?=\d)/, '');
  return typed.length > MAX_DIGITS ? digits : typed;
}

export function groupDigits(digits: string): string {
  return digits && formatNumber(Number(digits));
}

/** The amount of a field, 0 when it is empty. */
export function amountIn(id: string): number {
  return Number(find<HTMLInputElement>(id)?.value.replace(/\s/g, '')) || 0;
}

/** What a key of the keyboard is on the number pad. */
export function numpadKey(key: string): string | null {
  if (/^\d$/.test(key)) return key;
  return { Backspace: 'backspace', Delete: 'clear' }[key] ?? null;
}

/** A window with nothing over it takes what is typed; shortcuts stay the page's. */
export function mayTakeKey(event: KeyboardEvent, windowId: string): boolean {
  const shortcut = event.ctrlKey || event.altKey || event.metaKey;
  return isOpen(windowId) && !shortcut && openWindows().length === 1;
}
