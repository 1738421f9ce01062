/**
 * A test sheet for printers that print Chinese characters instead of Russian letters. It prints samples
 * in eight ways. The sample with readable Russian letters shows which way works on this printer.
 */
import { CMD, endingCommands, numberOr } from './commands.ts';
import { Doc, type EscposSheet, USUAL_CP866_TABLE } from './doc.ts';
import type { ProbeOptions } from './probe-sheet.ts';
import { QUESTION, TRANSLIT } from './text-encoding.ts';

const SAMPLE_TEXT = 'АБВГД абвгд 123 Чек';
const GB2312_LETTERS = 'АБВГДЕЁЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯ';

const KANJI_ON = [0x1c, 0x26];
const KANJI_CODE_SYSTEM_0 = [0x1c, 0x43, 0];
const utf8ModeCommand = (on: 0 | 1) => [0x1b, 0x39, on];

/** In the Chinese encoding GB2312, all Russian letters are in row A7, so A7 is their first byte. */
export function encodeGb2312(text: string): number[] {
  return [...text].flatMap((given) => {
    const letter = TRANSLIT.get(given) ?? given;
    if (letter < '\x80') return letter.charCodeAt(0);
    const place = GB2312_LETTERS.indexOf(letter.toUpperCase());
    return place < 0 ? QUESTION : [0xa7, (GB2312_LETTERS[place] === letter ? 0xa1 : 0xd1) + place];
  });
}

export function buildChineseSheet({
  printerName,
  paperWidth,
  codepage,
  cut,
  dateStr,
}: ProbeOptions = {}): EscposSheet {
  const { init, kanjiOff } = CMD;
  const tableNumber = numberOr(codepage, USUAL_CP866_TABLE);
  const selectTable = CMD.codepage(tableNumber);
  const doc = new Doc({ paperWidth });
  // Reset the printer before the label, so that the label is readable. Reset it again after the label, so
  // that each way starts from the printer's initial state.
  const addLabelAndReset = (label: string) =>
    doc.raw(init, CMD.font(0), CMD.codepage(0)).text(label).raw(init);

  doc
    .raw(init, CMD.align(1), CMD.bold(true))
    .text('CHINESE PRINTER PROBE')
    .raw(CMD.bold(false), CMD.align(0));
  doc.text(`printer: ${printerName || '(default)'}  cp: ${tableNumber}`).text(`date: ${dateStr ?? ''}`);
  doc.text('ishem stroku, gde russkie bukvy.').text('Foto vsey lenty -> v podderzhku.').sep('=');

  addLabelAndReset(`T1: ESC t ${tableNumber} -> FS .`).raw(selectTable, kanjiOff).text(SAMPLE_TEXT);
  addLabelAndReset(`T2: FS . -> ESC R 0 -> ESC t ${tableNumber} -> FS .`);
  doc.raw(kanjiOff, CMD.intlCharset(0), selectTable, kanjiOff).text(SAMPLE_TEXT);
  addLabelAndReset(`T3: ESC t 255 -> ESC t ${tableNumber}`)
    .raw(CMD.codepage(255), selectTable)
    .text(SAMPLE_TEXT);
  addLabelAndReset(`T4: FS C 0 -> FS . -> ESC t ${tableNumber}`)
    .raw(KANJI_CODE_SYSTEM_0, kanjiOff, selectTable)
    .text(SAMPLE_TEXT);
  addLabelAndReset('T5: ESC t 0, bayty 80..8F (PC437: C u e a a a a c)').raw(kanjiOff, CMD.codepage(0));
  doc.bytes(Array.from({ length: 16 }, (_, step) => [0x80 + step, 0x20]).flat());
  addLabelAndReset('T6: GB2312 (russkiy po-kitayski)').bytes(encodeGb2312(SAMPLE_TEXT));
  addLabelAndReset('T7: FS & -> GB2312').raw(KANJI_ON).bytes(encodeGb2312(SAMPLE_TEXT)).raw(kanjiOff);
  addLabelAndReset('T8: ESC 9 1 -> UTF-8')
    .raw(utf8ModeCommand(1))
    .bytes(new TextEncoder().encode(SAMPLE_TEXT))
    .raw(utf8ModeCommand(0));
  return addLabelAndReset('--- konec ---').raw(endingCommands({ cut })).toSheet();
}
