/*
 * Compares whole papers, or the telling part of them, with the text a reader would see. Each test
 * passes a small record to a line builder, and `said` turns the resulting lines into strings,
 * where "-" is a divider, "=" a heavy one and brackets hold the content of a QR code. The signs
 * argument selects printing through the driver or direct printing, which differ in characters such
 * as "₸" and "T" and in some of the lines. The order of lines is part of most expectations, so
 * moving a line in a builder fails here.
 */
import { describe, expect, test } from 'vitest';
import { courierLines, type PaperOrder } from './courier.ts';
import { footer } from './frame.ts';
import { type PaperRefund, refundLines } from './refund.ts';
import { repaymentLines } from './repayment.ts';
import { direct, driver } from './signs.ts';
import { items, said, shop, till } from './test-paper.ts';
import { xReportLines } from './x-report.ts';

describe('a refund', () => {
  const refundTexts = (more: PaperRefund, signs = driver) =>
    said(refundLines({ total: 1500, ...more }, shop, till, signs));

  // The total is 1500 unless a case replaces it. A part taken from debt leaves the rest as cash,
  // 1500 − 1000 = 500, unless `refund_to_cash` says 0. With both a cash and a card amount, the two
  // are printed as given, even if they do not add up to the total. A cash amount alone does not
  // override the method "card", which then takes the full 1500.
  test.each<[PaperRefund, string[]]>([
    [{ from_debt_amount: 1000 }, ['с долга: 1 000,00', 'нал.: 500,00']],
    [{ from_debt_amount: 1000, refund_to_cash: 0 }, ['с долга: 1 000,00']],
    [{ cash_amount: 300, card_amount: 700, refund_method: 'card' }, ['нал.: 300,00', 'карта: 700,00']],
    [{ refund_method: 'card', cash_amount: 300 }, ['карта: 1 500,00']],
    [{ card_amount: 700 }, ['карта: 700,00']],
    [{ cash_amount: 300, card_amount: 700, bank_name_left: 'Дала' }, ['карта: 300,00', 'карта: 700,00']],
    [{}, ['нал.: 1 500,00']],
  ])('shows how the money was paid back: %o', (refund, rows) => {
    // Cuts off the text before the matched label. Lines without a match become empty arrays, which
    // `flatMap` drops.
    expect(refundTexts(refund).flatMap((line) => /(с долга|нал\.|карта): .*/.exec(line)?.[0] ?? [])).toEqual(
      rows,
    );
  });

  test('shows bundle contents and all operators only in direct printing, and never a VAT line', () => {
    const refund = {
      refund_id: 318,
      original_receipt: '10482',
      items,
      discount_amount: 100,
      service_fee_amount: 50,
      reason: 'Брак',
      fiscal: { check_number: '148', ticket_url: 'https://jusan.example/c' },
    };
    // A fiscal paper rounds the quantity to three decimals, so 0.35249 becomes 0.352, and leaves
    // out the barcode. The third product keeps its sum of 0 although 2 x 100 is 200, because only
    // a missing sum is calculated. The operator has its general name here, but the site is still
    // read from the address.
    expect(refundTexts(refund).join('\n')).toBe(`Магазин «Достық»
ЖСН/ИИН 820714300518
-
Касса 1 26.12.2026 14:27:08
Ауысым/Смена 214
Кассир Айгерим
ҚАЙТАРУ/ВОЗВРАТ №318
Түпнұсқа чек/Оригинал чека: №10482
-
1. Қазы
   NTIN: 0200134576891
  0.352 кг/кг x 6 900,00 2 429,00
2. Обед
  1 дана/шт x 1 900,00 1 900,00
3. Подарок
  2 дана/шт x 100,00 0,00
-
Қайтару/Возврат нал.: 1 500,00
СКИДКА/ЖЕҢІЛДІК: −100,00
Обслуживание: 50,00
БАРЛЫҒЫ/ИТОГО: 1 500,00
Себебі/Причина: Брак
-
ФБ/ФП: 148
-
ФДО: ФД операторы
ОФД: Оператор ФД
Чекті тексеру үшін сайтқа кіріңіз
Для проверки чека зайдите на сайт:
jusan.example/c
-
ФИСКАЛДЫ ЧЕК/ФИСКАЛЬНЫЙ ЧЕК
[https://jusan.example/c]
Спасибо за покупку!
TORVEL.EXAMPLE`);
    // The QR code prefers `qr_code` to the address, so "[code]" is expected. The operator's name
    // still comes from the address.
    const fiscal = { ticket_url: 'https://jusan.example/c', qr_code: 'code' };
    expect(refundTexts({ items, fiscal }, direct)).toEqual(
      expect.arrayContaining(['   GTIN: 2700001', '  * 2x Самса', 'ОФД: АО "Jusan Bank"', '[code]']),
    );
  });
});

test('the closing text of the shop keeps its lines', () => {
  // Splitting at "\n" leaves a "\r" on each line. Trimming removes it, and also makes the second
  // line empty so that it is dropped.
  const footer_text = 'Рахмет!\r\n\r\nТел.: 8 727 712-35-08\n';
  expect(said(footer({ footer_text }))).toEqual(['Рахмет!', 'Тел.: 8 727 712-35-08', 'TORVEL.EXAMPLE']);
});

test('a repayment lists the receipts that it pays, and the received money only if there was change', () => {
  // For a shop without a name or BIN, `headerLines` makes four lines: divider, register with date,
  // shift and cashier. `footer` adds only the maker's site. The slice removes these, so a new
  // header line would shift every expectation below.
  const repaymentTexts = (repayment: object) =>
    said(repaymentLines({ amount: 5000, ...repayment }, {}, till)).slice(4, -1);
  // The received money is the amount plus the change, 5000 + 200 = 5200. The second payment has no
  // receipt number and gets no row.
  expect(
    repaymentTexts({
      change: 200,
      customer_name: 'Болат',
      payments_detail: [{ receipt_number: 7, amount: 5000 }, { amount: 1 }],
    }),
  ).toEqual([
    'БОРЫШ ӨТЕУ / ПОГАШЕНИЕ ДОЛГА',
    'Клиент: Болат',
    '-',
    'Чек №7: 5 000,00',
    '-',
    'Қолма-қол/Наличные: 5 000,00',
    'БАРЛЫҒЫ/ИТОГО: 5 000,00',
    '-',
    'Алынды/Получено: 5 200,00',
    'Қайтарым/Сдача: 200,00',
  ]);
  // Received money equal to the amount means no change, so both closing rows are absent.
  expect(repaymentTexts({ payment_method: 'mixed', received: 5000 })).toEqual([
    'БОРЫШ ӨТЕУ / ПОГАШЕНИЕ ДОЛГА',
    'Клиент: Клиент',
    '-',
    'Карта/Карта: 5 000,00',
    'БАРЛЫҒЫ/ИТОГО: 5 000,00',
  ]);
  expect(repaymentTexts({ is_cancelled: true }).slice(0, 3)).toEqual([
    'БОРЫШ ӨТЕУ / ПОГАШЕНИЕ ДОЛГА',
    'ЖОЙЫЛДЫ',
    'ОТМЕНЕНО',
  ]);
});

test("the courier's paper says what to deliver, where, and whether to collect money", () => {
  const order: PaperOrder = {
    order_number: 31,
    created_at: '26.12.2026 14:27',
    recipient_name: 'Болат',
    recipient_phone: '+7 701 000 00 01',
    delivery_address: 'Абая, 1',
    courier_name: 'Арман',
    delivery_time: '18:00',
    notes: 'домофон 12',
    items,
    total_amount: 499.8,
    delivery_cost: 100,
    receipt_number: 9,
  };
  // Unlike the fiscal refund, this paper keeps the full quantity and the unit's own name, "пачка".
  // The first sum is not quantity times price, since 0.35249 x 6900 would round to 2 432. Goods
  // sums are in whole tenge, but the amount to collect keeps its 80 tiyn.
  expect(said(courierLines(order, driver)).join('\n')).toBe(`ЗАКАЗ НА ДОСТАВКУ
ЖЕТКІЗУ ТАПСЫРЫСЫ
№ 31
26.12.2026 14:27
-
КЛИЕНТ: Болат
ТЕЛ: +7 701 000 00 01
АДРЕС: Абая, 1
КУРЬЕР: Арман
ДОСТАВИТЬ: 18:00
ПРИМЕЧАНИЕ: домофон 12
-
1. Қазы
  0.35249 кг/кг x 6 900,00 2 429,00
2. Обед
  • 2× Самса
  • Айран (бонус)
  1 пачка x 1 900,00 1 900,00
3. Подарок
  2 дана/шт x 100,00 0,00
-
🚚 Доставка / Жеткізу 100,00 ₸
ИТОГО: 499,80 ₸
=
К ОПЛАТЕ КУРЬЕРУ
499,80 ₸
Взять с клиента при получении
=
Внимание: чек НЕ фискальный.
Фискальный чек выдаётся при оплате.`);
  const paidSlipTexts = (payment_method: string) =>
    said(courierLines({ ...order, payment_status: 'paid', payment_method }, direct));
  const paidByDebt = paidSlipTexts('debt');
  // Takes only what stands between the first and last heavy dividers. A debt is neither cash nor
  // card, and is named "смешанная".
  expect(paidByDebt.slice(paidByDebt.indexOf('=') + 1, paidByDebt.lastIndexOf('='))).toEqual([
    'ОПЛАЧЕНО (смешанная)',
    '499,80 T',
    'Чек: #9',
    'Не брать деньги с клиента',
  ]);
  // Direct printing replaces "пачка" by the general name for a piece.
  expect(paidByDebt).toContain('  1 дана/шт x 1 900,00 1 900,00');
  expect([paidSlipTexts('cash'), paidSlipTexts('card')].join()).toMatch(
    /ОПЛАЧЕНО \(наличные\).*ОПЛАЧЕНО \(карта\)/,
  );
  expect(said(courierLines({}, driver))).toEqual(expect.arrayContaining(['№ —', 'КЛИЕНТ: —']));
});

test('the X-report lists the cash movements that happened, in whole tenge', () => {
  const report = {
    generated_at: '2026-12-26T15:30:00',
    shift: { opened_at: 'утром' },
    sales: { count: 3, total: 500.4, cash: 400.4, debt: 100, discounts: 9 },
    refunds: { count: 1, total: 0.6, cash: 0.6, card: 4 },
    cash: {
      sales_cash: 400.4,
      cash_in: 1,
      transfers_in_cash: 2,
      debt_payments_cash: 7,
      income_payments_cash: 3,
      cash_out: 20,
      refunds_cash: 4,
      supply_payments_cash: 5,
      transfers_out_cash: 6,
      other_expenses_cash: 8,
      expected_cash: 386.8,
    },
  };
  // The cash due is `expected_cash` as given, 386.8 printed as 387. The movements listed would
  // come to 413.4 − 43 = 370.4, so the report does not add them up itself. Each amount is rounded
  // separately, so printed rows need not add up exactly.
  expect(said(xReportLines(report, driver)).join('|')).toBe(
    'X-ОТЧЁТ|НЕ ФИСКАЛЬНЫЙ · ПРОМЕЖУТОЧНЫЙ|26.12.2026 15:30|-|Касса: —|Кассир: —|Смена открыта: утром|-|' +
      'ПРОДАЖИ|Чеков 3|Наличные 400,00 ₸|Безналичные 0,00 ₸|В долг 100,00 ₸|Скидок дано −9,00 ₸|Продажи 500,00 ₸|' +
      'Возврат товаров −1,00 ₸|Выручка 500,00 ₸|-|ДВИЖЕНИЕ НАЛИЧНЫХ|На начало смены 0,00 ₸|' +
      '+ Продажи нал. 400,00 ₸|+ Внесения 1,00 ₸|+ Переводы в кассу 2,00 ₸|+ Погашения долгов 7,00 ₸|' +
      '+ Прочие приходы 3,00 ₸|− Изъятия 20,00 ₸|− Возвраты нал. 4,00 ₸|− Оплаты поставок 5,00 ₸|' +
      '− Переводы из кассы 6,00 ₸|− Прочие расходы 8,00 ₸|=|ДОЛЖНО БЫТЬ В КАССЕ|387,00 ₸|=|' +
      '-|ВОЗВРАТЫ|Чеков 1|Наличными 1,00 ₸|Картой 4,00 ₸|Итого возвратов 1,00 ₸|-|ДОЛГИ|Продажи в долг 100,00 ₸|' +
      'Эту сумму НЕ нужно сдавать наличными.|Пересчитайте наличные|и сравните с суммой выше.',
  );
  // Through the driver, a divider follows the closing "=", and the page style hides it after a
  // box. Direct printing has no such style, so there the section must follow "=" at once.
  expect(said(xReportLines(report, direct)).join('|')).toMatch(
    /\|- Изъятия 20,00 T\|.*=\|ВОЗВРАТЫ.*наличными\.\|-\|Пер/,
  );
  // Without data, optional sections and movements disappear instead of showing zeros.
  expect(said(xReportLines({}, driver)).join()).not.toMatch(/ВОЗВРАТЫ|ДОЛГИ|открыта|Внесения/);
});
