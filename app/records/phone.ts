/**
 * Returns the digits of a phone number or of a part of it, without the 8 or +7 that some people write in
 * front. Returns an empty text if the text can't be a phone number. Four digits stay as they are, because
 * they are the end of a number.
 */
export function phoneDigits(text: string): string {
  if (!/^[\d\s()+-]+$/.test(text)) return '';
  const numberText = text.replace(/[^\d+]/g, '');
  return numberText.replace(/^(\+7|8(?=7\d{3})|7(?=\d{10}$))/, '').replaceAll('+', '');
}
