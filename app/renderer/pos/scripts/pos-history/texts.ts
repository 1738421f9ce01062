import { pluralForm } from '../../../lib/plural.ts';
import { localDay } from '../../lib/format.ts';

const MONTHS = ['янв', 'фев', 'мар', 'апр', 'май', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек'];

const METHODS = new Map([
  ['cash', 'Наличные'],
  ['card', 'Карта'],
  ['bank', 'Безнал'],
  ['mixed', 'Смешанная'],
  ['debt', 'В долг'],
]);

export function getPaymentText(method?: string | null): string {
  return METHODS.get(method ?? '') ?? method ?? '';
}

/** The text for a row of the list. "bank" has none, because it is not a payment method of sales. */
export function getPaymentIcon(method?: string | null): string {
  return (method !== 'bank' && METHODS.get(method ?? '')) || '';
}

/** The ending of "чек" after this number. */
export const getCheckSuffix = (count: number) => pluralForm(count, '', 'а', 'ов');

export function _historyTodayStr(): string {
  return localDay(new Date());
}

export function dayAfter(day: string, days: number): string {
  const date = new Date(`${day}T12:00:00`);
  date.setDate(date.getDate() + days);
  return localDay(date);
}

export function _historyFormatDateRu(day: string): string {
  const today = _historyTodayStr();
  if (day === today) return 'Сегодня';
  if (day === dayAfter(today, -1)) return 'Вчера';
  const [, month, date] = day.split('-').map(Number);
  return `${date} ${MONTHS[month! - 1]}`;
}

/**
 * Returns milliseconds for sorting, or 0 without a time. Some times are in UTC and others have an offset, so
 * they can't be sorted as texts.
 */
export function _histTs(iso?: string | null): number {
  return Date.parse(iso ?? '') || 0;
}
