export interface WeightSticker {
  /** Under this the catalogue keeps the weighed product. */
  baseBarcode: string;
  /** Kilograms. */
  weight: number;
}

/** The sticker of the shop's scales: 27, department, product, grams, check digit. Null for every other code. */
export function parseWeightBarcode(barcode: string): WeightSticker | null {
  if (!/^27\d{11}$/.test(barcode)) return null;
  const grams = Number(barcode.slice(7, 12));
  return grams > 0 ? { baseBarcode: barcode.slice(0, 7), weight: grams / 1000 } : null;
}
