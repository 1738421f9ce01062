/**
 * What somebody has typed of a phone number: its digits, without the 8 or +7 that some write in front and others don't.
 * Nothing for any other text. Four digits alone are the end of a number.
 */
export function phoneDigits(text: string): string {
  if (!/^[\d\s()+-]+$/.test(text)) return '';
  const numberText = text.replace(/[^\d+]/g, '');
  return numberText.replace(/^(\+7|8(?=7\d{3})|7(?=\d{10}$))/, '').replaceAll('+', '');
}
