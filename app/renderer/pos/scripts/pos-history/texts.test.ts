/*
 * Checks the Russian texts of the history: count endings, day arithmetic, discounts, loyalty,
 * refunds and notes on repayments. The functions are called directly with small records and
 * compared with whole strings, so a changed word, sign or separator fails a test.
 */
import { expect, test, vi } from 'vitest';
import { historyDiscountText, loyaltyText, refundText, repaymentNote } from './card/texts.ts';
import { dayAfter, getCheckSuffix } from './texts.ts';

vi.stubGlobal('window', {});
/**
 * Lets the expected strings use ordinary spaces where the formatted texts have no-break ones.
 */
const withPlainSpaces = (text: string) => text.replaceAll('\u00a0', ' ');

test('the word "чек" gets its Russian ending, and the day before 1 January is in the old year', () => {
  // 111 ends in 1 but takes "ов" like 12, while 21 takes the bare word.
  expect([1, 3, 5, 12, 20, 21, 111].map(getCheckSuffix)).toEqual(['', 'а', 'ов', 'ов', 'ов', '', 'ов']);
  expect(dayAfter('2027-01-01', -1)).toBe('2026-12-31');
});

test('a discount is shown as a percentage, but for a member in its parts', () => {
  const member = {
    name: 'Айгүл',
    discount_percent: 2.5,
    discount_amount: 100,
    bonus_spent: 120,
    bonus_accrued: 9,
  };
  // The percentage is of the price before the discount: 100 / (900 + 100) = 10%. In the next case
  // 10 of 90,010 is about 0.01%, and only the amount is shown.
  expect(withPlainSpaces(historyDiscountText(900, 100))).toBe('10% · −100 ₸');
  expect(withPlainSpaces(historyDiscountText(90_000, 10))).toBe('−10 ₸');
  // The last part is what the two known ones leave: 250 − 100 − 120 = 30.
  expect(withPlainSpaces(historyDiscountText(2000, 250, member))).toBe(
    'клиент 2,5% −100 ₸ · бонусами −120 · прочая −30 ₸',
  );
  expect(withPlainSpaces(loyaltyText({ ...member, estimated: true }))).toBe(
    'Айгүл · скидка −100 ₸ · бонусами −120 · начислено +9 (после синхронизации)',
  );
});

// The split amounts outweigh `refund_method`: 800 by card reads as card even with the method
// "cash". In the first row 800 − 500 leaves 300 in cash.
test.each([
  [{ refund_from_debt: 500 }, 'с долга 500 ₸ + наличными 300 ₸'],
  [{ refund_from_debt: 800 }, 'списано с долга'],
  [{ refund_card_amount: 800, refund_method: 'cash' }, 'картой'],
  [{ refund_cash_amount: 800, refund_method: 'mixed' }, 'наличными'],
  [{ refund_cash_amount: 300, refund_card_amount: 500, bank_name_left: 'Дала' }, 'картой'],
  [{ refund_method: 'card' }, 'картой'],
])('the text about the refund %o ends with "%s"', (sale, way) => {
  const text = refundText({ refund_id: 3, refund_date: '26.12', refund_amount: 800, ...sale });
  expect(withPlainSpaces(text)).toBe(`Возврат #3 от 26.12 на 800 ₸ (${way})`);
});

// In the second row both flags are set, and the cancellation wins over `is_fix`.
test.each([
  [
    { cancelled: true, cancel_info: { kind: 'change_method', new_method: 'bank' } },
    ['Способ оплаты исправлен: Наличные → Безнал', ''],
  ],
  [{ cancelled: true, is_fix: true, cancel_info: { comment: 'Ошибка' } }, ['Погашение отменено', 'Ошибка']],
  [
    { is_cancel: true, original_info: { created_at: '11:22' } },
    ['Это отмена погашения', 'Погашение от 11:22'],
  ],
  [{}, null],
])('the repayment %o has the note %o', (repayment, note) => {
  expect(repaymentNote({ id: 1, payment_method: 'cash', ...repayment })).toEqual(note);
});
