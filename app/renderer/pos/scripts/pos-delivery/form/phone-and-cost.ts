/** Reads the phone number and the delivery cost that the cashier has typed. */

/** "8 701 123 45 67" becomes "+7 (701) 123-45-67". An incomplete number becomes the first part of that. */
export function formatPhone(text: string): string {
  const typed = text.replace(/\D/g, '');
  if (!typed) return '';
  // Kazakh operator codes begin with 7, like the country code. Ten digits without a plus are a complete phone
  // number without the country code.
  const lacksCountryCode = typed.length === 10 && typed.startsWith('7') && !text.includes('+');
  const digits = lacksCountryCode ? typed : typed.replace(/^[78]/, '');
  const formatPart = (before: string, from: number, to: number) =>
    digits.length > from ? before + digits.slice(from, to) : '';
  const bracket = digits.length >= 3 ? ')' : '';
  return `+7${formatPart(' (', 0, 3)}${bracket}${formatPart(' ', 3, 6)}${formatPart('-', 6, 8)}${formatPart('-', 8, 10)}`;
}

/** "1 500,50" is 1500.5. A text without a number is 0. */
export function parseCost(text: string): number {
  return Number.parseFloat(text.replace(/[^\d.,]/g, '').replace(',', '.')) || 0;
}
