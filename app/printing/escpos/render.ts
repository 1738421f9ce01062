/** A block document as text in the printer's own font. */

import { rowLines, wrapText } from '../../receipts/wrap.ts';
import type { Loose } from '../../records/result.ts';
import { barcode, CMD, centredCode, clamp, type Ending, ending, numberOr, qrCode } from './commands.ts';
import { Doc, fontOf, prologue, type Sheet, USUAL_TABLE } from './doc.ts';
import { harmless } from './letters.ts';

export interface RenderOptions extends Ending {
  /** Millimetres. */
  paperWidth?: unknown;
  font?: unknown;
  /** The number under which this printer keeps the table of `encoding`. */
  codepage?: unknown;
  encoding?: unknown;
}

/** Takes any list: pages of other versions send blocks and fields that this host does not know. */
export function renderDoc(blocks: unknown, options: RenderOptions = {}): Sheet {
  if (blocks != null && !Array.isArray(blocks)) throw new Error('Документ для печати — не список блоков');
  const font = fontOf(options.font);
  const codepage = options.encoding === 'cp1251' ? 'cp1251' : 'cp866';
  const doc = new Doc({ paperWidth: options.paperWidth, font, codepage });
  doc.raw(prologue(font, numberOr(options.codepage, USUAL_TABLE)));
  for (const block of blocks ?? []) if (block) write(doc, block);
  return doc.raw(ending(options)).sheet();
}

function write(doc: Doc, block: Loose): void {
  const { t, v, bold } = block;
  if (t === 'text') writeText(doc, block);
  else if (t === 'row') {
    const lines = rowLines(harmless(block.l), harmless(block.r), doc.width, block.indent);
    emphasised(doc, bold, () => writeLines(doc, lines));
  } else if (t === 'lines' && Array.isArray(v))
    for (const line of v) emphasised(doc, bold, () => doc.text(line));
  else if (t === 'sep') doc.sep(String(block.ch || '-'));
  else if (t === 'blank') doc.blank(clamp(block.n, 1, 255));
  else if (t === 'qr' && v) doc.raw(centredCode(qrCode(v, { size: block.size })));
  else if (t === 'barcode' && v) doc.raw(centredCode(barcode(v, { type: block.type })));
}

function emphasised(doc: Doc, isBold: unknown, print: () => void): void {
  if (isBold) doc.raw(CMD.bold(true));
  print();
  if (isBold) doc.raw(CMD.bold(false));
}

function writeLines(doc: Doc, lines: string[]): void {
  for (const line of lines) doc.text(line);
}

function writeText(doc: Doc, { v, bold, w, h, align, indent }: Loose): void {
  const isWide = Number(w) > 1;
  const isSized = isWide || Number(h) > 1;
  const width = isWide ? Math.max(8, Math.floor(doc.width / 2)) : doc.width;
  emphasised(doc, bold, () => {
    if (isSized) doc.raw(CMD.size(w, h));
    doc.raw(CMD.align(align === 'center' ? 1 : align === 'right' ? 2 : 0));
    writeLines(doc, wrapText(harmless(v), width, indent));
    if (isSized) doc.raw(CMD.size(1, 1));
  });
  if (align) doc.raw(CMD.align(0));
}
