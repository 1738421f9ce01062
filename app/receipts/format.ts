/** Formats amounts, dates and units for all papers. */

/** An amount in tenge. The server may send it as text. */
export type Amount = number | string | null | undefined;

export const toNumber = (value: Amount): number => Number(value) || 0;

let moneyFormat: Intl.NumberFormat | undefined;

/** For example "3 258,80", with a no-break space between the groups of digits. */
export function formatMoney(amount: Amount): string {
  // Created on first use, because loading the locale would delay the start of the page.
  moneyFormat ??= new Intl.NumberFormat('ru-RU', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  return moneyFormat.format((typeof amount === 'string' ? Number.parseFloat(amount) : amount) || 0);
}

/** 2428.8 → 2 429,00 */
export const formatWholeMoney = (amount: Amount): string => formatMoney(Math.round(toNumber(amount)));

const twoDigits = (part: number) => String(part).padStart(2, '0');

export const formatDayAndMonth = (date: Date) =>
  `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}`;
export const formatFullDate = (date: Date) => `${formatDayAndMonth(date)}.${date.getFullYear()}`;
export const formatHoursAndMinutes = (date: Date) =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;

/** For example "11.06.2026 10:27:10", by the clock of this computer. */
export const formatDateWithSeconds = (date: Date) =>
  `${formatFullDate(date)} ${formatHoursAndMinutes(date)}:${twoDigits(date.getSeconds())}`;

/**
 * The server sends times in UTC, but does not mark them as UTC. Text that is not an ISO time is already
 * formatted, and only loses its comma.
 */
export function formatReceiptDateTime(value: unknown): string {
  if (!value) return '';
  const given = String(value);
  if (/^\d{4}-\d\d-\d\dT\d\d:\d\d/.test(given)) {
    const date = new Date(/(Z|[+-]\d\d:?\d\d)$/.test(given) ? given : `${given}Z`);
    if (!Number.isNaN(date.getTime())) return formatDateWithSeconds(date);
  }
  return given.replace(',', '');
}

/** The server passes only an NTIN of 13 digits to the fiscal operator, so the paper shows no other. */
export const isPrintableNtin = (value: unknown): boolean => /^\d{13}$/.test(String(value ?? '').trim());

const PIECE_UNIT = 'дана/шт';
const unitNames = new Map([
  ['шт', PIECE_UNIT],
  ['кг', 'кг/кг'],
  ['г', 'г/г'],
  ['л', 'л/л'],
  ['м', 'м/м'],
  ['уп', 'қап/уп'],
]);

/** "кг." becomes "кг/кг". A unit that the table lacks is printed as a piece. */
export function getUnitBilingual(unit: string | null | undefined): string {
  return (
    unitNames.get(
      String(unit ?? '')
        .trim()
        .replace(/\.+$/, ''),
    ) ?? PIECE_UNIT
  );
}

/** A unit that the table lacks stays as it is, for example "пачка". */
export function unitNameOrOriginal(unit: string | null | undefined): string {
  return unit ? (unitNames.get(unit.replace(/\.$/, '')) ?? unit) : PIECE_UNIT;
}
