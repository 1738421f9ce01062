/*
 * Checks the receipts that come already laid out: fitting long lines, grouping text around QR
 * codes, choosing a letter size or font, and escaping the page. The expected letter heights depend
 * on the width of the shared test tape.
 */
import { expect, test } from 'vitest';
import { withoutRoles } from './blocks.ts';
import { fitLine, readyHtml, readyReceiptFont, readyReceiptLines } from './ready.ts';
import { tape } from './test-paper.ts';

const repeatX = (count: number) => 'x'.repeat(count);

// The amount line has 14 + 18 + 8 = 40 characters, so its amount gets its own line, padded to 32.
// One space is not a gap, and a right part of 33 characters is too long, so those two cases wrap
// by words.
test.each([
  ['   centred   ', ['   centred']],
  ['-'.repeat(36), ['-'.repeat(32)]],
  [`Итого к оплате${' '.repeat(18)}6\u00a0900,00`, ['Итого к оплате', `${' '.repeat(24)}6\u00a0900,00`]],
  [`${repeatX(20)} ${repeatX(7)} 6\u00a0900,00`, [`${repeatX(20)} ${repeatX(7)}`, '  6\u00a0900,00']],
  [repeatX(70), [repeatX(32), `  ${repeatX(30)}`, `  ${repeatX(8)}`]],
  [`a  ${repeatX(33)}`, ['a', `  ${repeatX(30)}`, '  xxx']],
])('the line "%s" is fitted into 32 columns', (line, fitted) => {
  expect(fitLine(line, 32)).toEqual(fitted);
});

test('logos and invalid entries are left out, and a QR code divides the lines', () => {
  // The empty object counts as an empty text line. The QR code without a value prints nothing but
  // still ends the group, so 'c' starts a new one.
  const lines = [
    { Type: 1, Value: 'logo' },
    null,
    { type: 0, value: 'a' },
    { Value: 'b', value: 'no' },
    { type: 2, value: 'url' },
    {},
    { Type: 2 },
    { Value: 'c' },
  ];
  expect(withoutRoles(readyReceiptLines(lines, { receiptNumber: 5, loyalty: { name: 'Ерлан' } }))).toEqual([
    { t: 'text', v: 'Чек в системе №5', align: 'center' },
    { t: 'sep', ch: '=' },
    { t: 'lines', v: ['a', 'b'] },
    { t: 'qr', v: 'url' },
    { t: 'lines', v: [''] },
    { t: 'lines', v: ['c'] },
    { t: 'sep', ch: '=' },
    { t: 'row', l: 'Клиент:', r: 'Ерлан' },
  ]);
});

test("spaces at the end of a line count for the page's text size, but not for the printer's font", () => {
  const letterHeight = (line: string, left = 0) =>
    /font-size: ([\d.]+)mm/.exec(readyHtml([{ Value: line }], {}, { ...tape, left }))?.[1];
  // The first height is 56 mm / 36 / 0.62 = 2.509. For 26 characters the result would be 3.474, so
  // the upper limit of 3.4 applies, and 100 characters reach the lower limit of 1.3.
  expect([
    letterHeight(repeatX(30).padEnd(36)),
    letterHeight(repeatX(26)),
    letterHeight(repeatX(100)),
  ]).toEqual(['2.509', '3.400', '1.300']);
  expect(letterHeight(repeatX(36), 4)).toBe('2.330');
  const chosenFont = (line: string, width: number) =>
    readyReceiptFont([{ Value: line }, { Type: 2, Value: repeatX(99) }], width);
  expect([
    chosenFont(repeatX(30).padEnd(36), 58),
    chosenFont(repeatX(33), 58),
    chosenFont(repeatX(48), 80),
  ]).toEqual([0, 1, 0]);
});

test("the page begins with the receipt's number, keeps all spaces, and shows HTML as text", () => {
  const html = readyHtml([{ Value: ' <b>  & ', Style: 1 }], { receiptNumber: 5 }, tape);
  expect(html).toMatch(/<body>.*Чек в системе №5<.*bold"> &lt;b&gt; {2}&amp; <\/p>/s);
});
