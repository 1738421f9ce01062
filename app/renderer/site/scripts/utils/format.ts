type NumberInput = number | string | null | undefined;

function toNumber(value: NumberInput): number | null {
  const number = String(value ?? '').trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : null;
}

/**
 * Rounds the number as people read it: 1.005 becomes 1.01, although its binary value is smaller. Never "-0".
 */
function roundAndGroupThousands(number: number, leastDecimals: number, mostDecimals = leastDecimals): string {
  const text = number.toLocaleString('en-US', {
    minimumFractionDigits: leastDecimals,
    maximumFractionDigits: mostDecimals,
    signDisplay: 'negative',
  });
  return text.replaceAll(',', ' ');
}

export function formatNumber(value: NumberInput, decimals = 0): string {
  const number = toNumber(value);
  return number === null ? '0' : roundAndGroupThousands(number, decimals);
}

export function formatMoney(value: NumberInput, currency = '₸'): string {
  return `${formatNumber(value)} ${currency}`;
}

/** Shows tiyn (hundredths of a tenge) only if there are any. */
export function formatMoneyAdaptive(value: NumberInput, withCurrency = false): string {
  const number = toNumber(value);
  if (number === null) return '0';
  return roundAndGroupThousands(number, Number.isInteger(number) ? 0 : 2) + (withCurrency ? ' ₸' : '');
}

export function formatWeight(value: NumberInput): string {
  return roundAndGroupThousands(toNumber(value) ?? 0, 0, 3);
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '\u00a0': '&nbsp;' };

/** For text between tags. Don't use it in an attribute, because quotes stay as they are. */
export function escapeHtml(text: unknown): string {
  return String(text ?? '').replace(/[&<>\u00a0]/g, (sign) => ENTITIES[sign]!);
}

export function isWeightUnit(unit?: string | null): boolean {
  return /^(кг|г|л|мл)\.?$/i.test(unit ?? '');
}
