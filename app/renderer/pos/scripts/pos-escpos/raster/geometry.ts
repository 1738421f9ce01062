import { fontNumber } from '../../../../../printing/escpos/doc.ts';
import { charsPerLine } from '../../../../../receipts/wrap.ts';

export type Geometry = ReturnType<typeof _rsGeom>;

/**
 * Each letter is drawn in a cell. The cells are as large as the letters of the printer's own two fonts, so
 * that a line has the same number of letters. The width of a letter is 0.6 of its size.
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
