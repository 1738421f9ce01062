/** Text in a printer's own tables: always one byte for one character, or the operator's columns would break. */
const UPPER_HALF_BYTES = Array.from({ length: 0x80 }, (_, at) => 0x80 + at);

/** Each character of a table's upper half with its byte, but for a range of bytes that no receipt needs. */
function mapUpperHalf(table: string, [first, last]: [first: number, last: number]): Map<string, number> {
  const bytes = UPPER_HALF_BYTES.filter((byte) => byte < first || byte > last);
  const letters = new TextDecoder(table).decode(Uint8Array.from(bytes));
  return new Map(bytes.map((byte, at) => [letters[at]!, byte]));
}

export const ENCODERS = {
  /** Without its frames and shades. */
  cp866: mapUpperHalf('ibm866', [0xb0, 0xdf]),
  /** Without the byte that stands for nothing. */
  cp1251: mapUpperHalf('windows-1251', [0x98, 0x98]),
};

export type Encoding = keyof typeof ENCODERS;

/** The last three stand-ins are Latin letters, all others Russian. */
export const TRANSLIT = new Map(
  [...'ӘәҒғҚқҢңӨөҰұҮүҺһІі₸'].map((letter, at) => [letter, 'АаГгКкНнОоУуУуХхIiT'[at]!]),
);

export const QUESTION = 0x3f;

/** What did not reach the paper as it was written; each character once. */
export interface ReplacedLetters {
  /** Printed as "?". */
  missing: string[];
  /** Printed as a near letter. */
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

/** A product's name must not open the drawer: control characters become blanks, but for tab and line feed. */
export const replaceControlCharacters = (value: unknown): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  String(value ?? '').replace(/[\x00-\x08\x0b-\x1f\x7f]/g, ' ');
