/*
 * Runs `correctionHint` on a repayment of 3000 and compares the complete sentence, so a wrong
 * order or a doubled space fails as well. The rows cover the cashier's own shift, a closed one,
 * another open one and none at all. A row without a payment method expects the texts for cash.
 */
import { expect, test } from 'vitest';
import { correctionHint } from './hint.ts';

const STAYS =
  'Деньги, уже списанные с карты, остаются у магазина. Записывая погашение заново, не списывайте их второй раз. Если их нужно вернуть клиенту, верните на терминале.';
const TO_CARD = 'Если клиент ещё не платил картой, наберите 3 000 ₸ на терминале и верните ему наличные.';
const TO_CASH = 'Если клиент платил картой, верните ему 3 000 ₸ на терминале и возьмите наличные.';
const FROM_HERE = 'Наличные, которые отдаёте или берёте сейчас, проведите через «Внос / Вынос».';
/**
 * Neither `closed` nor `is_mine` is set here, so a row has to switch on the one it needs.
 */
const shift = { id: 12, opened_at: '24.12.2026 08:01', cashier_name: '', register_name: 'Касса 1' };
const CLOSED = 'Запишется в закрытую смену №12 (24.12.2026 08:01, Касса 1)';
/**
 * Only the signed amount differs between the closed-shift rows whose cash changes, so it is the
 * one parameter.
 */
const recounted = (by: string) =>
  `${CLOSED}: «Должно быть» в её отчёте изменится на ${by} ₸ — излишек/недостача пересчитается. ${FROM_HERE}`;

// biome-ignore format: a table
test.each([
  ['card', 'cancel', { is_mine: true }, STAYS],
  ['bank', 'change_method', { is_mine: true }, `${TO_CASH} «Должно быть в кассе» увеличится на 3 000 ₸.`],
  ['card', 'change_method', { closed: true }, `${TO_CASH} ${recounted('+3 000')}`],
  [undefined, 'change_method', { closed: true }, `${TO_CARD} ${recounted('−3 000')}`],
  ['card', 'cancel', { closed: true }, `${STAYS} ${CLOSED}. Наличные этой смены не меняются.`],
  ['cash', 'cancel', {}, `Запишется в смену №12 (24.12.2026 08:01, Касса 1) — где было погашение. ${FROM_HERE}`],
  ['cash', 'cancel', null, ''],
] as const)('%s, %s, in the shift %j', (payment_method, mode, state, hint) => {
  // The row's flags are spread last and win over the base shift, while `null` stays `null`.
  const payment = { id: 1, total_amount: 3000, payment_method, shift: state && { ...shift, ...state } };
  // The comparison ignores which kind of space separates the digits.
  expect(correctionHint(payment, mode).replaceAll('\u00a0', ' ')).toBe(hint);
});
