/**
 * Test sheets that show under which number a printer keeps which letter table. Makers number the tables
 * differently, so only a printed sheet shows it.
 */
import { CMD, clampInteger, endingCommands, numberOr } from './commands.ts';
import { Doc, type EscposSheet, resetCommands } from './doc.ts';

export const CYRILLIC_CANDIDATES = [6, 7, 16, 17, 46, 47];
export const RU_SAMPLE = 'АБВГДабвгд ЁёЖЩЪЫЬЭЮЯ';

const WANTED_LETTERS_HINT = 'ishem: A G K N O U H i tenge';
/**
 * A printer ignores the number of a table that it does not have, and stays in table 0. So a sample that looks
 * like table 0 means that the table is missing.
 */
const MISSING_TABLE_HINT = 'sovpalo s n=0 = ne podderzhana';

/** One line that shows how the printer's current table prints sixteen bytes. */
export function dumpRow(base: number): number[] {
  const label = [...`${base.toString(16).toUpperCase().padStart(2, '0')}:`].map((digit) =>
    digit.charCodeAt(0),
  );
  return [...label, ...Array.from({ length: 16 }, (_, step) => [base + step, 0x20]).flat()];
}

function addLetterGrid(doc: Doc, last = 0xb0): void {
  for (let base = 0x80; base <= last; base += 16) doc.bytes(dumpRow(base));
}

/** Prints the label in table 0, so that the label is readable even if the next table is not. */
const addLabelAndSwitchTable = (doc: Doc, table: number) =>
  doc.raw(CMD.codepage(0)).text(`--- n=${table} ---`).raw(CMD.codepage(table));

const addReferenceTable = (doc: Doc) =>
  addLetterGrid(doc.raw(CMD.font(1), CMD.codepage(0)).text('--- n=0 PC437 (etalon) ---'));

const addRussianSamples = (doc: Doc, mark = '') =>
  doc.text(`${mark}866>${RU_SAMPLE}`, 'cp866').text(`${mark}1251>${RU_SAMPLE}`, 'cp1251');

export function addTablesInSmallFont(doc: Doc, candidates: number[]): void {
  addReferenceTable(doc.text(WANTED_LETTERS_HINT).text(MISSING_TABLE_HINT));
  for (const table of candidates) addLetterGrid(addRussianSamples(addLabelAndSwitchTable(doc, table)));
}

/** Some printers have Cyrillic letters only in their large font. */
export function addTablesInBothFonts(doc: Doc, candidates: number[]): void {
  addReferenceTable(
    doc
      .text('ishem stroku, gde russkie bukvy')
      .text('chitayutsya: nomer n + shrift A/B')
      .text(MISSING_TABLE_HINT),
  );
  for (const table of candidates) {
    addLabelAndSwitchTable(doc.raw(CMD.font(0)), table);
    addRussianSamples(doc.raw(CMD.font(0)), 'A ');
    addRussianSamples(doc.raw(CMD.font(1)), 'B ');
    addLetterGrid(doc.raw(CMD.font(1)));
  }
}

export interface DumpOptions {
  from?: unknown;
  to?: unknown;
  paperWidth?: unknown;
  cut?: unknown;
}

/**
 * A sheet with the upper half of every table in a range of numbers. It also finds tables that
 * `CYRILLIC_CANDIDATES` does not list.
 */
export function buildCodepageDump(options: DumpOptions = {}): EscposSheet {
  const from = clampInteger(options.from, 0, 255);
  const to = clampInteger(numberOr(options.to, 47), from, 255);
  const doc = new Doc({ paperWidth: options.paperWidth, font: 1 });
  doc.raw(resetCommands(1, 0), CMD.align(1), CMD.bold(true)).text(`CODEPAGE DUMP n=${from}..${to}`);
  doc.raw(CMD.bold(false), CMD.align(0)).text(WANTED_LETTERS_HINT).text(MISSING_TABLE_HINT).sep('=');
  for (let table = from; table <= to; table++) addLetterGrid(addLabelAndSwitchTable(doc, table), 0xf0);
  doc.raw(CMD.codepage(0)).blank().text('--- konec dampa ---');
  return doc.raw(endingCommands({ cut: options.cut })).toSheet();
}
