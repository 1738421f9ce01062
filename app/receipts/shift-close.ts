import { MAKER_SITE } from './addresses.ts';
import { centred, type Line, row, rule, text, when } from './blocks.ts';
import type { Shop } from './frame.ts';
import type { Signs } from './signs.ts';
import { type Amount, day, minute, toNumber, wholeMoney } from './words.ts';

/** The figures of a closed shift. Money is in tenge. */
export interface PaperShift {
  register_name?: string | null;
  sales_count?: number;
  /** Of all kinds of payment, before refunds. */
  total_sales?: number;
  total_refunds?: number;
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
  /** Handed in by the cashier. */
  closing_cash?: number;
  /** Handed in less expected: below zero money is missing. */
  cash_difference?: number;
}

/** Finished texts. */
export interface ShiftContext {
  cashierName?: string;
  registerName?: string;
  openedAt?: string;
  closedAt?: string;
}

export function shiftCloseLines(shift: PaperShift, context: ShiftContext, shop: Shop, signs: Signs): Line[] {
  const money = (amount: Amount) =>
    `${signs.isDirect ? wholeMoney(amount) : toNumber(amount).toLocaleString('ru-RU')} ${signs.currency}`;
  const ifAny = (label: string, amount: Amount, sign = '') =>
    when(toNumber(amount) > 0, row(label, sign + money(amount)));
  const difference = toNumber(shift.cash_difference);
  const { closedAt = '' } = context;
  return [
    centred(shop.shop_name || 'Torvel', { bold: true }),
    centred('ЗАКРЫТИЕ СМЕНЫ', { bold: true, as: 'title' }),
    rule(),
    row('Кассир:', context.cashierName || 'Кассир'),
    row('Касса:', shift.register_name || context.registerName || '—'),
    row('Открытие:', context.openedAt ?? ''),
    row('Закрытие:', closedAt),
    rule(),
    text('ПРОДАЖИ', { bold: true, as: 'section' }),
    row('Количество чеков:', String(shift.sales_count ?? 0)),
    row('Наличными:', money(shift.sales_cash)),
    row('Картой:', money(shift.sales_card)),
    ...ifAny('В долг:', shift.sales_debt),
    row('Продажи:', money(shift.total_sales)),
    ...ifAny('Возврат товаров:', shift.total_refunds, '-'),
    row('ВЫРУЧКА:', money(toNumber(shift.total_sales) - toNumber(shift.total_refunds)), { bold: true }),
    rule(),
    text('ДВИЖЕНИЕ НАЛИЧНЫХ', { bold: true, as: 'section' }),
    row('В кассе (начало):', money(shift.opening_cash)),
    row('Продажи наличными:', `+${money(shift.sales_cash)}`),
    ...ifAny('Внесения:', shift.cash_in, '+'),
    ...ifAny('Переводы (вход):', shift.transfers_in_cash, '+'),
    ...ifAny('Оплата долгов:', shift.debt_payments_cash, '+'),
    ...ifAny('Изъятия:', shift.cash_out, '-'),
    ...ifAny('Возвраты:', shift.refunds_cash, '-'),
    ...ifAny('Оплата поставщикам:', shift.supply_payments_cash, '-'),
    ...ifAny('Переводы (выход):', shift.transfers_out_cash, '-'),
    ...ifAny('Прочие расходы:', shift.other_expenses, '-'),
    rule(),
    row('Ожидалось:', money(shift.expected_cash), { bold: true, as: 'expected' }),
    row('В кассе (факт):', money(shift.closing_cash), { bold: true, as: 'counted' }),
    ...when(difference > 0, row('ИЗЛИШЕК:', `+${money(difference)}`, { bold: true, as: 'difference' })),
    ...when(difference < 0, row('НЕДОСТАЧА:', money(difference), { bold: true, as: 'difference' })),
    rule(),
    centred(`Автоматизировано ${MAKER_SITE}`, { as: 'maker' }),
    ...when(closedAt, centred(closedAt, { as: 'date' })),
  ];
}

/** 26.12.2025, 08:02 */
export function shiftMoment(moment: string | Date | undefined): string {
  if (!moment) return '-';
  const date = new Date(moment);
  return `${day(date)}, ${minute(date)}`;
}
