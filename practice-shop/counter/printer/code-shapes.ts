/** The QR codes and barcodes that the printer draws itself, from the data that the till sends. */
import qrcode from 'qrcode-generator';
import type { Shape } from './print-head.ts';

/** A QR code without a white border, like on real printers. Empty if the data is too long for a QR code. */
export function qrShape(data: Uint8Array, dotsPerModule: number): Shape[] {
  const code = qrcode(0, 'M');
  code.addData(Buffer.from(data).toString('latin1'), 'Byte');
  try {
    code.make();
  } catch {
    return [];
  }
  const side = code.getModuleCount() * dotsPerModule;
  return [
    {
      width: side,
      height: side,
      isBlack: (x, y) => code.isDark(Math.floor(y / dotsPerModule), Math.floor(x / dotsPerModule)),
    },
  ];
}

const RIGHT_DIGIT_BARS =
  '1110010 1100110 1101100 1000010 1011100 1001110 1010000 1000100 1001000 1110100'.split(' ');
/** The first digit has no bars. It decides which of the next six digits are drawn mirrored. */
const MIRRORED_LEFT_DIGITS = '000000 001011 001101 001110 010011 011001 011100 010101 010110 011010'.split(
  ' ',
);

/** An EAN-13 barcode. `given` has 12 digits, or 13 with the check digit, which is computed anew. */
export function ean13Shape(
  given: string,
  dotsPerModule: number,
  height: number,
): { bars: Shape; digits: string } | undefined {
  if (!/^\d{12,13}$/.test(given)) return undefined;
  const digits = [...given.slice(0, 12)].map(Number);
  digits.push((10 - (digits.reduce((sum, digit, at) => sum + digit * (at % 2 ? 3 : 1), 0) % 10)) % 10);
  const left = digits.slice(1, 7).flatMap((digit, at) => {
    const bars = [...RIGHT_DIGIT_BARS[digit]!];
    return MIRRORED_LEFT_DIGITS[digits[0]!]![at] === '1'
      ? bars.reverse()
      : bars.map((bar) => (bar === '1' ? '0' : '1'));
  });
  const bars = [
    '101',
    ...left,
    '01010',
    ...digits.slice(7).map((digit) => RIGHT_DIGIT_BARS[digit]),
    '101',
  ].join('');
  return {
    bars: {
      width: bars.length * dotsPerModule,
      height,
      isBlack: (x) => bars[Math.floor(x / dotsPerModule)] === '1',
    },
    digits: digits.join(''),
  };
}
