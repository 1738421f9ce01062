/** Lines as rows of dots: eight to a byte, the leftmost in the highest bit, 1 is black. */
import { characters } from '../../../../../receipts/wrap.ts';
import { FAMILY } from './font.ts';
import type { Geometry } from './geometry.ts';
import type { Stripe, TextLine } from './layout.ts';

/** The head has no grey. A little above the middle, so that thin strokes stay. */
const BLACK_BELOW = 150;
const NOT_DRAWN = 'не удалось нарисовать чек';

/** One line at a time on one small surface: no receipt is too long for it, and keys get through in between. */
export function createPainter({ dots, stride, cols, left, cell, size, lineHeight }: Geometry) {
  const canvas = Object.assign(document.createElement('canvas'), { width: dots, height: 2 * lineHeight });
  const pen = canvas.getContext('2d', { willReadFrequently: true })!;
  if (!pen) throw new Error(NOT_DRAWN);

  /** Each letter in its own cell of whole dots, so that no fraction builds up along the line. */
  function write({ s, bold, align, sx, sy }: TextLine, baseline: number): void {
    const span = Math.floor(cols / sx);
    const letters = characters(s).slice(0, span);
    const free = span - letters.length;
    const first = align === 'right' ? free : align === 'center' ? Math.floor(free / 2) : 0;
    pen.font = `${bold ? 700 : 400} ${size}px ${FAMILY}, monospace`;
    pen.setTransform(sx, 0, 0, sy, left, baseline);
    for (const [at, letter] of letters.entries())
      if (letter !== ' ') pen.fillText(letter, (first + at) * cell, 0);
  }

  function paintText(line: TextLine): Uint8Array {
    const height = lineHeight * line.sy;
    pen.resetTransform();
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.fillStyle = '#000';
    write(line, size * line.sy);
    if (line.caption) write({ s: line.caption, bold: line.bold, sx: 1, sy: 1 }, size * line.sy);
    const { data } = pen.getImageData(0, 0, dots, height);
    // A surface that was not made reads back transparent, and would print as a black strip.
    if (data.length < dots * height * 4 || data[3] !== 255) throw new Error(NOT_DRAWN);
    return blackDots(data);
  }

  function paintStripe({ rows, ink }: Stripe): Uint8Array {
    const top = (rows - ink) / 2;
    return new Uint8Array(rows * stride).fill(0xff, top * stride, (top + ink) * stride);
  }

  return (line: TextLine | Stripe) => ('ink' in line ? paintStripe(line) : paintText(line));
}

function blackDots(pixels: Uint8ClampedArray): Uint8Array {
  const rows = new Uint8Array(pixels.length / 32);
  for (let at = 0; at < pixels.length; at += 4) {
    const light = 299 * pixels[at]! + 587 * pixels[at + 1]! + 114 * pixels[at + 2]!;
    if (light < BLACK_BELOW * 1000) rows[at >> 5]! |= 0x80 >> ((at >> 2) & 7);
  }
  return rows;
}
