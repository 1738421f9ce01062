/** Codes as they stand on the goods, valid down to their check digits. */

/** The thirteen digits of a barcode from its first twelve. */
export function ean13(twelve: string): string {
  const sum = [...twelve].reduce((all, digit, at) => all + Number(digit) * (at % 2 ? 3 : 1), 0);
  return twelve + String((10 - (sum % 10)) % 10);
}

/** The label that the scales print: the catalogue's seven digits of the item, then its weight. */
export function weightSticker(barcode: string, grams: number): string {
  return ean13(barcode + String(grams).padStart(5, '0'));
}

/** The DataMatrix of one single pack; every `serial` is another pack. */
export function markingCode(barcode: string, serial: number): string {
  return `01${barcode.padStart(14, '0')}21${String(serial).padStart(7, 'k')}\u001d93xQ2m`;
}
