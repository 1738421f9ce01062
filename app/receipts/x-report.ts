/** The interim report of an open shift. */
import { centred, double, heavyRule, type Line, row, rule, text, when } from './blocks.ts';
import type { Signs } from './signs.ts';
import { type Amount, day, dayAndMonth, minute, toNumber, wholeMoney } from './words.ts';

/** Money in tenge; what the server leaves out counts as 0. */
export interface PaperXReport {
  generated_at?: string;
  shift?: { register_name?: string; opened_at?: string };
  cashier?: { name?: string };
  sales?: Figures<'count' | 'total' | 'cash' | 'card' | 'debt' | 'discounts'>;
  refunds?: Figures<'count' | 'total' | 'cash' | 'card'>;
  cash?: Figures<
    'opening_cash' | 'sales_cash' | 'expected_cash' | (typeof incoming | typeof outgoing)[number][1]
  >;
}

type Figures<Name extends string> = Partial<Record<Name, number>>;

const incoming = [
  ['Внесения', 'cash_in'],
  ['Переводы в кассу', 'transfers_in_cash'],
  ['Погашения долгов', 'debt_payments_cash'],
  ['Прочие приходы', 'income_payments_cash'],
] as const;

const outgoing = [
  ['Изъятия', 'cash_out'],
  ['Возвраты нал.', 'refunds_cash'],
  ['Оплаты поставок', 'supply_payments_cash'],
  ['Переводы из кассы', 'transfers_out_cash'],
  ['Прочие расходы', 'other_expenses_cash'],
] as const;

export function xReportLines(report: PaperXReport, { currency, minus, isDirect }: Signs): Line[] {
  const sales = report.sales ?? {};
  const refunds = report.refunds ?? {};
  const cash = report.cash ?? {};
  const money = (amount: Amount) => `${wholeMoney(amount)} ${currency}`;
  const ifAny = (label: string, amount: Amount, sign = '') =>
    when(toNumber(amount) > 0, row(label, sign + money(amount)));
  const divided = (...lines: Line[]) => (isDirect ? [...lines, rule()] : [rule(), ...lines]);
  return [
    ...heading(report),
    section('ПРОДАЖИ'),
    row('Чеков', String(sales.count ?? 0)),
    row('Наличные', money(sales.cash)),
    row('Безналичные', money(sales.card)),
    ...ifAny('В долг', sales.debt),
    ...ifAny('Скидок дано', sales.discounts, minus),
    row('Продажи', money(sales.total)),
    ...ifAny('Возврат товаров', refunds.total, minus),
    row('Выручка', money(toNumber(sales.total) - toNumber(refunds.total)), { bold: true }),
    rule(),
    section('ДВИЖЕНИЕ НАЛИЧНЫХ'),
    row('На начало смены', money(cash.opening_cash)),
    row('+ Продажи нал.', money(cash.sales_cash)),
    ...incoming.flatMap(([label, figure]) => ifAny(`+ ${label}`, cash[figure])),
    ...outgoing.flatMap(([label, figure]) => ifAny(`${minus} ${label}`, cash[figure])),
    heavyRule(),
    centred('ДОЛЖНО БЫТЬ В КАССЕ', { bold: true }),
    centred(money(cash.expected_cash), { ...double, as: 'sum' }),
    heavyRule(),
    ...when(
      toNumber(refunds.count) > 0,
      ...divided(
        section('ВОЗВРАТЫ'),
        row('Чеков', String(refunds.count)),
        ...ifAny('Наличными', refunds.cash),
        ...ifAny('Картой', refunds.card),
        row('Итого возвратов', money(refunds.total)),
      ),
    ),
    ...when(
      toNumber(sales.debt) > 0,
      ...divided(
        section('ДОЛГИ'),
        row('Продажи в долг', money(sales.debt)),
        text('Эту сумму НЕ нужно сдавать наличными.', { as: 'hint' }),
      ),
    ),
    centred('Пересчитайте наличные', { as: 'footer' }),
    centred('и сравните с суммой выше.', { as: 'footer' }),
  ];
}

const section = (title: string) => text(title, { bold: true, as: 'section' });

function heading({ generated_at, shift, cashier }: PaperXReport): Line[] {
  const made = moment(generated_at, (date) => `${day(date)} ${minute(date)}`);
  const opened = moment(shift?.opened_at, (date) => `${dayAndMonth(date)}, ${minute(date)}`);
  return [
    centred('X-ОТЧЁТ', { ...double, as: 'title' }),
    centred('НЕ ФИСКАЛЬНЫЙ\u00a0· ПРОМЕЖУТОЧНЫЙ', { as: 'subtitle' }),
    ...when(made, centred(made, { as: 'date' })),
    rule(),
    text(`Касса: ${shift?.register_name || '—'}`, { as: 'field' }),
    text(`Кассир: ${cashier?.name || '—'}`, { as: 'field' }),
    ...when(opened, text(`Смена открыта: ${opened}`, { as: 'field' })),
    rule(),
  ];
}

/** Unlike a receipt's date, a report's moment without a zone is the shop's own time. */
function moment(given: string | undefined, write: (date: Date) => string): string {
  if (!given) return '';
  const date = new Date(given);
  return Number.isNaN(date.getTime()) ? given : write(date);
}
