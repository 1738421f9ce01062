import { fontNumber } from '../../../../../printing/escpos/doc.ts';
import { charsPerLine } from '../../../../../receipts/wrap.ts';

export type Geometry = ReturnType<typeof _rsGeom>;

/**
 * The cells have the size of those in the printer's own two fonts, so a paper has as many letters in a line
 * as with these. The width of a letter is 0.6 of its size.
 */
const FONT_GRIDS = [
  { cell: 12, size: 20, lineHeight: 26 },
  { cell: 9, size: 15, lineHeight: 20 },
] as const;

/** All sizes are in dots of the printer. */
export function _rsGeom(paperWidth: unknown, font: unknown) {
  const dots = Number(paperWidth) >= 80 ? 576 : 384;
  const cols = charsPerLine(paperWidth, font);
  const grid = FONT_GRIDS[fontNumber(font)];
  return { ...grid, dots, stride: dots / 8, cols, left: Math.floor((dots - cols * grid.cell) / 2) };
}
