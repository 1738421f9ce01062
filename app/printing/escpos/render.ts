/** Turns the blocks of a document into printer commands, with text in the printer's own font. */

import { rowLines, wrapText } from '../../receipts/wrap.ts';
import type { UnknownRecord } from '../../records/result.ts';
import {
  barcode,
  CMD,
  centredCode,
  clampInteger,
  type EndingOptions,
  endingCommands,
  numberOr,
  qrCode,
} from './commands.ts';
import { Doc, type EscposSheet, fontNumber, resetCommands, USUAL_CP866_TABLE } from './doc.ts';
import { replaceControlCharacters } from './text-encoding.ts';

export interface RenderOptions extends EndingOptions {
  /** Millimetres. */
  paperWidth?: unknown;
  font?: unknown;
  /** The number under which this printer keeps the table of `encoding`. */
  codepage?: unknown;
  encoding?: unknown;
}

/** Skips blocks and fields that this host does not know, because pages of other versions may send them. */
export function renderDoc(blocks: unknown, options: RenderOptions = {}): EscposSheet {
  // Null and undefined count as an empty list, so the sheet then holds only the reset and ending
  // commands.
  if (blocks != null && !Array.isArray(blocks)) throw new Error('Документ для печати — не список блоков');
  const font = fontNumber(options.font);
  // Anything but the exact text cp1251 means cp866, so a missing or misspelt encoding does not
  // stop the receipt.
  const codepage = options.encoding === 'cp1251' ? 'cp1251' : 'cp866';
  const doc = new Doc({ paperWidth: options.paperWidth, font, codepage });
  // The fallback is a cp866 table, so a page that chooses cp1251 must send the matching `codepage`
  // too.
  doc.raw(resetCommands(font, numberOr(options.codepage, USUAL_CP866_TABLE)));
  for (const block of blocks ?? []) if (block) writeBlock(doc, block);
  return doc.raw(endingCommands(options)).toSheet();
}

function writeBlock(doc: Doc, block: UnknownRecord): void {
  const { t, v, bold } = block;
  if (t === 'text') writeText(doc, block);
  else if (t === 'row') {
    const lines = rowLines(
      replaceControlCharacters(block.l),
      replaceControlCharacters(block.r),
      doc.width,
      block.indent,
    );
    writeWithBold(doc, bold, () => writeLines(doc, lines));
  } else if (t === 'lines' && Array.isArray(v))
    for (const line of v) writeWithBold(doc, bold, () => doc.text(line));
  else if (t === 'sep') doc.sep(String(block.ch || '-'));
  else if (t === 'blank') doc.blank(clampInteger(block.n, 1, 255));
  else if (t === 'qr' && v) doc.raw(centredCode(qrCode(v, { size: block.size })));
  else if (t === 'barcode' && v) doc.raw(centredCode(barcode(v, { type: block.type })));
}

/**
 * Switches bold off after the text, so that the next block starts plain. This needs no `finally`:
 * if `write` throws, `renderDoc` throws too and returns no sheet.
 */
function writeWithBold(doc: Doc, isBold: unknown, write: () => void): void {
  if (isBold) doc.raw(CMD.bold(true));
  write();
  if (isBold) doc.raw(CMD.bold(false));
}

function writeLines(doc: Doc, lines: string[]): void {
  for (const line of lines) doc.text(line);
}

function writeText(doc: Doc, { v, bold, w, h, align, indent }: UnknownRecord): void {
  const isWide = Number(w) > 1;
  const isEnlarged = isWide || Number(h) > 1;
  // Double-wide letters take two columns, so a line of 32 columns holds 16 of them. The lower
  // limit wins on very narrow paper: 12 columns would give 6, which becomes 8. Extra height alone
  // does not change the width.
  const width = isWide ? Math.max(8, Math.floor(doc.width / 2)) : doc.width;
  writeWithBold(doc, bold, () => {
    if (isEnlarged) doc.raw(CMD.size(w, h));
    doc.raw(CMD.align(align === 'center' ? 1 : align === 'right' ? 2 : 0));
    writeLines(doc, wrapText(replaceControlCharacters(v), width, indent));
    if (isEnlarged) doc.raw(CMD.size(1, 1));
  });
  // Rows set no alignment themselves, so they rely on this return to the left. Without `align`,
  // the text was already sent with 0.
  if (align) doc.raw(CMD.align(0));
}
