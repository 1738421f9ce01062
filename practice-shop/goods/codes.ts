/** Codes like on real goods, with valid check digits. */

/** Adds the check digit to the first twelve digits of a barcode. */
export function ean13(twelve: string): string {
  const sum = [...twelve].reduce((all, digit, at) => all + Number(digit) * (at % 2 ? 3 : 1), 0);
  return twelve + String((10 - (sum % 10)) % 10);
}

/** The barcode on a label from the scales: the product's seven digits from the catalogue, then the weight. */
export function weightSticker(barcode: string, grams: number): string {
  return ean13(barcode + String(grams).padStart(5, '0'));
}

/** The DataMatrix code of one pack. Every pack has its own `serial`. */
export function markingCode(barcode: string, serial: number): string {
  return `01${barcode.padStart(14, '0')}21${String(serial).padStart(7, 'k')}\u001d93xQ2m`;
}
