/*
 * Feeds texts to the readers of marking codes and advertising links as a scanner may type them:
 * with a prefix, without a separator, or in the Russian layout. Two sample codes, a tobacco pack
 * and a GS1 code, serve several tests.
 */
import { expect, test } from 'vitest';
import { markCodeParts, normalizeMarkCode, readAdvertisingLink, readMarkCode } from './mark-code.ts';

const GS = '\u001d';
/**
 * 14 digits, 7 characters of serial, 4 of `mrc` and 4 of `crypto`. The total of 29 tells this kind
 * from GS1, which needs at least 30.
 */
const tobaccoCode = '04870012345678abcd/fgA0B1xQ2m';
const gs1Code = `0104870012345678215Hk3rT9${GS}93xQ2m`;

test.each([
  ['a tobacco pack', tobaccoCode, { type: 'tobacco_pack', serial: 'abcd/fg', mrc: 'A0B1', crypto: 'xQ2m' }],
  ['with the sign of its kind', `]d2${gs1Code}`, { serial: '5Hk3rT9', crypto: 'xQ2m', fullCode: gs1Code }],
  ['without a check', `0104870012345678215Hk3rT9${GS}10AB`, { serial: '5Hk3rT9', crypto: '' }],
  ['without the separator', '0104870012345678215Hk39rT93xQ2m', { serial: '5Hk39rT', crypto: 'xQ2m' }],
  ['a "93" that belongs to the serial', '01048700123456782112939rT5xQ2m', { serial: '12939rT5xQ2m' }],
  ['a separator typed as Alt+029', '0104870012345678215Hk3rT↔93xQ2m', { serial: '5Hk3rT', crypto: 'xQ2m' }],
])('reads %s', (_, text, expected) => {
  // In `12939rT5xQ2m` the "93" stands at index 2. Without a separator, it starts the check code
  // only after index 5, so the whole rest is the serial.
  expect(readMarkCode(text)?.mark).toMatchObject({ barcode: '4870012345678', markSafe: true, ...expected });
});

test.each([
  ['a plain barcode', '4870012345678'],
  ['19 characters', '0104870012345678215'],
  ['a letter in the GTIN', `01048700123X5678215Hk3rT9${GS}93xQ2m`],
  ['a long name', 'Масло сливочное Крестьянское 72,5%'],
])('%s is no marking code', (_, text) => {
  expect(readMarkCode(text)).toBeNull();
});

test('a GTIN that has only zeros keeps them', () => {
  // Removing the leading zeros would leave an empty barcode, so the reader falls back to the whole
  // GTIN.
  expect(readMarkCode(`${'0'.repeat(14)}abcdefgA0B1xQ2m`)?.mark.barcode).toBe('0'.repeat(14));
});

test('a code that was typed in the Russian layout is restored, and a correct code stays unchanged', () => {
  expect(normalizeMarkCode('фИ.,?Ж').code).toBe('aB/?&:');
  expect(normalizeMarkCode('aB.,?:')).toEqual({ code: 'aB.,?:', ok: true });
  // `ә` is Cyrillic but has no entry in the key table, so it stays in the code.
  expect(normalizeMarkCode('aәb').ok).toBe(false);
});

test('a marking code is shown in its parts if its format is known', () => {
  expect(markCodeParts(tobaccoCode)).toEqual({
    gtin: '04870012345678',
    serial: 'abcd/fg',
    check: 'A0B1xQ2m',
  });
  expect(markCodeParts(gs1Code)).toEqual({ gtin: '04870012345678', serial: '5Hk3rT9', check: 'xQ2m' });
  expect(markCodeParts('<b>')).toBeNull();
});

test.each([
  ['https://www.Shop.example.kz/akciya?id=1', 'shop.example.kz'],
  ['www.shop.kz', 'shop.kz'],
  ['реезыЖ..ырщзюля.акция', 'shop.kz'],
  // The same with Caps Lock on.
  ['РЕЕЗЫж..ЫРЩЗЮЛЯ', 'shop.kz'],
  ['http://???', ''],
])('recognises the advertising link %s', (text, host) => {
  // With Caps Lock on, `Ю` gives ">" instead of a dot, and the reader turns it back.
  expect(readAdvertisingLink(text)).toEqual({ host });
});

test.each(['www.a', '4870012345678', 'httpd сервер'])('%s is no link', (text) => {
  expect(readAdvertisingLink(text)).toBeNull();
});
