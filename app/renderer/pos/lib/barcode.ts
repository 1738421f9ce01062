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
 * `text` is everything that was typed, and `code` is its end, after a pause. Returns the scanned code. This
 * is `code` if the cashier typed something before the scan. It is the whole `text` if the pause was in the
 * middle of the scan.
 */
export function chooseScannedCode(text: string, code: string): string {
  return isProductCode(text) && !isProductCode(code) ? text : code;
}

export function isProductCode(text: string): boolean {
  const digits = decodeKazakhDigits(text);
  return (hasBarcodeFormat(digits) && hasValidCheckDigit(digits)) || readMarkCode(text) !== null;
}
