/*
 * Checks the paper of a closed shift as plain text, once in full and then for a surplus, an exact
 * count and direct printing. The cases share one summary and override single figures of it.
 */
import { expect, test } from 'vitest';
import { formatShiftMoment, type PaperShift, shiftCloseLines } from './shift-close.ts';
import { direct, driver } from './signs.ts';
import { said } from './test-paper.ts';

/**
 * The paper doesn't add these figures up: totals and expected cash are printed as given. Revenue
 * is the exception, 101 500.5 - 1500 = 100 000.5.
 */
const summary: PaperShift = {
  register_name: 'Касса 1',
  sales_count: 12,
  total_sales: 101_500.5,
  total_refunds: 1500,
  sales_cash: 60_000,
  sales_card: 41_500.5,
  sales_debt: 300,
  opening_cash: 5000,
  cash_in: 1000,
  transfers_in_cash: 200,
  debt_payments_cash: 400,
  cash_out: 10_000,
  refunds_cash: 1500,
  supply_payments_cash: 600,
  transfers_out_cash: 700,
  other_expenses: 80,
  expected_cash: 53_500,
  closing_cash: 52_000,
  cash_difference: -1500,
};

function shiftCloseTexts(more: PaperShift = {}, signs = driver): string[] {
  // These moments have no time zone, so JavaScript reads them as local time, and the expected
  // hours don't depend on where the test runs.
  const context = {
    cashierName: 'Айгерим',
    openedAt: formatShiftMoment('2026-12-26T08:02:00'),
    closedAt: formatShiftMoment('2026-12-26T20:15:00'),
  };
  return said(shiftCloseLines({ ...summary, ...more }, context, {}, signs)).filter((line) => line !== '-');
}

test('the paper of a closed shift lists the cash movements that happened, and the missing money', () => {
  // The shop is empty, so the first line shows the default name. The closing time appears twice,
  // in its own row and as the last line.
  expect(shiftCloseTexts()).toEqual([
    'Torvel',
    'ЗАКРЫТИЕ СМЕНЫ',
    'Кассир: Айгерим',
    'Касса: Касса 1',
    'Открытие: 26.12.2026, 08:02',
    'Закрытие: 26.12.2026, 20:15',
    'ПРОДАЖИ',
    'Количество чеков: 12',
    'Наличными: 60 000 ₸',
    'Картой: 41 500,5 ₸',
    'В долг: 300 ₸',
    'Продажи: 101 500,5 ₸',
    'Возврат товаров: -1 500 ₸',
    'ВЫРУЧКА: 100 000,5 ₸',
    'ДВИЖЕНИЕ НАЛИЧНЫХ',
    'В кассе (начало): 5 000 ₸',
    'Продажи наличными: +60 000 ₸',
    'Внесения: +1 000 ₸',
    'Переводы (вход): +200 ₸',
    'Оплата долгов: +400 ₸',
    'Изъятия: -10 000 ₸',
    'Возвраты: -1 500 ₸',
    'Оплата поставщикам: -600 ₸',
    'Переводы (выход): -700 ₸',
    'Прочие расходы: -80 ₸',
    'Ожидалось: 53 500 ₸',
    'В кассе (факт): 52 000 ₸',
    'НЕДОСТАЧА: -1 500 ₸',
    'Автоматизировано torvel.example',
    '26.12.2026, 20:15',
  ]);
  expect(shiftCloseTexts({ cash_difference: 200 })).toContain('ИЗЛИШЕК: +200 ₸');
  // Joining the lines lets one pattern prove that none of the three rows is there.
  expect(shiftCloseTexts({ cash_difference: 0, cash_in: 0 }).join()).not.toMatch(
    /ИЗЛИШЕК|НЕДОСТАЧА|Внесения/,
  );
});

test('direct printing rounds the amounts of a closed shift to whole tenge', () => {
  // Half a tenge is rounded up, so 41 500.5 becomes 41 501.
  expect(shiftCloseTexts({}, direct)).toEqual(
    expect.arrayContaining(['Картой: 41 501,00 T', 'НЕДОСТАЧА: -1 500,00 T']),
  );
});
