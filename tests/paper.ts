/** Functions that read what the practice printer has printed. */
import { writeFileSync } from 'node:fs';
import jsqr from 'jsqr';
import type { Page } from 'playwright-core';
import type { Picture } from '../app/printing/picture.ts';
import { pngOf } from '../practice-shop/counter/printer/pictures.ts';

export const isBlack = ({ width, rows }: Picture, x: number, y: number) =>
  Boolean(rows[(y * width + x) >> 3]! & (0x80 >> (x & 7)));

/**
 * Reads the QR code like a customer's phone. Only the end of the paper is searched, because the
 * code is there.
 */
export function qrCodeOn(paper: Picture, lastRows = 1200): string | undefined {
  const { width } = paper;
  const height = Math.min(paper.height, lastRows);
  const pixels = new Uint32Array(width * height).map((_, at) =>
    isBlack(paper, at % width, paper.height - height + Math.floor(at / width)) ? 0xff000000 : 0xffffffff,
  );
  // The package's types say that the function is in `default`, but its file may export the function itself.
  const decodeQr = jsqr.default ?? jsqr;
  return decodeQr(new Uint8ClampedArray(pixels.buffer), width, height, { inversionAttempts: 'dontInvert' })
    ?.data;
}

export const savePaper = (paper: Picture, file: string) => writeFileSync(file, pngOf(paper));

type InkDots = [x: number, y: number][];
/** The sizes (1 or 2) and weights that letters can have on a paper that was printed as a picture. */
const LETTER_STYLES = [1, 2].flatMap((size) => [400, 700].map((weight) => ({ size, weight })));
/** The space of one letter of size 1, in dots. */
const LETTER_CELL = { width: 12, height: 26, baseline: 20 };

/**
 * Draws the letters of these words in the receipts' font. Returns the dots of each letter, in every
 * size and weight.
 */
export async function drawLetters(page: Page, words: string[]): Promise<Map<string, InkDots[]>> {
  const letters = [...new Set(words.join(''))];
  // Each letter has the space of one letter free on both sides.
  const drawn =
    await page.evaluate<string>(`JSON.stringify(${JSON.stringify(LETTER_STYLES)}.map(({ size, weight }) => {
    const letters = ${JSON.stringify(letters)};
    const step = 3 * ${LETTER_CELL.width} * size;
    const [width, height] = [letters.length * step, ${LETTER_CELL.height} * size];
    const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    pen.font = weight + ' ${LETTER_CELL.baseline}px WKReceiptMono';
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, width, height);
    pen.fillStyle = '#000';
    pen.scale(size, size);
    letters.forEach((letter, at) => pen.fillText(letter, (at * 3 + 1) * ${LETTER_CELL.width}, ${LETTER_CELL.baseline}));
    const { data } = pen.getImageData(0, 0, width, height);
    const ink = letters.map(() => []);
    for (let at = 0; at < width * height; at++) {
      const x = at % width;
      if (data[at * 4] < 150) ink[Math.floor(x / step)].push([(x % step) - step / 3, Math.floor(at / width)]);
    }
    return ink;
  }))`);
  const looks: InkDots[][] = JSON.parse(drawn);
  return new Map(letters.map((letter, at) => [letter, looks.map((ink) => ink[at]!)]));
}

/**
 * Returns the words that are not on the paper. The search goes from the top to the end, and a found word is
 * erased, so that it counts only once.
 */
export function missingWords(paper: Picture, words: string[], letters: Map<string, InkDots[]>): string[] {
  const { width, height } = paper;
  const dots = Uint8Array.from({ length: width * height }, (_, at) =>
    Number(isBlack(paper, at % width, Math.floor(at / width))),
  );
  let lastRow = 0;

  /** A word has the space of one letter free on both sides. So a part of a longer word does not count. */
  function wordInEachStyle(word: string) {
    return LETTER_STYLES.map(({ size }, look) => ({
      wide: (word.length + 2) * LETTER_CELL.width * size,
      high: LETTER_CELL.height * size,
      ink: [...word].flatMap((letter, at) =>
        letters.get(letter)![look]!.map(([x, y]) => y * width + x + (at + 1) * LETTER_CELL.width * size),
      ),
    }));
  }

  function isWordAt({ wide, high, ink }: ReturnType<typeof wordInEachStyle>[number], from: number): boolean {
    if (!ink.every((at) => dots[from + at])) return false;
    let black = 0;
    for (let y = 0; y < high; y++) for (let x = 0; x < wide; x++) black += dots[from + y * width + x]!;
    return black === ink.length;
  }

  function findAndEraseWord(word: string): boolean {
    const looks = wordInEachStyle(word);
    // Begin a little above the last word. On one line, a large sum and small words have the same baseline,
    // but not the same top.
    for (let top = Math.max(0, lastRow - LETTER_CELL.height); top < height; top++) {
      for (const look of looks) {
        for (let from = top * width; from + look.wide <= (top + 1) * width; from++) {
          if (!isWordAt(look, from)) continue;
          for (const at of look.ink) dots[from + at] = 0;
          lastRow = top;
          return true;
        }
      }
    }
    return false;
  }
  return words.filter((word) => !findAndEraseWord(word));
}
