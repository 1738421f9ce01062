/**
 * The commands of ESC/POS receipt printers. The pages use this file too, and also the letter tables and the
 * test sheets. So none of these files may need Node.js.
 */
export type Bytes = readonly number[];

const ESC = 0x1b;
const FS = 0x1c;
const GS = 0x1d;
export const LF = 0x0a;

/** Returns a whole number from `least` to `most`. A value that is not a number counts as 0. */
export const clampInteger = (value: unknown, least: number, most: number) =>
  Math.min(most, Math.max(least, Math.trunc(Number(value)) || 0));

/** Null and the empty text give the fallback too, although `Number()` would turn them into 0. */
export function numberOr(value: unknown, fallback: number): number {
  const number = value === null || value === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

export const CMD = {
  init: [ESC, 0x40],
  /**
   * Ends the Chinese mode, in which some printers start. In this mode the printer reads every byte from 81
   * (hex) up together with the next byte as one character, whatever its letter table is.
   */
  kanjiOff: [FS, 0x2e],
  lineSpacingDefault: [ESC, 0x32],
  intlCharset: (n: number) => [ESC, 0x52, n & 0xff],
  codepage: (n: number) => [ESC, 0x74, n & 0xff],
  /** 0 selects the large font (12×24 dots), 1 the small font (9×17 dots). */
  font: (n: number) => [ESC, 0x4d, n & 0xff],
  /** 0 is left, 1 is centre, 2 is right. */
  align: (n: number) => [ESC, 0x61, n & 0xff],
  bold: (on: boolean) => [ESC, 0x45, on ? 1 : 0],
  underline: (n: number) => [ESC, 0x2d, n & 0xff],
  reverse: (on: boolean) => [GS, 0x42, on ? 1 : 0],
  size: (w: unknown, h: unknown) => [GS, 0x21, (clampInteger(w, 1, 8) - 1) * 16 + clampInteger(h, 1, 8) - 1],
  feed: (n: number) => [ESC, 0x64, clampInteger(n, 0, 255)],
  lf: [LF],
  cut: [GS, 0x56, 0x42, 0],
  /** Opens the cash drawer with a pulse: 50 ms on, 500 ms off. */
  drawer: (pin = 0) => [ESC, 0x70, pin === 1 ? 1 : 0, 25, 250],
  /** Starts a picture. The bytes of its rows must follow. */
  band: (bytesPerRow: number, rows: number) => [
    GS,
    0x76,
    0x30,
    0,
    ...encodeUint16(bytesPerRow),
    ...encodeUint16(rows),
  ],
};

const encodeUint16 = (n: number) => [n & 0xff, (n >> 8) & 0xff];

/**
 * A printer that does not know QR codes, or this kind of barcode, prints the data as text. So the data must
 * not contain bytes that are printer commands.
 */
function safeCodeData(data: unknown): number[] {
  const text = String(data ?? '');
  return Array.from({ length: text.length }, (_, at) => Math.max(0x20, text.charCodeAt(at) & 0xff));
}

const MAX_QR_BYTES = 0xffff - 3;

export function qrCode(data: unknown, { size, ecc = 0x31 }: { size?: unknown; ecc?: number } = {}): number[] {
  const qrCommand = (rest: number[]) => [GS, 0x28, 0x6b, ...encodeUint16(rest.length + 1), 0x31].concat(rest);
  return [
    qrCommand([0x41, 0x32, 0]),
    qrCommand([0x43, clampInteger(Number(size) || 6, 1, 16)]),
    qrCommand([0x45, ecc]),
    qrCommand([0x50, 0x30].concat(safeCodeData(data).slice(0, MAX_QR_BYTES))),
    qrCommand([0x51, 0x30]),
  ].flat();
}

const EAN_13 = 2;

/** The digits are printed below the barcode, in the small font. */
export function barcode(
  data: unknown,
  options: { type?: unknown; height?: number; width?: number } = {},
): number[] {
  return [
    [GS, 0x48, 2],
    [GS, 0x66, 1],
    [GS, 0x68, clampInteger(options.height || 80, 1, 255)],
    [GS, 0x77, clampInteger(options.width || 2, 2, 6)],
    [GS, 0x6b, numberOr(options.type, EAN_13) & 0xff],
    safeCodeData(data),
    [0],
  ].flat();
}

/** Puts a QR code or a barcode on a line of its own. */
export const centredCode = (code: Bytes): number[] => [CMD.align(1), code, CMD.lf, CMD.align(0)].flat();

export interface EndingOptions {
  /** How many lines of empty paper follow the text; 4 when absent. */
  feed?: unknown;
  drawer?: unknown;
  cut?: unknown;
}

export function endingCommands({ feed, drawer, cut }: EndingOptions): number[] {
  return [...CMD.feed(numberOr(feed, 4)), ...(drawer ? CMD.drawer() : []), ...(cut ? CMD.cut : [])];
}

export function joinBytes(parts: ArrayLike<number>[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}
