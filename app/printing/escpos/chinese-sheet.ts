/** For a printer that makes hieroglyphs of Russian letters: one sample after eight ways of talking it out of that. */
import { CMD, ending, numberOr } from './commands.ts';
import { Doc, type Sheet, USUAL_TABLE } from './doc.ts';
import { QUESTION, TRANSLIT } from './letters.ts';
import type { ProbeOptions } from './probe-sheet.ts';

const SAMPLE = 'АБВГД абвгд 123 Чек';
const GB_ORDER = 'АБВГДЕЁЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯ';

const KANJI_ON = [0x1c, 0x26];
const KANJI_SYSTEM_0 = [0x1c, 0x43, 0];
const utf8Mode = (on: 0 | 1) => [0x1b, 0x39, on];

/** The Chinese table has the Russian alphabet in its row A7. */
export function encodeGb2312(text: string): number[] {
  return [...text].flatMap((given) => {
    const letter = TRANSLIT.get(given) ?? given;
    if (letter < '\x80') return letter.charCodeAt(0);
    const place = GB_ORDER.indexOf(letter.toUpperCase());
    return place < 0 ? QUESTION : [0xa7, (GB_ORDER[place] === letter ? 0xa1 : 0xd1) + place];
  });
}

export function buildChineseSheet({
  printerName,
  paperWidth,
  codepage,
  cut,
  dateStr,
}: ProbeOptions = {}): Sheet {
  const { init, kanjiOff } = CMD;
  const number = numberOr(codepage, USUAL_TABLE);
  const table = CMD.codepage(number);
  const doc = new Doc({ paperWidth });
  // Reset before and after: the label can be read, and the probe starts as the printer does.
  const probe = (label: string) => doc.raw(init, CMD.font(0), CMD.codepage(0)).text(label).raw(init);

  doc
    .raw(init, CMD.align(1), CMD.bold(true))
    .text('CHINESE PRINTER PROBE')
    .raw(CMD.bold(false), CMD.align(0));
  doc.text(`printer: ${printerName || '(default)'}  cp: ${number}`).text(`date: ${dateStr ?? ''}`);
  doc.text('ishem stroku, gde russkie bukvy.').text('Foto vsey lenty -> v podderzhku.').sep('=');

  probe(`T1: ESC t ${number} -> FS .`).raw(table, kanjiOff).text(SAMPLE);
  probe(`T2: FS . -> ESC R 0 -> ESC t ${number} -> FS .`);
  doc.raw(kanjiOff, CMD.intlCharset(0), table, kanjiOff).text(SAMPLE);
  probe(`T3: ESC t 255 -> ESC t ${number}`).raw(CMD.codepage(255), table).text(SAMPLE);
  probe(`T4: FS C 0 -> FS . -> ESC t ${number}`).raw(KANJI_SYSTEM_0, kanjiOff, table).text(SAMPLE);
  probe('T5: ESC t 0, bayty 80..8F (PC437: C u e a a a a c)').raw(kanjiOff, CMD.codepage(0));
  doc.bytes(Array.from({ length: 16 }, (_, step) => [0x80 + step, 0x20]).flat());
  probe('T6: GB2312 (russkiy po-kitayski)').bytes(encodeGb2312(SAMPLE));
  probe('T7: FS & -> GB2312').raw(KANJI_ON).bytes(encodeGb2312(SAMPLE)).raw(kanjiOff);
  probe('T8: ESC 9 1 -> UTF-8').raw(utf8Mode(1)).bytes(new TextEncoder().encode(SAMPLE)).raw(utf8Mode(0));
  return probe('--- konec ---').raw(ending({ cut })).sheet();
}
