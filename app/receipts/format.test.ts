/*
 * Pins the exact text that customers read for money, times, units and operators, and when a QR
 * code is drawn locally. Tables of inputs go straight through the formatters, and the time zone
 * and console that two tests replace are put back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { formatMoney, formatReceiptDateTime, getUnitBilingual } from './format.ts';
import { getOfdHost, getOfdName } from './operators.ts';
import { _receiptQrSrc } from './qr.ts';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('money is printed with two decimals, and a half is rounded up', () => {
  // 0.125 is an exact half in binary, so it tests the rounding rule itself. -0 must lose its sign.
  const amounts = [null, '', '1741.2', 999.995, 0.125, -5, -0];
  expect(amounts.map(formatMoney)).toEqual([
    '0,00',
    '0,00',
    '1\u00a0741,20',
    '1\u00a0000,00',
    '0,13',
    '-5,00',
    '0,00',
  ]);
});

test.each([
  ['2026-06-11T05:27:10.916922', '11.06.2026 10:27:10'],
  ['2026-06-11T05:27:10Z', '11.06.2026 10:27:10'],
  ['2026-06-11T05:27+0300', '11.06.2026 07:27:00'],
  ['2026-06-11', '2026-06-11'],
  ['2026-13-41T05:27', '2026-13-41T05:27'],
  ['11.06.2026, 10:27, ср', '11.06.2026 10:27, ср'],
])('in Almaty the time %s is printed as "%s"', (given, printed) => {
  // The sign in these zone names is reversed, so this is UTC+5: 05:27+0300 is 02:27 UTC and prints
  // as 07:27.
  vi.stubEnv('TZ', 'Etc/GMT-5');
  expect(formatReceiptDateTime(given)).toBe(printed);
});

test('a unit that the table lacks is printed as a piece', () => {
  expect(['г', 'л.', 'м'].map(getUnitBilingual)).toEqual(['г/г', 'л/л', 'м/м']);
  // The lookup is case-sensitive. In a plain object, 'constructor' would find an inherited member.
  expect([' кг. ', 'уп.', 'мл', 'КГ', 'constructor'].map(getUnitBilingual)).toEqual([
    'кг/кг',
    'қап/уп',
    'дана/шт',
    'дана/шт',
    'дана/шт',
  ]);
});

// The first address also contains "jusan", so its result depends on the order of the operators.
// The third has "ttc" but not "ofd", and without a scheme `new URL` throws, which leaves the text
// before the first slash.
test.each([
  [
    'https://Jusan.WebKassa.example:8443/t?i=1',
    'ТОО "Smartcontract" (WOFD)',
    'jusan.webkassa.example:8443/t',
  ],
  ['https://ofd.ttc.example', 'АО "Транстелеком"', 'ofd.ttc.example/'],
  ['ttc.example/t?i=1', 'Оператор ФД', 'ttc.example'],
  ['', '', ''],
])('the operator and the web site are read from the check address "%s"', (url, operator, site) => {
  expect([getOfdName(url).ru, getOfdHost(url)]).toEqual([operator, site]);
});

test('only a text that is too long for a QR code is left to the web service', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(_receiptQrSrc('Қазақша')).toMatch(/^data:image\//);
  // An unescaped "&" would end the `data` parameter.
  expect(_receiptQrSrc('&'.repeat(3000), 160)).toMatch(/\/v1\/create-qr-code\/\?size=160x160&data=%26%26/);
});
