/** Text in a printer's own tables: always one byte for one character, or the operator's columns would break. */
type Range = [firstByte: number, firstCode: number, count: number];

/** `pairs` are a byte and a code point each, in hexadecimal. */
function buildMap(ranges: Range[], pairs: string): Map<string, number> {
  const singles = pairs.match(/\S+/g)!.map((pair): Range => {
    const [byte, code] = pair.split(':').map((digits) => Number.parseInt(digits, 16));
    return [byte!, code!, 1];
  });
  const map = new Map<string, number>();
  for (const [byte, code, count] of [...ranges, ...singles]) {
    for (let step = 0; step < count; step++) {
      const letter = String.fromCharCode(code + step);
      if (!map.has(letter)) map.set(letter, byte + step);
    }
  }
  return map;
}

export const ENCODERS = {
  // Without its frames and shades, which no receipt has.
  cp866: buildMap(
    [
      [0x80, 0x410, 48],
      [0xe0, 0x440, 16],
    ],
    `F0:401 F1:451 F2:404 F3:454 F4:407 F5:457 F6:40E F7:45E
     F8:B0 F9:2219 FA:B7 FB:221A FC:2116 FD:A4 FE:25A0 FF:A0`,
  ),
  cp1251: buildMap(
    [[0xc0, 0x410, 64]],
    `80:402 81:403 82:201A 83:453 84:201E 85:2026 86:2020 87:2021
     88:20AC 89:2030 8A:409 8B:2039 8C:40A 8D:40C 8E:40B 8F:40F
     90:452 91:2018 92:2019 93:201C 94:201D 95:2022 96:2013 97:2014
     99:2122 9A:459 9B:203A 9C:45A 9D:45C 9E:45B 9F:45F
     A0:A0 A1:40E A2:45E A3:408 A4:A4 A5:490 A6:A6 A7:A7
     A8:401 A9:A9 AA:404 AB:AB AC:AC AD:AD AE:AE AF:407
     B0:B0 B1:B1 B2:406 B3:456 B4:491 B5:B5 B6:B6 B7:B7
     B8:451 B9:2116 BA:454 BB:BB BC:458 BD:405 BE:455 BF:457`,
  ),
};

export type Encoding = keyof typeof ENCODERS;

/** The last three stand-ins are Latin letters, all others Russian. */
export const TRANSLIT = new Map(
  [...'ӘәҒғҚқҢңӨөҰұҮүҺһІі₸'].map((letter, at) => [letter, 'АаГгКкНнОоУуУуХхIiT'[at]!]),
);

export const QUESTION = 0x3f;

/** What did not reach the paper as it was written; each character once. */
export interface Replaced {
  /** Printed as "?". */
  missing: string[];
  /** Printed as a near letter. */
  translit: string[];
}

export function encodeText(given: unknown, encoding: string): Replaced & { buf: Uint8Array } {
  if (!Object.hasOwn(ENCODERS, encoding)) throw new Error(`escpos: неизвестная кодировка ${encoding}`);
  const map = ENCODERS[encoding as Encoding];
  const byteOf = (letter: string) => (letter < '\x80' ? letter.charCodeAt(0) : map.get(letter));
  const missing = new Set<string>();
  const translit = new Set<string>();
  const buf = Uint8Array.from(String(given ?? '').split(''), (letter) => {
    const own = byteOf(letter);
    if (own !== undefined) return own;
    const near = TRANSLIT.get(letter);
    (near ? translit : missing).add(letter);
    return near ? byteOf(near)! : QUESTION;
  });
  return { buf, missing: [...missing], translit: [...translit] };
}

export const unsupportedChars = (text: unknown, encoding: string) => encodeText(text, encoding).missing;

/** A product's name must not open the drawer: control characters become blanks, but for tab and line feed. */
export const harmless = (value: unknown): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  String(value ?? '').replace(/[\x00-\x08\x0b-\x1f\x7f]/g, ' ');
