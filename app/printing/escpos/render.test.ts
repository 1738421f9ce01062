/*
 * Compares the output of direct printing with exact bytes, or with what a printer would show on
 * paper. Single blocks and options go through renderDoc and are checked as hexadecimal commands.
 * Longer papers and the test sheets are read back by readEscpos, a practice printer that reports
 * lines of text, cuts and drawer pulses. Wrapping, encoding and the guesses from printer names are
 * also called directly. The tests share only constants and helpers, so they can run in any order.
 */
import { expect, test } from 'vitest';
import { readEscpos } from '../../../practice-shop/counter/printer/escpos.ts';
import { splitIntoCharacters, wrapText } from '../../receipts/wrap.ts';
import { buildChineseSheet, encodeGb2312 } from './chinese-sheet.ts';
import { addTablesInBothFonts, buildCodepageDump } from './codepage-sheets.ts';
import { escposGuessCodepage, escposLooksNotReceipt, escposWidthHint } from './printer-models.ts';
import { buildProbeSheet } from './probe-sheet.ts';
import { type RenderOptions, renderDoc } from './render.ts';
import { ENCODERS, encodeText } from './text-encoding.ts';

const toHex = (bytes: Uint8Array | number[]) => Buffer.from(bytes).toString('hex');
const withoutSpaces = (spaced: string) => spaced.replaceAll(' ', '');
/**
 * In order: reset, leave the Chinese mode, usual line spacing, character set 0, font A, letter
 * table 7. A change to the reset commands or to the usual table number shows up in every case
 * built on this.
 */
const START_BYTES = '1b40 1c2e 1b32 1b5200 1b4d00 1b7407';
const printedLines = (bytes: Uint8Array) => readEscpos(bytes, 58).papers.flatMap(({ text }) => text);

// Zero is a real value for `feed` and `codepage`, while null and 'none' give the defaults 4 and 7.
// Too large numbers differ: table 300 keeps its low byte, 44 or 2c, but a feed of 300 stops at 255
// or ff. The drawer opens before the cut.
test.each<[RenderOptions, string]>([
  [{}, `${START_BYTES} 1b6404`],
  [{ drawer: true, cut: true, feed: 0 }, `${START_BYTES} 1b6400 1b700019fa 1d564200`],
  [{ codepage: 300, font: '1', feed: 300 }, '1b40 1c2e 1b32 1b5200 1b4d01 1b742c 1b64ff'],
  [{ codepage: 'none', font: 2, feed: null }, `${START_BYTES} 1b6404`],
  [{ codepage: 0 }, '1b40 1c2e 1b32 1b5200 1b4d00 1b7400 1b6404'],
])('an empty document with %j resets the printer and moves the paper on', (options, bytes) => {
  expect(toHex(renderDoc(undefined, options).buffer)).toBe(withoutSpaces(bytes));
});

// Size 2 by 2 is sent as 11, because each half of the byte holds the factor less one; a height of
// 9 stops at 8, so 07. A QR size of 20 stops at 16, or 10 in hexadecimal, and the length for 'AB'
// is 05, its two bytes plus three. Each entry of `lines` switches bold on and off by itself. Empty
// codes, unknown blocks and null print nothing.
test.each<[unknown, string]>([
  [{ t: 'text', v: 7 }, '1b6100 37 0a'],
  [
    { t: 'text', v: 'A', bold: true, w: 2, h: 2, align: 'center' },
    '1b4501 1d2111 1b6101 41 0a 1d2100 1b4500 1b6100',
  ],
  [{ t: 'text', v: null, h: 9, align: 'left' }, '1d2107 1b6100 0a 1d2100 1b6100'],
  [{ t: 'row', l: 'A', r: 1, bold: true }, `1b4501 41 ${'20'.repeat(30)} 31 0a 1b4500`],
  [
    { t: 'lines', v: ['A'.repeat(40), null], bold: true },
    `1b4501 ${'41'.repeat(40)} 0a 1b4500 1b4501 0a 1b4500`,
  ],
  [{ t: 'sep', ch: '=' }, `${'3d'.repeat(32)} 0a`],
  [{ t: 'sep' }, `${'2d'.repeat(32)} 0a`],
  [{ t: 'blank', n: 0 }, '0a'],
  [
    { t: 'qr', v: 'AB', size: 20 },
    '1b6101 1d286b040031413200 1d286b0300314310 1d286b0300314531 1d286b05003150304142 1d286b0300315130 0a 1b6100',
  ],
  [
    { t: 'qr', v: 'A' },
    '1b6101 1d286b040031413200 1d286b0300314306 1d286b0300314531 1d286b040031503041 1d286b0300315130 0a 1b6100',
  ],
  [{ t: 'barcode', v: '12' }, '1b6101 1d4802 1d6601 1d6850 1d7702 1d6b02 3132 00 0a 1b6100'],
  [{ t: 'qr', v: '' }, ''],
  [{ t: 'lines', v: 'no list' }, ''],
  [{ t: 'logo' }, ''],
  [null, ''],
])('the block %j is written as the right printer commands', (block, bytes) => {
  expect(toHex(renderDoc([block]).buffer)).toBe(withoutSpaces(`${START_BYTES} ${bytes} 1b6404`));
});

test('long lines are broken at spaces, and an amount that does not fit goes to the next line', () => {
  // The indent of 3 counts towards the width: 32 characters, then 3 blanks and 29, then 3 blanks
  // and the last 9, which makes 12.
  expect(wrapText('x'.repeat(70), 32, 3).map(({ length }) => length)).toEqual([32, 32, 12]);
  expect(wrapText('  fits ', 8)).toEqual(['  fits ']);
  // The no-break space holds the amount together, so it moves to the next line as a whole.
  expect(wrapText('  a  b сумма 6\u00a0900,00', 12, 2)).toEqual(['a  b сумма', '  6\u00a0900,00']);
  expect(wrapText(' '.repeat(9), 8)).toEqual(['']);
  // Each emoji is two units long in a string, but splitIntoCharacters makes it count as one.
  expect(wrapText('🍞🍞🍞', 2, 0, splitIntoCharacters)).toEqual(['🍞🍞', '🍞']);
  const doc = [
    { t: 'row', l: 'л'.repeat(29), r: '100' },
    { t: 'text', v: 'Қазы домашняя на вес', w: 2 },
  ];
  // 29 letters and '100' would fill all 32 places with no blank between them, so the amount gets
  // its own line. Double width leaves 16 characters in a line, just enough for 'Казы домашняя на'.
  expect(printedLines(renderDoc(doc).buffer)).toEqual([
    'л'.repeat(29),
    '100'.padStart(32),
    'Казы домашняя на',
    'вес',
  ]);
  const wide = renderDoc([{ t: 'row', l: 'Итого', r: '100' }], { paperWidth: 80 });
  expect(readEscpos(wide.buffer, 80).papers[0]!.text).toEqual([`Итого${'100'.padStart(43)}`]);
});

test('no text, QR code or barcode of a document can open the drawer or cut the paper', () => {
  // The low bytes of \u0100 and \u011b are zero and ESC.
  const v = 'a\0\x1bp\0\x19\x1dVB\0\u0100\u011bp';
  const blocks = ['text', 'qr', 'barcode'].map((t) => ({ t, v }));
  const { buffer } = renderDoc([
    ...blocks,
    { t: 'row', l: v, r: v },
    { t: 'lines', v: [v] },
    { t: 'sep', ch: v },
  ]);
  // Neither paper asks for a cut or the drawer, so such a command could only come from the text.
  for (const bytes of [buffer, buildProbeSheet({ printerName: v }).buffer]) {
    expect(['\x1bp', '\x1dV'].filter((command) => Buffer.from(bytes).includes(command))).toEqual([]);
  }
});

test.each([
  ['cp866', 80, '809fa0afe0eff0f1fcff3f3f3f3f'],
  ['cp1251', 127, 'c0dfe0eff0ffa8b8b9a088ab3f3f'],
] as const)(
  'in the encoding %s each character has the byte that a printer knows',
  (encoding, size, bytes) => {
    expect(ENCODERS[encoding].size).toBe(size);
    // In cp866 the small letters are in two parts: п is af, but р is e0. The byte 98 has no
    // character in cp1251, so \x98 becomes 3f, the question mark.
    expect(toHex(encodeText('АЯапряЁё№\xa0€«─\x98', encoding).buf)).toBe(bytes);
  },
);

test('characters that a letter table lacks are replaced one by one, and each is reported once', () => {
  const doc = [
    { t: 'text', v: 'ӘәҒғҚқҢңӨөҰұҮүҺһІі₸' },
    { t: 'text', v: '«««₸»' },
  ];
  const { buffer, missing, translit } = renderDoc(doc);
  expect(printedLines(buffer)).toEqual(['АаГгКкНнОоУуУуХхIiT', '???T?']);
  // The second text repeats « and ₸, yet each is reported once: 19 is the number of different
  // letters in the first text.
  expect([missing, translit.length]).toEqual([['«', '»'], 19]);
  // This table has І, і and both quotation marks, so only ₸ still changes among them. Table 6 must
  // go with cp1251, or the practice printer would read the bytes as other letters.
  expect(printedLines(renderDoc(doc, { encoding: 'cp1251', codepage: 6 }).buffer)).toEqual([
    'АаГгКкНнОоУуУуХхІіT',
    '«««T»',
  ]);
  expect(toHex(encodeText('🍞\t', 'cp866').buf)).toBe('3f3f09');
  expect(() => encodeText('a', 'koi8')).toThrow('escpos: неизвестная кодировка koi8');
});

test('the test sheet shows the width of a line and the tables that have Russian letters', () => {
  const sheet = readEscpos(buildProbeSheet({ cut: true, drawer: true }, addTablesInBothFonts).buffer, 58);
  const { text, isCut } = sheet.papers[0]!;
  expect([isCut, sheet.drawerPulses]).toEqual([true, 1]);
  const ruler = text.indexOf('-- FONT A 12x24 --');
  // The ruler is 32 + 24 = 56 characters long, and the practice printer breaks it after 32.
  expect(text.slice(ruler + 1, ruler + 3).map(({ length }) => length)).toEqual([32, 24]);
  // Keeps the sample lines that came out readable, each with the nearest table label above it. The
  // text before ">" names the font and the encoding.
  const readable = text.flatMap((line, at) =>
    line.includes('>АБВГДабвгд')
      ? `${text.slice(0, at).findLast((label) => label.startsWith('--- n='))} ${line.split('>')[0]}`
      : [],
  );
  expect(readable).toEqual([
    '--- n=6 --- A 1251',
    '--- n=6 --- B 1251',
    '--- n=7 --- A 866',
    '--- n=7 --- B 866',
  ]);
  expect(text).toContain('(kaz. bukvy zameneny na blizkie)');
  // Without `cut` the sheet ends with its last dash, a line feed and the usual feed of 4 lines.
  expect(toHex(buildProbeSheet().buffer)).toMatch(/2d0a1b6404$/);
});

test.each([
  [{}, 0, 47],
  [{ from: 200, to: 300 }, 200, 255],
  [{ from: 10, to: 5 }, 10, 10],
  [{ from: -3, to: 0 }, 0, 0],
])('the test sheet for the range %j shows the tables %i to %i', (range, from, to) => {
  // If `to` is less than `from`, one table is still printed. A negative start becomes 0.
  const labels = printedLines(buildCodepageDump(range).buffer).filter((line) => line.startsWith('--- n='));
  expect([labels[0], labels.length]).toEqual([`--- n=${from} ---`, to - from + 1]);
});

test('the sheet for Chinese printers tries eight ways, and four suit a usual printer', () => {
  // Russian letters take two bytes here. Қ is replaced by К, a7ac, and і by the Latin i, 69, while
  // № becomes a question mark.
  expect(toHex(encodeGb2312('ЁёҚ№і'))).toBe('a7a7a7d7a7ac3f69');
  const text = printedLines(buildChineseSheet().buffer);
  expect(text.filter((line) => /^T\d:/.test(line))).toHaveLength(8);
  expect(text.filter((line) => line === 'АБВГД абвгд 123 Чек')).toHaveLength(4);
});

// Model and kind are separate guesses: an XP-365B is an Xprinter, but not for receipts. 'XP-580'
// still gives 58, because XP stands right before it, and a name with both widths gives 0. 'Shp'
// shows that HP must be a word of its own.
test.each([
  ['XP-58', 17, 'Xprinter', false, 58],
  ['EPSON TM-T20II', 17, 'Epson', false, 0],
  ['RP80', 7, 'Rongta', false, 80],
  ['POS Center 58', 7, 'POScenter', false, 58],
  ['POS-80C', 7, '', false, 80],
  ['XP-580', 17, 'Xprinter', false, 58],
  ['printer 58/80', 7, '', false, 0],
  ['Xprinter XP-365B', 17, 'Xprinter', true, 0],
  ['EPSON L3150', 17, 'Epson', true, 0],
  ['HP 1020', 7, '', true, 0],
  ['Shp', 7, '', false, 0],
  ['ЭТИКЕТКИ 58', 7, '', true, 58],
])(
  "the name %s shows the printer's model, letter table, kind and paper width",
  (name, codepage, model, isOtherKind, width) => {
    expect(escposGuessCodepage(name)).toEqual({ encoding: 'cp866', codepage, model });
    expect([escposLooksNotReceipt(name), escposWidthHint(name)]).toEqual([isOtherKind, width]);
  },
);
