/** Whole tenge, or a fixed number of decimals, with a space between thousands: 13 649. */
export function formatNumber(num: number, decimals = 0): string {
  const text = decimals > 0 ? Number(num).toFixed(decimals) : String(Math.round(num));
  const [whole = '', rest] = text.split('.');
  const grouped = groupThousands(whole);
  return rest === undefined ? grouped : `${grouped}.${rest}`;
}

/**
 * "13649" → "13 649" with a non-breaking space. With an ordinary space, "649" could move to the next line and
 * look like the whole sum.
 */
export function groupThousands(digits: string): string {
  return digits.replace(/\B(?=(\d{3})+$)/g, '\u00a0');
}

/** 2, 1.5 or 0.845: at most three decimals and no zeros at the end. */
export function formatWeight(value: number): string {
  return Number.isInteger(value) ? String(value) : String(Number(value.toFixed(3)));
}

/** 84.6 MB, or an empty text for 0 bytes. */
export function formatBytes(bytes: number): string {
  if (!bytes) return '';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

/** 26.12.2025 08:02, by the clock of this computer. */
export function formatDateTime(date: Date): string {
  return `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}.${date.getFullYear()} ${formatClockTime(date)}`;
}

export function formatTime(isoString: string | null | undefined): string {
  return isoString ? formatClockTime(new Date(isoString)) : '';
}

/** 08:02 */
export function formatClockTime(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** 2025-12-26, by the clock of this computer. */
export function localDay(date: Date): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** Safe between tags. Quotes stay as they are, so never build an attribute with it. */
export function escapeHtml(text: unknown): string {
  if (!text) return '';
  return String(text)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\u00a0', '&nbsp;');
}

const weightUnits = ['кг', 'кг.', 'г', 'г.', 'л', 'л.', 'мл', 'мл.'];

/** True for a unit of goods that are weighed or poured, not counted. */
export function isWeightUnit(unit: string | null | undefined): boolean {
  return weightUnits.includes((unit ?? '').toLowerCase());
}

function twoDigits(part: number): string {
  return String(part).padStart(2, '0');
}
