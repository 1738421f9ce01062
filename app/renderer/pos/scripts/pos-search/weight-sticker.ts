export interface WeightSticker {
  /** The barcode under which the catalogue has the weighed product. */
  baseBarcode: string;
  /** Kilograms. */
  weight: number;
}

/**
 * Reads a label of the shop's scales: 27, department, product, grams, check digit. Null for any other code.
 */
export function parseWeightBarcode(barcode: string): WeightSticker | null {
  if (!/^27\d{11}$/.test(barcode)) return null;
  const grams = Number(barcode.slice(7, 12));
  return grams > 0 ? { baseBarcode: barcode.slice(0, 7), weight: grams / 1000 } : null;
}
