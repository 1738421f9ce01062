/** Turns each block of a paper into text lines and codes that can be drawn. */
import { barcode, centredCode, clampInteger, qrCode } from '../../../../../printing/escpos/commands.ts';
import { replaceControlCharacters } from '../../../../../printing/escpos/text-encoding.ts';
import type { Block } from '../../../../../receipts/blocks.ts';
import { rowLines, splitIntoCharacters, wrapText } from '../../../../../receipts/wrap.ts';

export interface TextLine {
  s: string;
  bold?: boolean;
  align?: string;
  /** `sx` and `sy` are the factors for width and height, 1 or 2. */
  sx: number;
  sy: number;
  /** A text in normal size at the left edge of a large line. */
  caption?: string;
}

/** A horizontal bar: `rows` rows of dots, of which the `ink` rows in the middle are black. */
export interface Stripe {
  rows: number;
  ink: number;
}

export type LayoutItem = TextLine | Stripe | { qr: string; native: number[] } | { raw: number[] };

export const _rsLen = (text: string) => splitIntoCharacters(text).length;
export const _rsWrap = (text: unknown, width: number, indent?: unknown) =>
  wrapText(replaceControlCharacters(text), width, indent, splitIntoCharacters);

export function layOutBlock(block: Block, cols: number): LayoutItem[] {
  // Long lines are wrapped, so that nothing is cut off at the edge of the paper.
  const plainLines = (lines: unknown[], bold?: boolean) =>
    lines.flatMap((line) => _rsWrap(line, cols)).map((s) => ({ s, bold, sx: 1, sy: 1 }));

  switch (block?.t) {
    case 'text': {
      const [sx = 1, sy = 1] = [block.w, block.h].map((factor) => (Number(factor) > 1 ? 2 : 1));
      const { v, bold, align, indent } = block;
      return _rsWrap(v, Math.max(8, Math.floor(cols / sx)), indent).map((s) => ({ s, bold, align, sx, sy }));
    }
    case 'row':
      return plainLines(
        rowLines(
          replaceControlCharacters(block.l),
          replaceControlCharacters(block.r),
          cols,
          block.indent,
          splitIntoCharacters,
        ),
        block.bold,
      );
    case 'sep':
      return plainLines([String(block.ch || '-').repeat(cols)]);
    case 'lines':
      return Array.isArray(block.v) ? plainLines(block.v, block.bold) : [];
    case 'blank':
      return plainLines(Array(clampInteger(block.n, 1, 255)).fill(''));
    case 'qr':
      return block.v
        ? [{ qr: String(block.v), native: centredCode(qrCode(block.v, { size: block.size })) }]
        : [];
    case 'barcode':
      return block.v ? [{ raw: centredCode(barcode(block.v, { height: 70 })) }] : [];
    default:
      return [];
  }
}
