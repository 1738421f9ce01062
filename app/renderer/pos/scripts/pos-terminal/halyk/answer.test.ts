/*
 * Checks how a Halyk terminal's answers are understood, using plain objects and no terminal. It
 * follows an answer through its stages: reading the amount, judging whether money has moved,
 * matching the answer to an attempt, and building the stored result. The last tests cover the
 * refund request made from a stored cheque and the texts for the cashier. Only the test of payment
 * numbers sets the clock, because `_halykUniqueId` depends on the time and remembers the last one
 * it used.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { newOperation } from '../operation.ts';
import {
  _halykFingerprint,
  _halykPaid,
  _halykParseAmount,
  _halykSuccess,
  _halykUncertain,
  _halykUniqueId,
  isLikelyMatch,
  isOfOtherOperation,
} from './answer.ts';
import { _halykRefundRequest } from './refund-plan.ts';
import { _halykDeclineText, _halykDescribe, _halykNetErrorText } from './texts.ts';

afterEach(() => vi.useRealTimers());

const terminal = { id: 1, ip_address: '10.0.0.5', terminal_type: 'halyk' };

test('an amount is read correctly in every form in which the terminal writes it', () => {
  // The separators decide the result. "1,234" has three digits after its only separator, so it is
  // 1234, and "0.500" becomes 500 by the same rule. With both signs present, the last one is the
  // decimal point. The dot of "тг." is cut off before the split.
  const written = [
    '3.00 тг.',
    '1 234,50 ₸',
    '1,234 ₸',
    '1.234.567',
    '1.234,5',
    '1,234.5',
    '12,5',
    '0.500',
    'тг.',
    undefined,
  ];
  expect(written.map(_halykParseAmount)).toEqual([
    3,
    1234.5,
    1234,
    1234567,
    1234.5,
    1234.5,
    12.5,
    500,
    Number.NaN,
    Number.NaN,
  ]);
});

// "Declined" is what remains when neither function says yes. A missing `result` stays open even
// with the status "Success", and so does result 0 with a status other than success.
test.each([
  [{ result: 0 }, 'paid'],
  [{ result: ' 0 ', status: 'SUCCESS' }, 'paid'],
  [{ result: '0', status: 'Pending' }, 'open'],
  [{ result: '0', msg: 'No response from host' }, 'open'],
  [{ result: '1', status: 'Reversal' }, 'open'],
  [{ status: 'Success' }, 'open'],
  [{}, 'open'],
  [{ result: 1, msg: 'Time out' }, 'declined'],
])('the answer %j means that the payment is %s', (d, verdict) => {
  expect([_halykPaid(d), _halykUncertain(d)]).toEqual([verdict === 'paid', verdict === 'open']);
});

const refunded = { result: '0', status: 'Success', tagRRN: '2', amount: '3000.00', receiptInfo: 'REFUND' };
const earlierRefund = { ...refunded, tagRRN: '1' };

// The two booleans are for `isOfOtherOperation` and `isLikelyMatch`, which aren't opposites.
// Without a sum the amount is NaN, so both comparisons fail and both answers are false. The
// operation before looks like a match too, and only its fingerprint, equal to `baseline`, gives it
// away.
test.each<[string, Record<string, unknown>, boolean, boolean]>([
  ['this one', refunded, false, true],
  ['one without a sum', { ...refunded, amount: '' }, false, false],
  [
    'a sum on its slip alone',
    { ...refunded, amount: '', receiptInfo: 'REFUND\nAMOUNT: 3 000.00 KZT' },
    false,
    true,
  ],
  ['the operation before', earlierRefund, true, true],
  ['a payment of the same sum', { ...refunded, receiptInfo: 'PURCHASE' }, true, false],
  ['a refund of another sum', { ...refunded, amount: '2999' }, true, false],
  ['a decline', { result: '1', msg: 'Time out', amount: '0.00' }, false, false],
])('a refund of 3 000 ₸ recognises whether an answer is its own: %s', (_, d, isOthers, mayBeThis) => {
  const refund = { ...newOperation(terminal, 'refund', 3000), baseline: _halykFingerprint(earlierRefund) };
  expect([isOfOtherOperation(d, refund), isLikelyMatch(d, refund)]).toEqual([isOthers, mayBeThis]);
});

test('a payment recognises its answer by the number, which may come as a text or as a number', () => {
  const payment = { ...newOperation(terminal, 'payment', 3000), number: '263601117061' };
  // When both sides have a number, it alone decides. The first two answers belong to the payment
  // although their receipt says REFUND, and the third doesn't although its sum is right.
  const answers = [263601117061, ' 263601117061', '263601117062'].map((uniqueId) => ({
    ...refunded,
    uniqueId,
  }));
  expect(answers.map((d) => isOfOtherOperation(d, payment))).toEqual([false, false, true]);
});

test('the result of a successful operation always has a transaction number and a method', () => {
  const payment = { ...newOperation(terminal, 'payment', 5), number: 'U1' };
  const refund = { ...newOperation(terminal, 'refund', 5), refundRrn: 'R1', fallbackMethod: 'halyk_qr' };
  expect(_halykSuccess({ channel: '9' }, payment)).toMatchObject({
    transactionId: 'NO-RRN-U1',
    method: 'halyk_qr_inst',
  });
  // Channel 8 isn't in `_HALYK_CHANNELS`, so the method comes from `fallbackMethod`. The number
  // comes from the sale being refunded, because the answer has none.
  expect(_halykSuccess({ channel: 8 }, refund)).toMatchObject({ transactionId: 'R1', method: 'halyk_qr' });
});

test('each new payment number is higher than the last, even in the same millisecond or when the clock is set back', () => {
  // 2028 is a leap year, so 31 December is day 366, and 456 ms gives the last digit 4. Each
  // further call adds at least 100 ms to the last time used, which gives 5 and then 6 despite the
  // clock set back.
  vi.useFakeTimers({ now: new Date(2028, 11, 31, 14, 7, 33, 456) });
  const ids = [_halykUniqueId(), _halykUniqueId()];
  vi.setSystemTime(new Date(2028, 0, 1));
  expect([...ids, _halykUniqueId()]).toEqual(['283661407334', '283661407335', '283661407336']);
});

const bonusCheque = (paidFromAccount: string, amount = '3000') => ({
  channel: 6,
  amount,
  goCardInfo: { xlsId: '123', paidFromAccount },
});
const commonFields = { amount: '3000', printFirstReceipt: true };

// The columns are the stored cheque, the sale's method, its RRN and the expected plan. A known
// channel sets `method`, for example 12 gives 5. For the broken JSON "{" the sale's own method is
// used instead. A `NO-RRN-` number was made up by the till, so the terminal can't find the payment
// by it and the plan is manual.
test.each<[object | string, string, string, object]>([
  [{ channel: 5 }, 'qr', '636', { data: { tagRRN: '636', method: 0, ...commonFields } }],
  [{ channel: 12 }, '', '636', { data: { tagRRN: '636', method: 5, ...commonFields } }],
  ['{', 'halyk_qr_inst', '636', { data: { tagRRN: '636', method: 1, ...commonFields } }],
  [{}, 'halyk', 'QR636', { data: { tagRRN: 'QR636', method: 1, ...commonFields } }],
  [{ channel: 10, ePayId: 17 }, '', '', { data: { ePayId: '17', method: 3, ...commonFields } }],
  [bonusCheque('0'), '', '636', { data: { xlsId: 123, method: 2, printFirstReceipt: true } }],
  [bonusCheque('0', '5000'), '', '636', { manual: 'оплата бонусами Halyk' }],
  [{ ...bonusCheque('10'), channel: 5 }, '', '636', { manual: 'оплата картой вместе с бонусами Halyk' }],
  [{}, 'halyk_gocard', '636', { manual: 'оплата бонусами Halyk' }],
  [{ channel: 10 }, '', '636', { manual: 'оплата FacePay' }],
  [{ channel: 11 }, '', '636', { manual: 'оплата WeChat Pay' }],
  [{ channel: 5 }, '', 'NO-RRN-1', { manual: 'терминал не передал номер операции (RRN)' }],
])('the refund request fits the way in which the customer paid: %j (%s)', (cheque, method, rrn, plan) => {
  const terminal_cheque_data = typeof cheque === 'string' ? cheque : JSON.stringify(cheque);
  expect(_halykRefundRequest(3000, method, rrn, { terminal_cheque_data })).toEqual(plan);
});

test('the terminal’s answers and errors become texts that the cashier understands', () => {
  // A numeric amount gets the sign ₸, while a text keeps its own unit. The third answer has its
  // sum and date only in the receipt text, and the fourth is known as a refund by channel 8 alone.
  const answers = [
    { amount: 4350, dateTime: '05.03.26 14:07:33', channel: 7, receiptInfo: 'PURCHASE' },
    { amount: '3.00 тг.', cardNo: '****4417', receiptInfo: 'REFUND' },
    { receiptInfo: 'Amount: 1 200\nDate and time: 05.03.2026 14:07' },
    { tagRRN: '636', channel: 8 },
    {},
  ];
  expect(answers.map(_halykDescribe)).toEqual([
    'оплата 4350 ₸, 05.03.26 14:07, Halyk QR',
    'возврат 3.00 тг., карта ****4417',
    '1 200 ₸, 05.03.2026 14:07',
    'возврат операция № 636',
    '',
  ]);
  expect(_halykDeclineText({}, 'refund')).toBe('Терминал не провёл возврат (код —).');
  // The text offers a payment by hand only when the till has not reached the terminal at all.
  expect(_halykNetErrorText('ETIMEDOUT connect ETIMEDOUT', terminal, 'payment')).toMatch(
    /не нашла.*10\.0\.0\.5:8080.*Без терминала/,
  );
  // After this timeout the terminal may already have the request, so a payment by hand could
  // charge the customer twice.
  expect(_halykNetErrorText('Terminal request timeout', terminal, 'payment')).not.toContain('Без терминала');
});
