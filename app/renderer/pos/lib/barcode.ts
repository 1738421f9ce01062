import { readMarkCode } from './mark-code.ts';

/** The characters that the keys 0 to 9 type in the Kazakh keyboard layout. */
const KAZAKH_DIGIT_KEYS = 'қ"әіңғ,.үұ';

export function hasBarcodeFormat(text: string): boolean {
  return /^(\d{8}|\d{12,14})$/.test(text);
}

export function hasValidCheckDigit(barcode: string): boolean {
  const weighted = [...barcode].reverse().map((digit, place) => Number(digit) * (place % 2 ? 3 : 1));
  return weighted.reduce((sum, part) => sum + part, 0) % 10 === 0;
}

/**
 * Restores the digits of a barcode that was typed in the Kazakh layout: a whole barcode, or at least its last
 * six digits. Other texts stay unchanged.
 */
export function decodeKazakhDigits(text: string): string {
  if (!/[қәіңғүұ]/i.test(text)) return text;
  const digits = text.toLowerCase().replace(/\D/g, (key) => String(KAZAKH_DIGIT_KEYS.indexOf(key)));
  return /^\d{6,}$/.test(digits) ? digits : text;
}

/**
 * Finds the scanned code in `text`. `code` is the end of `text`, after a pause. If the computer has paused in
 * the middle of the scan, the whole `text` is the scanned code. If the cashier has typed something before the
 * scan, only `code` is.
 */
export function codeAtEndOfText(text: string, code: string): string {
  return isProductCode(text) && !isProductCode(code) ? text : code;
}

export function isProductCode(text: string): boolean {
  const digits = decodeKazakhDigits(text);
  return (hasBarcodeFormat(digits) && hasValidCheckDigit(digits)) || readMarkCode(text) !== null;
}
