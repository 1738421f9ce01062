/** The code of a loyalty card is an EAN-13 barcode that begins with 990. */
export function isLoyaltyCardCode(text: string): boolean {
  const code = String(text ?? '').trim();
  if (!/^990\d{10}$/.test(code)) return false;
  return [...code].reduce((sum, digit, at) => sum + Number(digit) * (at % 2 ? 3 : 1), 0) % 10 === 0;
}

export const digitsOf = (text: string) => text.replace(/\D/g, '');

/** The ten digits after +7, whether the number is written with +7, with 8 or without both. */
export function phoneDigitsOf(text: string): string | null {
  return /^[78]?(\d{10})$/.exec(digitsOf(text))?.[1] ?? null;
}

/** A card's code or a complete phone number: each belongs to one member only. Null for other texts. */
export function _loyExactKey(text: string): string | null {
  if (isLoyaltyCardCode(text)) return text.trim();
  return /^[\d\s()+-]+$/.test(text) ? phoneDigitsOf(text) : null;
}
