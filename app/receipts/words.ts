/** Amounts, dates and units as they read on every paper. */

/** Tenge; the shop's server may send them as text. */
export type Amount = number | string | null | undefined;

export const toNumber = (value: Amount): number => Number(value) || 0;

let moneyFormat: Intl.NumberFormat | undefined;

/** 3 258,80, with a no-break space between the groups. */
export function formatMoney(amount: Amount): string {
  // Made on first use: loading the locale would hold up the start of the page.
  moneyFormat ??= new Intl.NumberFormat('ru-RU', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  return moneyFormat.format((typeof amount === 'string' ? Number.parseFloat(amount) : amount) || 0);
}

/** 2428.8 → 2 429,00 */
export const wholeMoney = (amount: Amount): string => formatMoney(Math.round(toNumber(amount)));

const two = (part: number) => String(part).padStart(2, '0');

export const dayAndMonth = (date: Date) => `${two(date.getDate())}.${two(date.getMonth() + 1)}`;
export const day = (date: Date) => `${dayAndMonth(date)}.${date.getFullYear()}`;
export const minute = (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`;

/** 11.06.2026 10:27:10, by the clock of this computer. */
export const receiptMoment = (date: Date) => `${day(date)} ${minute(date)}:${two(date.getSeconds())}`;

/** The server's moments are UTC without saying so. What is no ISO moment is somebody's finished text. */
export function formatReceiptDateTime(value: unknown): string {
  if (!value) return '';
  const given = String(value);
  if (/^\d{4}-\d\d-\d\dT\d\d:\d\d/.test(given)) {
    const date = new Date(/(Z|[+-]\d\d:?\d\d)$/.test(given) ? given : `${given}Z`);
    if (!Number.isNaN(date.getTime())) return receiptMoment(date);
  }
  return given.replace(',', '');
}

/** The rule by which the shop's server passes an NTIN to the fiscal operator: the paper shows no other. */
export const isPrintableNtin = (value: unknown): boolean => /^\d{13}$/.test(String(value ?? '').trim());

const PIECE = 'дана/шт';
const units = new Map([
  ['шт', PIECE],
  ['кг', 'кг/кг'],
  ['г', 'г/г'],
  ['л', 'л/л'],
  ['м', 'м/м'],
  ['уп', 'қап/уп'],
]);

/** "кг." → "кг/кг"; what the table lacks counts as a piece. */
export function getUnitBilingual(unit: string | null | undefined): string {
  return (
    units.get(
      String(unit ?? '')
        .trim()
        .replace(/\.+$/, ''),
    ) ?? PIECE
  );
}

/** What the table lacks stays as it is: "пачка". */
export function unitOrOwnName(unit: string | null | undefined): string {
  return unit ? (units.get(unit.replace(/\.$/, '')) ?? unit) : PIECE;
}
