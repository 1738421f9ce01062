/*
 * Builds the paper for closing a shift: who worked and when, the sales, the movements of cash, and
 * the comparison of expected with counted cash. Nearly all figures are printed as they come, and
 * just the revenue is calculated here. Movements that didn't happen are left out, while the main
 * figures are printed even when they are zero. The opening and closing times have to be formatted
 * beforehand, which the moment formatter at the end can do.
 */
import { MAKER_SITE } from './addresses.ts';
import { centredLine, linesIf, type PaperLine, row, separator, textLine } from './blocks.ts';
import { type Amount, formatFullDate, formatHoursAndMinutes, formatWholeMoney, toNumber } from './format.ts';
import type { Shop } from './frame.ts';
import type { Signs } from './signs.ts';

/** The figures of a closed shift. Money is in tenge. */
export interface PaperShift {
  /**
   * This name wins over `registerName` of the context, and a dash is printed if both are empty.
   */
  register_name?: string | null;
  sales_count?: number;
  /** All kinds of payment, before refunds are subtracted. */
  total_sales?: number;
  /**
   * A positive amount. The paper adds the minus sign and subtracts it from `total_sales` for the
   * revenue.
   */
  total_refunds?: number;
  /**
   * Printed twice, among the sales and again as money that came into the till.
   */
  sales_cash?: number;
  sales_card?: number;
  sales_debt?: number;
  opening_cash?: number;
  cash_in?: number;
  transfers_in_cash?: number;
  debt_payments_cash?: number;
  cash_out?: number;
  refunds_cash?: number;
  supply_payments_cash?: number;
  transfers_out_cash?: number;
  other_expenses?: number;
  expected_cash?: number;
  /** The cash that the cashier handed in. */
  closing_cash?: number;
  /** `closing_cash` minus `expected_cash`. Below zero, money is missing. */
  cash_difference?: number;
}

/** Texts that are ready to print. */
export interface ShiftContext {
  cashierName?: string;
  registerName?: string;
  openedAt?: string;
  /**
   * Also printed as the last line. If it is empty, that line is left out, but the row for the
   * closing time stays.
   */
  closedAt?: string;
}

export function shiftCloseLines(
  shift: PaperShift,
  context: ShiftContext,
  shop: Shop,
  signs: Signs,
): PaperLine[] {
  // The driver's paper keeps fractions and direct printing rounds them: 41500.5 becomes "41 500,5
  // ₸" or "41 501,00 T".
  const amountText = (amount: Amount) =>
    `${signs.isDirect ? formatWholeMoney(amount) : toNumber(amount).toLocaleString('ru-RU')} ${signs.currency}`;
  // Leaves out zero, missing and negative amounts. The sign is just text before the amount, so
  // outgoing money must be given as a positive number.
  const rowIfPositive = (label: string, amount: Amount, sign = '') =>
    linesIf(toNumber(amount) > 0, row(label, sign + amountText(amount)));
  // Above zero it gives the surplus row, below zero the shortage row, and at zero neither. A
  // shortage of -1500 already has its minus, so only the surplus gets a sign added.
  const difference = toNumber(shift.cash_difference);
  const { closedAt = '' } = context;
  return [
    centredLine(shop.shop_name || 'Torvel', { bold: true }),
    centredLine('ЗАКРЫТИЕ СМЕНЫ', { bold: true, as: 'title' }),
    separator(),
    row('Кассир:', context.cashierName || 'Кассир'),
    row('Касса:', shift.register_name || context.registerName || '—'),
    row('Открытие:', context.openedAt ?? ''),
    row('Закрытие:', closedAt),
    separator(),
    textLine('ПРОДАЖИ', { bold: true, as: 'section' }),
    row('Количество чеков:', String(shift.sales_count ?? 0)),
    row('Наличными:', amountText(shift.sales_cash)),
    row('Картой:', amountText(shift.sales_card)),
    ...rowIfPositive('В долг:', shift.sales_debt),
    row('Продажи:', amountText(shift.total_sales)),
    ...rowIfPositive('Возврат товаров:', shift.total_refunds, '-'),
    row('ВЫРУЧКА:', amountText(toNumber(shift.total_sales) - toNumber(shift.total_refunds)), { bold: true }),
    separator(),
    textLine('ДВИЖЕНИЕ НАЛИЧНЫХ', { bold: true, as: 'section' }),
    row('В кассе (начало):', amountText(shift.opening_cash)),
    row('Продажи наличными:', `+${amountText(shift.sales_cash)}`),
    ...rowIfPositive('Внесения:', shift.cash_in, '+'),
    ...rowIfPositive('Переводы (вход):', shift.transfers_in_cash, '+'),
    ...rowIfPositive('Оплата долгов:', shift.debt_payments_cash, '+'),
    ...rowIfPositive('Изъятия:', shift.cash_out, '-'),
    ...rowIfPositive('Возвраты:', shift.refunds_cash, '-'),
    ...rowIfPositive('Оплата поставщикам:', shift.supply_payments_cash, '-'),
    ...rowIfPositive('Переводы (выход):', shift.transfers_out_cash, '-'),
    ...rowIfPositive('Прочие расходы:', shift.other_expenses, '-'),
    separator(),
    row('Ожидалось:', amountText(shift.expected_cash), { bold: true, as: 'expected' }),
    row('В кассе (факт):', amountText(shift.closing_cash), { bold: true, as: 'counted' }),
    ...linesIf(
      difference > 0,
      row('ИЗЛИШЕК:', `+${amountText(difference)}`, { bold: true, as: 'difference' }),
    ),
    ...linesIf(difference < 0, row('НЕДОСТАЧА:', amountText(difference), { bold: true, as: 'difference' })),
    separator(),
    centredLine(`Автоматизировано ${MAKER_SITE}`, { as: 'maker' }),
    ...linesIf(closedAt, centredLine(closedAt, { as: 'date' })),
  ];
}

/** For example "26.12.2025, 08:02". */
export function formatShiftMoment(moment: string | Date | undefined): string {
  // A missing or empty moment gives a dash, because `new Date(undefined)` would be an invalid
  // date.
  if (!moment) return '-';
  // Accepts both types, since the constructor parses a string and copies a `Date`. A string with a
  // time but no zone is read as local time.
  const date = new Date(moment);
  return `${formatFullDate(date)}, ${formatHoursAndMinutes(date)}`;
}
