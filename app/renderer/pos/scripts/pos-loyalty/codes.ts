/** An EAN-13 that begins with 990. */
export function isLoyaltyCardCode(text: string): boolean {
  const code = String(text ?? '').trim();
  if (!/^990\d{10}$/.test(code)) return false;
  return [...code].reduce((sum, digit, at) => sum + Number(digit) * (at % 2 ? 3 : 1), 0) % 10 === 0;
}

export const digitsOf = (text: string) => text.replace(/\D/g, '');

/** The ten digits after +7, however the number is written. */
export function phoneDigitsOf(text: string): string | null {
  return /^[78]?(\d{10})$/.exec(digitsOf(text))?.[1] ?? null;
}

/** What names one member, and no other: a card or a whole phone number. */
export function _loyExactKey(text: string): string | null {
  if (isLoyaltyCardCode(text)) return text.trim();
  return /^[\d\s()+-]+$/.test(text) ? phoneDigitsOf(text) : null;
}
