/** Paints lines as rows of dots. A byte has eight dots, the leftmost one in the highest bit. 1 is black. */
import { splitIntoCharacters } from '../../../../../receipts/wrap.ts';
import type { Stripe, TextLine } from './block-layout.ts';
import { FONT_FAMILY } from './font.ts';
import type { Geometry } from './geometry.ts';

/**
 * The printer has no grey: darker pixels become black. The limit is above the middle, to keep thin strokes.
 */
const BLACK_THRESHOLD = 150;
const DRAWING_FAILED_TEXT = 'не удалось нарисовать чек';

/**
 * Paints one line at a time on a small canvas. So a paper can have any length, and the page can handle keys
 * between two lines.
 */
export function createPainter({ dots, stride, cols, left, cell, size, lineHeight }: Geometry) {
  const canvas = Object.assign(document.createElement('canvas'), { width: dots, height: 2 * lineHeight });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  if (!context) throw new Error(DRAWING_FAILED_TEXT);

  /** Each letter has a cell of whole dots. Otherwise small fractions would add up along the line. */
  function writeText({ s, bold, align, sx, sy }: TextLine, baseline: number): void {
    const columnCount = Math.floor(cols / sx);
    const letters = splitIntoCharacters(s).slice(0, columnCount);
    const freeColumns = columnCount - letters.length;
    const firstColumn =
      align === 'right' ? freeColumns : align === 'center' ? Math.floor(freeColumns / 2) : 0;
    context.font = `${bold ? 700 : 400} ${size}px ${FONT_FAMILY}, monospace`;
    context.setTransform(sx, 0, 0, sy, left, baseline);
    for (const [at, letter] of letters.entries())
      if (letter !== ' ') context.fillText(letter, (firstColumn + at) * cell, 0);
  }

  function paintText(line: TextLine): Uint8Array {
    const height = lineHeight * line.sy;
    context.resetTransform();
    context.fillStyle = '#fff';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.fillStyle = '#000';
    writeText(line, size * line.sy);
    if (line.caption) writeText({ s: line.caption, bold: line.bold, sx: 1, sy: 1 }, size * line.sy);
    const { data } = context.getImageData(0, 0, dots, height);
    // If the browser could not create the canvas, its pixels are transparent, and would
    // be printed as a black bar.
    if (data.length < dots * height * 4 || data[3] !== 255) throw new Error(DRAWING_FAILED_TEXT);
    return toBlackDots(data);
  }

  function paintStripe({ rows, ink }: Stripe): Uint8Array {
    const top = (rows - ink) / 2;
    return new Uint8Array(rows * stride).fill(0xff, top * stride, (top + ink) * stride);
  }

  return (line: TextLine | Stripe) => ('ink' in line ? paintStripe(line) : paintText(line));
}

function toBlackDots(pixels: Uint8ClampedArray): Uint8Array {
  const rows = new Uint8Array(pixels.length / 32);
  for (let at = 0; at < pixels.length; at += 4) {
    const light = 299 * pixels[at]! + 587 * pixels[at + 1]! + 114 * pixels[at + 2]!;
    if (light < BLACK_THRESHOLD * 1000) rows[at >> 5]! |= 0x80 >> ((at >> 2) & 7);
  }
  return rows;
}
