/** Looking at what the practice printer has printed. */
import { writeFileSync } from 'node:fs';
import jsqr from 'jsqr';
import type { Picture } from '../app/printing/picture.ts';
import { pngOf } from '../practice-shop/counter/printer/pictures.ts';

export const isBlack = ({ width, rows }: Picture, x: number, y: number) =>
  Boolean(rows[(y * width + x) >> 3]! & (0x80 >> (x & 7)));

/** What a customer's telephone reads from the paper. Only its end is searched, where the code stands. */
export function qrCodeOn(paper: Picture, lastRows = 1200): string | undefined {
  const { width } = paper;
  const height = Math.min(paper.height, lastRows);
  const pixels = new Uint32Array(width * height).map((_, at) =>
    isBlack(paper, at % width, paper.height - height + Math.floor(at / width)) ? 0xff000000 : 0xffffffff,
  );
  // The package's types and its file disagree on where the function lies.
  const read = jsqr.default ?? jsqr;
  return read(new Uint8ClampedArray(pixels.buffer), width, height, { inversionAttempts: 'dontInvert' })?.data;
}

export const savePaper = (paper: Picture, file: string) => writeFileSync(file, pngOf(paper));
