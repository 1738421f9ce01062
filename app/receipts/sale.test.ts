/*
 * Compares the whole text of a sale's paper, line by line, and then its HTML page. One full cash
 * sale is the base, and the cases override some of its fields to reach card, mixed and debt
 * payments, local sales and paid deliveries. A helper turns paper lines into plain strings, in
 * which a separator is "-" and a QR code is its content in brackets.
 */
import { expect, test } from 'vitest';
import { withoutRoles } from './blocks.ts';
import { page } from './html.ts';
import { saleLayout } from './paper-layouts.ts';
import { _receiptQrSrc } from './qr.ts';
import { type PaperSale, saleLines } from './sale.ts';
import { direct, driver } from './signs.ts';
import { items, said, shop, tape, till } from './test-paper.ts';

/**
 * The printed address drops the protocol and the query, while the QR code keeps the full link.
 */
const url = 'https://oofd.example/consumer?i=1';
const sale: PaperSale = {
  receipt_number: '10482',
  items,
  payment_method: 'cash',
  total_amount: 5600,
  received_amount: 10_000,
  change_amount: 4400,
  discount_amount: 200,
  service_fee_amount: 150,
  service_fee_percent: 12.5,
  delivery_cost: 1000,
  loyalty: {
    name: 'Ерлан',
    card_code: '29004821',
    discount_amount: 50,
    bonus_spent: 3258.8,
    bonus_accrued: 1094,
    balance: 0,
  },
  fiscal: {
    check_number: '148',
    ticket_url: url,
    unique_number: 'SWK1',
    check_order_number: 128,
    offline_mode: true,
  },
};

/**
 * The merge is shallow: a given `items` or `fiscal` replaces the whole value of the base sale, and
 * `fiscal: null` removes it.
 */
const saleTexts = (more: PaperSale = {}, signs = driver) =>
  said(saleLines({ ...sale, ...more }, shop, till, signs));

test('a fiscal receipt has all its lines in the right order', () => {
  // VAT is contained in the total: 5600 * 12 / 112 = 600. The fiscal data has neither a time nor
  // an address here, so the paper takes the time from the till's context and the address from the
  // shop.
  expect(saleTexts().join('\n')).toBe(`Магазин «Достық»
ЖСН/ИИН 820714300518
-
Касса 1 26.12.2026 14:27:08
Ауысым/Смена 214
Чек №10482
Кассир Айгерим
САТУ/ПРОДАЖА №10482
-
1. Қазы
   NTIN: 0200134576891
  0.352 кг/кг x 6 900,00 2 429,00
2. Обед
  • 2× Самса
  • Айран (бонус)
  1 дана/шт x 1 900,00 1 900,00
3. Подарок
  2 дана/шт x 100,00 0,00
-
Нақт./Наличные: 10 000,00
Қайтарым/Сдача: 4 400,00
СКИДКА/ЖЕҢІЛДІК: −200,00
Обслуживание 12,5%: +150,00
🚚 Жеткізу/Доставка: 1 000,00
БАРЛЫҒЫ/ИТОГО: 5 600,00
-
Клиент: Ерлан ...4821
Жеңілдік/Скидка клиента: -50,00
Бонуспен/Бонусами: -3258,80
Есептелді/Начислено бонусов: +1 094,00
Қалдық/Баланс бонусов: 0,00
ҚҚС/НДС 12%: 600,00
-
ЗНК/ЗНМ: SWK1
Чек №: 128
ФБ/ФП: 148
Уақыты/Время: 26.12.2026 14:27:08
г. Алматы, ул. Абая, 52
Чек сформирован в автономном режиме
-
ФДО: АҚ "Қазақтелеком"
ОФД: АО "Казахтелеком"
Чекті тексеру үшін сайтқа кіріңіз
Для проверки чека зайдите на сайт:
oofd.example/consumer
-
ФИСКАЛДЫ ЧЕК/ФИСКАЛЬНЫЙ ЧЕК
[${url}]
Спасибо за покупку!
TORVEL.EXAMPLE`);
});

test('direct printing changes only the signs, and gets lines without roles or unused fields', () => {
  // The filter keeps the direct lines that the driver's paper doesn't have, so any unexpected
  // difference in a direct line would show up in this list.
  expect(saleTexts({}, direct).filter((line) => !saleTexts().includes(line))).toEqual([
    '  * 2x Самса',
    '  * Айран (бонус)',
    'СКИДКА/ЖЕҢІЛДІК: -200,00',
    'Обслуживание 12,5%: 150,00',
    'Жеткізу/Доставка: 1 000,00',
  ]);
  // The signs × and • are part of the product's name here, so direct printing must leave them
  // alone, although it replaces the same signs where the paper adds them itself.
  const blocks = withoutRoles(saleLines({ items: [{ name: '2× • Чай' }] }, {}, till, direct));
  expect(blocks).toContainEqual({ t: 'text', v: '1. 2× • Чай', indent: 3 });
  expect(blocks).toContainEqual({ t: 'row', l: 'БАРЛЫҒЫ/ИТОГО:', r: '0,00', bold: true });
});

test('the contents of a bundle may come as JSON text', () => {
  const printed = (chosen_components: string) => saleTexts({ items: [{ name: 'Обед', chosen_components }] });
  expect(printed('[{"name":"Самса","quantity":2}]')).toContain('  • 2× Самса');
  // An empty string is not valid JSON, so this case makes sure that it is read as a bundle without
  // contents and doesn't throw.
  expect(printed('')).toContain('1. Обед');
});

// Each case gives the payment method, the fields to override and the payment rows expected. The
// card case ignores both `cash_amount` and the base sale's change of 4400, and shows the full
// total. In the mixed cases a part of zero gets no row, and an amount may come as text. A bank id
// or a bank name is enough to turn the left part into a card row.
test.each<[string, PaperSale, string[]]>([
  ['card', { cash_amount: 1 }, ['Б.карта/Банк.карта: 5 600,00']],
  [
    'mixed',
    { cash_amount: 0, card_amount: '600' },
    ['Б.карта/Банк.карта: 600,00', 'Қайтарым/Сдача: 4 400,00'],
  ],
  [
    'mixed',
    { cash_amount: 5, card_amount: 6, change_amount: 0 },
    ['Нақт./Наличные: 5,00', 'Б.карта/Банк.карта: 6,00'],
  ],
  ...[{ bank_account_id_left: 2 }, { bank_name_left: 'Дала' }].map((left): [string, PaperSale, string[]] => [
    'mixed',
    { cash_amount: 5, card_amount: 6, change_amount: 0, ...left },
    ['Б.карта/Банк.карта: 5,00', 'Б.карта/Банк.карта: 6,00'],
  ]),
  ['debt', { change_amount: 0 }, []],
])('a receipt that was paid by %s shows the right amounts for %o', (payment_method, amounts, rows) => {
  // The pattern picks out the payment and change rows by the start of their labels, so a new label
  // for such a row has to be added here too.
  expect(
    saleTexts({ payment_method, ...amounts }).filter((line) => /^(Нақт|Б\.карта|Қайтарым)/.test(line)),
  ).toEqual(rows);
});

test('a receipt that is not fiscal shows barcodes, and the sale itself may contain the fiscal data', () => {
  const local = saleTexts({ fiscal: null });
  // Without fiscal data the weight keeps all its decimals, 0.35249 instead of 0.352, and the
  // barcode is printed instead of the NTIN.
  expect(local).toEqual(expect.arrayContaining(['   GTIN: 2700001', '  0.35249 кг/кг x 6 900,00 2 429,00']));
  expect(local.join()).not.toContain('ФИСКАЛ');
  // `fiscal` has to be null here, because a nested object would be used instead of the sale's own
  // long-named fields.
  const flat = saleTexts({
    fiscal: null,
    fiscal_number: '77',
    fiscal_qr_url: 'code',
    fiscal_datetime: '01.02.2026, 10:00:00',
    fiscal_unique_number: 'SWK2',
    fiscal_registration_number: '6001',
    fiscal_check_order_number: 5,
    fiscal_address: 'Абая, 1',
    fiscal_offline_mode: true,
  });
  // The slice ends before the two footer lines. Without a ticket link there is no operator's name
  // and no site address, but the QR code is still printed from its own field.
  expect(flat.slice(flat.indexOf('ЗНК/ЗНМ: SWK2'), -2)).toEqual([
    'ЗНК/ЗНМ: SWK2',
    'РНК/РНМ: 6001',
    'Чек №: 5',
    'ФБ/ФП: 77',
    'Уақыты/Время: 01.02.2026 10:00:00',
    'Абая, 1',
    'Чек сформирован в автономном режиме',
    '-',
    'Чекті тексеру үшін сайтқа кіріңіз',
    'Для проверки чека зайдите на сайт:',
    '-',
    'ФИСКАЛДЫ ЧЕК/ФИСКАЛЬНЫЙ ЧЕК',
    '[code]',
  ]);
  // With a ticket link and no QR content, the link itself goes into the QR code.
  expect(saleTexts({ fiscal: null, fiscal_number: '77', fiscal_ticket_url: url })).toEqual(
    expect.arrayContaining(['ОФД: АО "Казахтелеком"', `[${url}]`]),
  );
});

test("a paid delivery has its own amount fields, and a fee is printed under the shop's name for it", () => {
  const delivery = { sale_id: 9, payment_method: 'cash', total: 700, received: 1000, change: 300 };
  const fee = { service_fee_amount: 50, service_fee_name: 'Сервис' };
  // The slice skips the three header lines before the receipt's number. The sale has no items, so
  // the separators before and after the goods stand next to each other.
  expect(said(saleLines({ ...delivery, ...fee }, {}, till, driver)).slice(3)).toEqual([
    'Чек №9',
    'Кассир Айгерим',
    'САТУ/ПРОДАЖА №9',
    '-',
    '-',
    'Нақт./Наличные: 1 000,00',
    'Қайтарым/Сдача: 300,00',
    'Сервис: +50,00',
    'БАРЛЫҒЫ/ИТОГО: 700,00',
    'TORVEL.EXAMPLE',
  ]);
});

test('the HTML page has the same text as the lines, and shows the QR code', () => {
  const lines = saleLines(sale, shop, till, driver);
  const html = page(lines, saleLayout(sale), tape);
  // Turns the page back into plain text. The image has to be replaced before the tags are removed,
  // or the QR code would be lost from the comparison.
  const read = html
    .replace(/.*<body>|<br>/gs, '')
    .replace(/<img [^>]*src="([^"]*)".*/g, (_, source) => `[${source === _receiptQrSrc(url) ? url : source}]`)
    .replace(/<[^>]*>/g, '')
    .replaceAll('&quot;', '"')
    .replaceAll('\u00a0', ' ');
  // Separators have no text on the page, and indents are trimmed on both sides, so this compares
  // the words and their order, not the layout.
  expect(read.trim().split(/\n+/)).toEqual(
    said(lines)
      .filter((line) => line !== '-')
      .map((line) => line.trim()),
  );
});

test('HTML in names and settings is shown as text', () => {
  const evil = '</title></style><script>"&';
  const odd = {
    receipt_number: evil,
    items: [{ name: evil, barcode: evil }],
    service_fee_amount: 1,
    service_fee_name: evil,
  };
  // The left margin is a number by type, and the cast lets a text through, so that the page's
  // styles are checked as well as its body.
  const html = page(
    saleLines(odd, { shop_name: evil }, { ...till, cashier: evil }, driver),
    saleLayout(odd),
    {
      ...tape,
      left: evil as never,
    },
  );
  expect(html).not.toContain('<script');
  expect(html).toContain('1. &lt;/title&gt;&lt;/style&gt;&lt;script&gt;&quot;&amp;');
});
