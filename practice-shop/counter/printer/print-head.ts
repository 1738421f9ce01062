/** Prints dots on the paper tape. The printer's commands are read in `escpos.ts`. */
import { readFileSync } from 'node:fs';
import { type Picture, TAPE_DPI } from '../../../app/printing/picture.ts';

/** Something to print, dot by dot. */
export interface Shape {
  width: number;
  height: number;
  isBlack(x: number, y: number): boolean;
}

export interface LetterStyle {
  font: number;
  wide: number;
  high: number;
  bold: boolean;
  underline: boolean;
  reverse: boolean;
}

/**
 * The letters of the printer's own font. Each line of the file has a letter, its rows in the large font and
 * its rows in the small font, with three hexadecimal digits a row. They were made from the font of the
 * receipts, whose licence lies in the folder of that font.
 */
const ROM_FONT = new Map(
  readFileSync(new URL('rom-font.txt', import.meta.url), 'utf8')
    .trim()
    .split(/\r?\n/)
    .map((line) => {
      const [letter = '', ...fonts] = line.split(' ');
      return [letter, fonts.map((font) => font.match(/.../g)!.map((row) => Number.parseInt(row, 16)))];
    }),
);

/** A letter that is missing in the printer's font becomes an empty box. */
export function letterShape(
  letter: string,
  { font, wide, high, bold, underline, reverse }: LetterStyle,
): Shape {
  const [width, height] = font === 1 ? [9, 17] : [12, 24];
  const rows = ROM_FONT.get(letter)?.[font];
  const isInsideBox = (x: number, y: number, by: number) =>
    x >= by && x < width - by && y >= by + 4 && y < height - by - 3;
  const isDotBlack = (x: number, y: number) =>
    rows
      ? Boolean(rows[y]! & (0x800 >> x))
      : letter.trim() !== '' && isInsideBox(x, y, 1) && !isInsideBox(x, y, 2);
  return {
    width: width * wide,
    height: height * high,
    isBlack(across, down) {
      const [x, y] = [Math.floor(across / wide), Math.floor(down / high)];
      return (
        reverse !==
        (isDotBlack(x, y) || (bold && x > 0 && isDotBlack(x - 1, y)) || (underline && y === height - 1))
      );
    },
  };
}

/** Dots across the tape. The print head is narrower than the tape. */
const TAPE_DOTS = { 58: { head: 384, whole: 464 }, 80: { head: 576, whole: 640 } };

export type TapeWidth = keyof typeof TAPE_DOTS;

export function createPrintHead(tape: TapeWidth) {
  const { head: headDots, whole: tapeDots } = TAPE_DOTS[tape];
  const rows: Uint8Array[] = [];

  function feed(dots: number): void {
    for (let row = 0; row < dots; row++) rows.push(new Uint8Array(tapeDots / 8));
  }

  return {
    dots: headDots,
    feed,

    /**
     * Prints shapes side by side, with their lower edges on one line. `align` is 0 for left, 1 for centre, 2
     * for right. What is too wide is cut off at the right.
     */
    print(shapes: Shape[], align: number, minHeight = 0): void {
      const height = Math.max(0, ...shapes.map((shape) => shape.height));
      const free = headDots - shapes.reduce((sum, shape) => sum + shape.width, 0);
      const foot = rows.length + height;
      let left = Math.floor((Math.max(0, free) * align) / 2);
      feed(Math.max(height, minHeight));
      for (const shape of shapes) {
        for (let y = 0; y < shape.height; y++) {
          const row = rows[foot - shape.height + y]!;
          for (let x = 0; x < shape.width && left + x < headDots; x++) {
            const dot = (tapeDots - headDots) / 2 + left + x;
            if (shape.isBlack(x, y)) row[dot >> 3]! |= 0x80 >> (dot & 7);
          }
        }
        left += shape.width;
      }
    },

    /** The paper that was printed since the last call. Undefined if nothing is on it. */
    tearOff(): Picture | undefined {
      const height = rows.length;
      const dots = Buffer.concat(rows.splice(0));
      return dots.some(Boolean) ? { width: tapeDots, height, rows: dots, dpi: TAPE_DPI } : undefined;
    },
  };
}
