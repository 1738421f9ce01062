/** The X-report, an interim report about an open shift. */
import {
  centredLine,
  doubleSize,
  heavySeparator,
  linesIf,
  type PaperLine,
  row,
  separator,
  textLine,
} from './blocks.ts';
import {
  type Amount,
  formatDayAndMonth,
  formatFullDate,
  formatHoursAndMinutes,
  formatWholeMoney,
  toNumber,
} from './format.ts';
import type { Signs } from './signs.ts';

/** Amounts are in tenge. An amount that the server leaves out counts as 0. */
export interface PaperXReport {
  generated_at?: string;
  shift?: { register_name?: string; opened_at?: string };
  cashier?: { name?: string };
  sales?: ReportSums<'count' | 'total' | 'cash' | 'card' | 'debt' | 'discounts'>;
  refunds?: ReportSums<'count' | 'total' | 'cash' | 'card'>;
  /**
   * The second element of each pair in the two tables below is a field name here, so a new pair
   * extends this type by itself.
   */
  cash?: ReportSums<
    'opening_cash' | 'sales_cash' | 'expected_cash' | (typeof incomingCash | typeof outgoingCash)[number][1]
  >;
}

type ReportSums<Name extends string> = Partial<Record<Name, number>>;

/**
 * Each pair is a caption and the field of `report.cash` that it shows, in printing order. `as
 * const` keeps the field names as literal types, which the type of `cash` is built from.
 */
const incomingCash = [
  ['Внесения', 'cash_in'],
  ['Переводы в кассу', 'transfers_in_cash'],
  ['Погашения долгов', 'debt_payments_cash'],
  ['Прочие приходы', 'income_payments_cash'],
] as const;

/**
 * The minus is printed before the caption, so these amounts must come as positive numbers. A
 * negative one would get no row.
 */
const outgoingCash = [
  ['Изъятия', 'cash_out'],
  ['Возвраты нал.', 'refunds_cash'],
  ['Оплаты поставок', 'supply_payments_cash'],
  ['Переводы из кассы', 'transfers_out_cash'],
  ['Прочие расходы', 'other_expenses_cash'],
] as const;

export function xReportLines(report: PaperXReport, { currency, minus, isDirect }: Signs): PaperLine[] {
  const sales = report.sales ?? {};
  const refunds = report.refunds ?? {};
  const cash = report.cash ?? {};
  const amountText = (amount: Amount) => `${formatWholeMoney(amount)} ${currency}`;
  // Zero, missing and negative amounts give no row. The sign goes before the amount, not into the
  // caption.
  const rowIfPositive = (label: string, amount: Amount, sign = '') =>
    linesIf(toNumber(amount) > 0, row(label, sign + amountText(amount)));
  // With both optional sections, direct printing gives refunds, separator, debts, separator, so
  // the footer is set off too. Otherwise each separator comes first and the footer follows the
  // debts directly.
  const withSeparator = (...lines: PaperLine[]) =>
    isDirect ? [...lines, separator()] : [separator(), ...lines];
  // Revenue is sales minus refunds: 10 000 and 2 500 give 7 500. Its row is fixed, so it appears
  // even when it is zero or negative. The expected cash is printed as given and not added up from
  // the rows above, so changing those rows never changes this sum.
  return [
    ...headingLines(report),
    sectionTitle('ПРОДАЖИ'),
    row('Чеков', String(sales.count ?? 0)),
    row('Наличные', amountText(sales.cash)),
    row('Безналичные', amountText(sales.card)),
    ...rowIfPositive('В долг', sales.debt),
    ...rowIfPositive('Скидок дано', sales.discounts, minus),
    row('Продажи', amountText(sales.total)),
    ...rowIfPositive('Возврат товаров', refunds.total, minus),
    row('Выручка', amountText(toNumber(sales.total) - toNumber(refunds.total)), { bold: true }),
    separator(),
    sectionTitle('ДВИЖЕНИЕ НАЛИЧНЫХ'),
    row('На начало смены', amountText(cash.opening_cash)),
    row('+ Продажи нал.', amountText(cash.sales_cash)),
    ...incomingCash.flatMap(([label, figure]) => rowIfPositive(`+ ${label}`, cash[figure])),
    ...outgoingCash.flatMap(([label, figure]) => rowIfPositive(`${minus} ${label}`, cash[figure])),
    heavySeparator(),
    centredLine('ДОЛЖНО БЫТЬ В КАССЕ', { bold: true }),
    centredLine(amountText(cash.expected_cash), { ...doubleSize, as: 'sum' }),
    heavySeparator(),
    ...linesIf(
      toNumber(refunds.count) > 0,
      ...withSeparator(
        sectionTitle('ВОЗВРАТЫ'),
        row('Чеков', String(refunds.count)),
        ...rowIfPositive('Наличными', refunds.cash),
        ...rowIfPositive('Картой', refunds.card),
        row('Итого возвратов', amountText(refunds.total)),
      ),
    ),
    ...linesIf(
      toNumber(sales.debt) > 0,
      ...withSeparator(
        sectionTitle('ДОЛГИ'),
        row('Продажи в долг', amountText(sales.debt)),
        textLine('Эту сумму НЕ нужно сдавать наличными.', { as: 'hint' }),
      ),
    ),
    centredLine('Пересчитайте наличные', { as: 'footer' }),
    centredLine('и сравните с суммой выше.', { as: 'footer' }),
  ];
}

const sectionTitle = (title: string) => textLine(title, { bold: true, as: 'section' });

function headingLines({ generated_at, shift, cashier }: PaperXReport): PaperLine[] {
  const made = formatMoment(generated_at, (date) => `${formatFullDate(date)} ${formatHoursAndMinutes(date)}`);
  const opened = formatMoment(
    shift?.opened_at,
    (date) => `${formatDayAndMonth(date)}, ${formatHoursAndMinutes(date)}`,
  );
  // The register and the cashier keep their rows and show a dash if the name is missing or empty.
  // A missing time loses its row instead.
  return [
    centredLine('X-ОТЧЁТ', { ...doubleSize, as: 'title' }),
    centredLine('НЕ ФИСКАЛЬНЫЙ\u00a0· ПРОМЕЖУТОЧНЫЙ', { as: 'subtitle' }),
    ...linesIf(made, centredLine(made, { as: 'date' })),
    separator(),
    textLine(`Касса: ${shift?.register_name || '—'}`, { as: 'field' }),
    textLine(`Кассир: ${cashier?.name || '—'}`, { as: 'field' }),
    ...linesIf(opened, textLine(`Смена открыта: ${opened}`, { as: 'field' })),
    separator(),
  ];
}

/** Unlike the date of a receipt, a time without a time zone is the shop's own time here, not UTC. */
function formatMoment(given: string | undefined, write: (date: Date) => string): string {
  // Without this check a missing time would come back as undefined, because an invalid date
  // returns the input as given. That is also how unreadable text reaches the paper unchanged. A
  // date alone, such as 2026-06-11, is read as midnight UTC.
  if (!given) return '';
  const date = new Date(given);
  return Number.isNaN(date.getTime()) ? given : write(date);
}
