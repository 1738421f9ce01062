import { readMarkCode } from './mark-code.ts';

/** What the keys from 0 to 9 type in the Kazakh layout. */
const KAZAKH_DIGIT_KEYS = 'қ"әіңғ,.үұ';

export function hasBarcodeFormat(text: string): boolean {
  return /^(\d{8}|\d{12,14})$/.test(text);
}

export function hasValidCheckDigit(barcode: string): boolean {
  const weighted = [...barcode].reverse().map((digit, place) => Number(digit) * (place % 2 ? 3 : 1));
  return weighted.reduce((sum, part) => sum + part, 0) % 10 === 0;
}

/** The barcode that a scanner typed through the Kazakh layout, all of it or its end; any other text as it is. */
export function decodeKazakhDigits(text: string): string {
  if (!/[қәіңғүұ]/i.test(text)) return text;
  const digits = text.toLowerCase().replace(/\D/g, (key) => String(KAZAKH_DIGIT_KEYS.indexOf(key)));
  return /^\d{6,}$/.test(digits) ? digits : text;
}

/**
 * The code that ends this text. Before it stands what somebody has typed, or its own beginning: the computer may have
 * stopped for a moment in the middle of it.
 */
export function codeAtEndOfText(text: string, code: string): string {
  return isProductCode(text) && !isProductCode(code) ? text : code;
}

export function isProductCode(text: string): boolean {
  const digits = decodeKazakhDigits(text);
  return (hasBarcodeFormat(digits) && hasValidCheckDigit(digits)) || readMarkCode(text) !== null;
}
