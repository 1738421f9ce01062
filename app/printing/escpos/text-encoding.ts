/**
 * Encodes text for a printer's letter tables. Each character becomes exactly one byte. Otherwise the columns
 * in the receipts of the fiscal operator would shift.
 */
const UPPER_HALF_BYTES = Array.from({ length: 0x80 }, (_, at) => 0x80 + at);

/**
 * Maps the characters of a table's upper half to their bytes. The bytes from `first` to `last` are left out,
 * because no receipt needs them.
 */
function mapUpperHalf(table: string, [first, last]: [first: number, last: number]): Map<string, number> {
  const bytes = UPPER_HALF_BYTES.filter((byte) => byte < first || byte > last);
  const letters = new TextDecoder(table).decode(Uint8Array.from(bytes));
  return new Map(bytes.map((byte, at) => [letters[at]!, byte]));
}

export const ENCODERS = {
  /** Leaves out the characters for frames and shades. */
  cp866: mapUpperHalf('ibm866', [0xb0, 0xdf]),
  /** Leaves out byte 98 (hex), which has no character in this table. */
  cp1251: mapUpperHalf('windows-1251', [0x98, 0x98]),
};

export type Encoding = keyof typeof ENCODERS;

/**
 * Similar letters, printed in place of those that a printer's table may lack. The last three are Latin
 * letters, all others are Russian.
 */
export const TRANSLIT = new Map(
  [...'ӘәҒғҚқҢңӨөҰұҮүҺһІі₸'].map((letter, at) => [letter, 'АаГгКкНнОоУуУуХхIiT'[at]!]),
);

export const QUESTION = 0x3f;

/** The characters that were printed differently from the text. Each character is listed once. */
export interface ReplacedLetters {
  /** Printed as "?". */
  missing: string[];
  /** Printed as a similar letter. */
  translit: string[];
}

export function encodeText(given: unknown, encoding: string): ReplacedLetters & { buf: Uint8Array } {
  if (!Object.hasOwn(ENCODERS, encoding)) throw new Error(`escpos: неизвестная кодировка ${encoding}`);
  const map = ENCODERS[encoding as Encoding];
  const byteOf = (letter: string) => (letter < '\x80' ? letter.charCodeAt(0) : map.get(letter));
  const missing = new Set<string>();
  const translit = new Set<string>();
  const buf = Uint8Array.from(String(given ?? '').split(''), (letter) => {
    const ownByte = byteOf(letter);
    if (ownByte !== undefined) return ownByte;
    const nearLetter = TRANSLIT.get(letter);
    (nearLetter ? translit : missing).add(letter);
    return nearLetter ? byteOf(nearLetter)! : QUESTION;
  });
  return { buf, missing: [...missing], translit: [...translit] };
}

export const unsupportedChars = (text: unknown, encoding: string) => encodeText(text, encoding).missing;

/**
 * Replaces control characters by spaces, except tab and line feed. Otherwise the name of a
 * product could open the cash drawer.
 */
export const replaceControlCharacters = (value: unknown): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern looks for control characters
  String(value ?? '').replace(/[\x00-\x08\x0b-\x1f\x7f]/g, ' ');
