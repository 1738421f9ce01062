/**
 * A test sheet that shows what the till can't ask the printer, such as its line length and its letter tables.
 * The labels are in Latin letters, because every table has them.
 */
import { charsPerLine } from '../../receipts/wrap.ts';
import { addTablesInSmallFont, CYRILLIC_CANDIDATES, RU_SAMPLE } from './codepage-sheets.ts';
import { barcode, CMD, endingCommands, numberOr, qrCode } from './commands.ts';
import { Doc, type EscposSheet, fontNumber, resetCommands, USUAL_CP866_TABLE } from './doc.ts';

export interface ProbeOptions {
  printerName?: unknown;
  paperWidth?: unknown;
  font?: unknown;
  codepage?: unknown;
  /**
   * An empty list counts as no list: CYRILLIC_CANDIDATES is used then.
   */
  candidates?: number[];
  cut?: unknown;
  drawer?: unknown;
  dateStr?: string;
  qrData?: string;
}

/** Digits next to the letters that look like them. */
const DIGITS_SAMPLE = '0О8В6 90 оеав 860309680086';
export const FONT_SAMPLES = [
  'ABCDEFGHIJKLMNOPQRSTUVWXYZ',
  'abcdefghijklmnopqrstuvwxyz',
  '0123456789 .,:;-+*/=%()',
  DIGITS_SAMPLE,
  RU_SAMPLE,
];

const SAMPLE_LINK = 'https://consumer.ofd.example/?i=000000000000&f=000000000001&s=1234.00&t=20260819T120000';
/**
 * The position in this list is the font's number, as CMD.font takes it.
 */
const FONT_LABELS = ['A 12x24', 'B 9x17'];
/**
 * The ruler is this many characters longer than a line should be. The printer breaks
 * it where the line really ends.
 */
const RULER_EXTRA_LENGTH = 24;

/**
 * For 56 characters the first line holds 1234567890 five times and then 123456, the second the
 * numbers 10 to 50. Each number fills ten places, so its last digit stands under the column it
 * names.
 */
export function rulerLines(length: number): [digits: string, tens: string] {
  const tens = Array.from({ length: Math.floor(length / 10) }, (_, at) => String((at + 1) * 10).padStart(10));
  return [''.padEnd(length, '1234567890'), tens.join('')];
}

/**
 * The printer keeps a setting until another command changes it, so a section that changes the
 * font, table or alignment puts the chosen one back before the next begins. The tests pass another
 * addTables to get the letter tables in both fonts.
 */
export function buildProbeSheet(options: ProbeOptions = {}, addTables = addTablesInSmallFont): EscposSheet {
  const { printerName, cut, drawer, dateStr = '' } = options;
  // A width that is missing, zero or not a number becomes 58 mm.
  const paperWidth = Number(options.paperWidth) || 58;
  const font = fontNumber(options.font);
  const tableNumber = numberOr(options.codepage, USUAL_CP866_TABLE);
  const doc = new Doc({ paperWidth, font });

  doc.raw(resetCommands(font, tableNumber), CMD.align(1), CMD.size(2, 2), CMD.bold(true)).text('RAW OK');
  doc.raw(CMD.bold(false), CMD.size(1, 1)).text('Torvel ESC/POS probe').raw(CMD.align(0));
  doc.text(`printer: ${printerName || '(default)'}`);
  doc
    .text(`paper: ${paperWidth}mm  font: ${FONT_LABELS[font]}  cp: ${tableNumber}`)
    .text(`date: ${dateStr}`)
    .sep('=');

  doc.text('1. RULER / SHIRINA').text('gde stroka perenositsya = predel');
  for (const [fontIndex, name] of FONT_LABELS.entries()) {
    // The fonts differ in width, so each gets a ruler of its own length: 58 mm paper holds 32
    // characters of font A, which makes a ruler of 56.
    const [digits, tens] = rulerLines(charsPerLine(paperWidth, fontIndex) + RULER_EXTRA_LENGTH);
    doc.raw(CMD.font(fontIndex)).text(`-- FONT ${name} --`).text(digits).text(tens);
  }
  doc.raw(CMD.font(font)).sep('=');

  doc.text('2. ROM FONT');
  for (const [fontIndex, name] of FONT_LABELS.entries()) {
    doc.raw(CMD.font(fontIndex)).text(`-- FONT ${name[0]} --`);
    for (const sample of FONT_SAMPLES) doc.text(sample);
  }
  doc.raw(CMD.font(font)).sep('=');

  addTables(doc.text('3. CODEPAGES'), options.candidates?.length ? options.candidates : CYRILLIC_CANDIDATES);
  // The samples above select other tables, so the chosen one must be sent again before more
  // Russian text follows.
  doc.raw(CMD.codepage(tableNumber), CMD.font(font)).sep('=');

  doc.text('4. QR / BARCODE').text('QR risuet sam printer:').raw(CMD.align(1));
  doc.bytes(qrCode(options.qrData || SAMPLE_LINK)).bytes(barcode('211019300643', { height: 70 }));
  doc.raw(CMD.align(0)).sep('=');

  addTextStyles(doc);
  addSampleReceipt(doc, dateStr);

  doc.text('7. CUT / DRAWER').text(cut ? 'nizhe dolzhen byt obrez' : 'obrez otklyuchen v nastroykah');
  doc.text(drawer ? 'yashchik dolzhen shchelknut' : 'yashchik otklyuchen');
  // The pulse is sent here and endingCommands below gets only `cut`, so the drawer is opened once.
  if (drawer) doc.raw(CMD.drawer());
  return doc.blank().text('--- konec probnogo lista ---').raw(endingCommands({ cut })).toSheet();
}

function addTextStyles(doc: Doc): void {
  doc.text('5. ATRIBUTY');
  doc.raw(CMD.bold(true)).text('BOLD / ЖИРНЫЙ ИТОГО 12345').raw(CMD.bold(false));
  // Each size command replaces the one before, so only the last of these three lines has to return
  // to the normal size.
  doc.raw(CMD.size(2, 1)).text('SHIRINA x2');
  doc.raw(CMD.size(1, 2)).text('VYSOTA x2');
  doc.raw(CMD.size(2, 2)).text('OBA x2 12345').raw(CMD.size(1, 1));
  doc.raw(CMD.reverse(true)).text(' INVERSIYA ').raw(CMD.reverse(false));
  doc.raw(CMD.underline(1)).text('PODCHERK').raw(CMD.underline(0));
  doc.raw(CMD.align(1)).text('== PO CENTRU ==');
  doc.raw(CMD.align(2)).text('SPRAVA ==').raw(CMD.align(0)).sep('=');
}

function addSampleReceipt(doc: Doc, date: string): void {
  // In a line of 32 characters, 'Сдача' is padded to 26 and '346,00' fills the last 6. The blank
  // after the left text stays even if both together are too long.
  const twoColumns = (left: string, right: string) => `${left} `.padEnd(doc.width - right.length) + right;
  // 'Спасибо за покупку!' has 19 characters, so 6 blanks go before it in a line of 32. The text
  // must not be longer than the line, because repeat throws on a negative count.
  const centreText = (text: string) => ' '.repeat(Math.floor((doc.width - text.length) / 2)) + text;
  doc.text('6. OBRAZEC CHEKA').sep();
  doc.raw(CMD.align(1), CMD.bold(true)).text('МАГАЗИН TORVEL').raw(CMD.bold(false));
  doc.text('БИН 123456789012').raw(CMD.align(0)).sep();
  doc.text(twoColumns('Чек №1234', date)).text(twoColumns('Кассир: Самал', 'Смена: 7')).sep();
  doc.text('Хлеб белый').text(twoColumns('  2 дана/шт х 120,00', '240,00'));
  doc.text('Молоко 2.5%').text(twoColumns('  1.535 кг х 270,00', '414,00')).sep();
  doc.raw(CMD.bold(true)).text(twoColumns('БАРЛЫҒЫ/ИТОГО', '654,00')).raw(CMD.bold(false));
  doc.text(twoColumns('Нақт./Наличные', '1 000,00')).text(twoColumns('Сдача', '346,00')).sep();
  doc.text(centreText('Спасибо за покупку!'));
  // Has to follow the lines with Kazakh letters, because only text already added can have had
  // letters replaced.
  if (doc.translit.length > 0) doc.text('(kaz. bukvy zameneny na blizkie)');
  doc.sep('=');
}
