/*
 * Checks the whole hint text against a table in which the payment method, the mode and the shift
 * vary while the amount stays 3000. Each row lays its own flags over one base shift, so an empty
 * object means an open shift that isn't the cashier's own. The expected texts are built from
 * shared sentences, in the order in which the hint joins them.
 */
import { expect, test } from 'vitest';
import { correctionHint } from './correction-hint.ts';

const CARD_MONEY_STAYS =
  'Деньги, уже списанные с карты, остаются у магазина. Записывая погашение заново, не списывайте их второй раз. Если их нужно вернуть клиенту, верните на терминале.';
const MOVE_TO_CARD =
  'Если клиент ещё не платил картой, наберите 3 000 ₸ на терминале и верните ему наличные.';
const MOVE_TO_CASH = 'Если клиент платил картой, верните ему 3 000 ₸ на терминале и возьмите наличные.';
const BOOK_CASH_SEPARATELY = 'Наличные, которые отдаёте или берёте сейчас, проведите через «Внос / Вынос».';
/**
 * The empty cashier name checks that a missing detail leaves no stray comma between the brackets.
 */
const shift = { id: 12, opened_at: '24.12.2026 08:01', cashier_name: '', register_name: 'Касса 1' };
const IN_CLOSED_SHIFT = 'Запишется в закрытую смену №12 (24.12.2026 08:01, Касса 1)';
/**
 * The caller passes the sign too: "+" when a card repayment becomes cash, and the typographic
 * minus, not a hyphen, when cash becomes card.
 */
const expectedCashText = (by: string) =>
  `${IN_CLOSED_SHIFT}: «Должно быть» в её отчёте изменится на ${by} ₸ — излишек/недостача пересчитается. ${BOOK_CASH_SEPARATELY}`;

// biome-ignore format: a table
test.each([
  ['card', 'cancel', { is_mine: true }, CARD_MONEY_STAYS],
  ['bank', 'change_method', { is_mine: true }, `${MOVE_TO_CASH} «Должно быть в кассе» увеличится на 3 000 ₸.`],
  ['card', 'change_method', { closed: true }, `${MOVE_TO_CASH} ${expectedCashText('+3 000')}`],
  [undefined, 'change_method', { closed: true }, `${MOVE_TO_CARD} ${expectedCashText('−3 000')}`],
  ['card', 'cancel', { closed: true }, `${CARD_MONEY_STAYS} ${IN_CLOSED_SHIFT}. Наличные этой смены не меняются.`],
  ['cash', 'cancel', {}, `Запишется в смену №12 (24.12.2026 08:01, Касса 1) — где было погашение. ${BOOK_CASH_SEPARATELY}`],
  ['cash', 'cancel', null, ''],
] as const)('the hint when paid by %s, for %s, in the shift %j', (payment_method, mode, state, hint) => {
  // A `null` state passes through `&&` and gives a repayment without a shift.
  const payment = { id: 1, total_amount: 3000, payment_method, shift: state && { ...shift, ...state } };
  // No-break spaces in the hint become plain ones, so the table can use ordinary spaces.
  expect(correctionHint(payment, mode).replaceAll('\u00a0', ' ')).toBe(hint);
});
