/** What is made of the cashier's typing. */

/** "8 701 123 45 67" becomes "+7 (701) 123-45-67"; a beginning gets as much of that as it has digits for. */
export function formatPhone(text: string): string {
  const typed = text.replace(/\D/g, '');
  if (!typed) return '';
  // Kazakh operator codes begin with 7 themselves: ten such digits are a whole number without the country's.
  const lacksCountryCode = typed.length === 10 && typed.startsWith('7') && !text.includes('+');
  const digits = lacksCountryCode ? typed : typed.replace(/^[78]/, '');
  const formatPart = (before: string, from: number, to: number) =>
    digits.length > from ? before + digits.slice(from, to) : '';
  const bracket = digits.length >= 3 ? ')' : '';
  return `+7${formatPart(' (', 0, 3)}${bracket}${formatPart(' ', 3, 6)}${formatPart('-', 6, 8)}${formatPart('-', 8, 10)}`;
}

/** "1 500,50" is 1500.5; a text without a number is no charge. */
export function parseCost(text: string): number {
  return Number.parseFloat(text.replace(/[^\d.,]/g, '').replace(',', '.')) || 0;
}
