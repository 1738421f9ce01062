/** Reads marking codes. A scanner types them, so the active keyboard layout can change their characters. */

export interface MarkCode {
  type: 'tobacco_pack' | 'gs1_datamatrix';
  gtin: string;
  /** The GTIN without its leading zeros. The catalogue has the product under this barcode. */
  barcode: string;
  serial: string;
  mrc?: string;
  crypto: string;
  /** The restored code, with its group separators. */
  fullCode: string;
  /** False if a character is unreadable. With such a code, the fiscal operator would refuse the sale. */
  markSafe: boolean;
}

const SEPARATOR = '\u001d';
/** The page gets this character if a scanner types the separator as Alt+029. */
const SEPARATOR_GLYPH = '↔';
const ALLOWED_CHARACTERS = /^[A-Za-z0-9!"%&'()*+,\-./_:;<=>?]*$/;
const CYRILLIC = /[А-яЁёӘәІіҢңҒғҮүҰұҚқҺһӨө]/;

/** Characters of the Russian layout, and below them the characters of the same keys in the English layout. */
const russianKeys = 'йцукенгшщзхъфывапролджэячсмитьбюёЙЦУКЕНГШЩЗХЪФЫВАПРОЛДЖЭЯЧСМИТЬБЮЁ.,?';
const englishKeys = 'qwertyuiop[]asdfghjkl;\'zxcvbnm,.`QWERTYUIOP{}ASDFGHJKL:"ZXCVBNM<>~/?&';
const englishByRussianKey = new Map([...russianKeys].map((key, at) => [key, englishKeys[at]!]));

function toEnglishLayout(text: string): string {
  return [...text].map((character) => englishByRussianKey.get(character) ?? character).join('');
}

function markCharsOk(code: string): boolean {
  return ALLOWED_CHARACTERS.test(withoutSeparators(code));
}

export function withoutSeparators(code: string): string {
  return code.replaceAll(SEPARATOR, '');
}

/** Restores a code that was typed in the Russian layout. `ok` is false if a character stays unreadable. */
export function normalizeMarkCode(code: string): { code: string; ok: boolean } {
  if (!code) return { code, ok: false };
  const text = code.replaceAll(SEPARATOR_GLYPH, '');
  // A correct code can contain "." or "?". So only a code with Cyrillic letters is converted.
  const clean = CYRILLIC.test(text) ? toEnglishLayout(text) : text;
  return { code: clean, ok: markCharsOk(clean) };
}

/** Null if the text is no marking code. `raw` is the text without the prefix that some scanners send. */
export function readMarkCode(text: string): { mark: MarkCode; raw: string } | null {
  if (!text || text.length < 20) return null;
  // Some scanners send the prefix `]d2`, which names the kind of code.
  const raw = text.startsWith(']d2') ? text.slice(3) : text;
  const { code, ok } = normalizeMarkCode(raw);
  const fields = readTobaccoPack(code) ?? readGs1(code);
  if (!fields) return null;
  const barcode = fields.gtin.replace(/^0+/, '') || fields.gtin;
  return { mark: { ...fields, barcode, fullCode: code, markSafe: ok }, raw };
}

/** The product's barcode if the text is a marking code. Any other text is returned unchanged. */
export function barcodeFromMarkCode(text: string): string {
  return readMarkCode(text)?.mark.barcode ?? text;
}

type MarkCodeFields = Pick<MarkCode, 'type' | 'gtin' | 'serial' | 'mrc' | 'crypto'>;

function readTobaccoPack(code: string): MarkCodeFields | null {
  if (!isTobaccoPack(code)) return null;
  return {
    type: 'tobacco_pack',
    gtin: code.slice(0, 14),
    serial: code.slice(14, 21),
    mrc: code.slice(21, 25),
    crypto: code.slice(25),
  };
}

function isTobaccoPack(code: string): boolean {
  return code.length === 29 && /^\d{14}/.test(code);
}

function readGs1(code: string): MarkCodeFields | null {
  if (code.length < 30 || !/^01\d{14}/.test(code)) return null;
  const fields = { type: 'gs1_datamatrix', gtin: code.slice(2, 16) } as const;
  if (!code.startsWith('21', 16)) return { ...fields, serial: '', crypto: '' };
  const rest = code.slice(18);
  const checkAt = rest.indexOf(`${SEPARATOR}93`);
  if (checkAt >= 0)
    return { ...fields, serial: rest.slice(0, checkAt), crypto: rest.slice(checkAt + 3, checkAt + 7) };
  const serialEnd = rest.indexOf(SEPARATOR);
  if (serialEnd >= 0) return { ...fields, serial: rest.slice(0, serialEnd), crypto: '' };
  // Without a separator, the check code begins at the last "93" that has at least four characters behind it.
  const lastCheckAt = rest.lastIndexOf('93');
  if (lastCheckAt <= 5 || rest.length - lastCheckAt < 6) return { ...fields, serial: rest, crypto: '' };
  return {
    ...fields,
    serial: rest.slice(0, lastCheckAt),
    crypto: rest.slice(lastCheckAt + 2, lastCheckAt + 6),
  };
}

/** The parts of a marking code, for the screen. Null if the code must be shown whole. */
export function markCodeParts(code: string): { gtin: string; serial: string; check: string } | null {
  const text = withoutSeparators(code);
  if (isTobaccoPack(text))
    return { gtin: text.slice(0, 14), serial: text.slice(14, 21), check: text.slice(21) };
  if (!/^01\d{14}21/.test(text)) return null;
  const gtin = text.slice(2, 16);
  const rest = text.slice(18);
  const lastCheckAt = rest.lastIndexOf('93');
  if (lastCheckAt <= 5 || rest.length - lastCheckAt !== 6) return { gtin, serial: rest, check: '' };
  return { gtin, serial: rest.slice(0, lastCheckAt), check: rest.slice(lastCheckAt + 2) };
}

/** With Caps Lock on, the colon of a link that was typed in the Russian layout becomes a semicolon. */
const LINK_START = /^(https?[:;]\/\/|www\.)/i;

/** The site of an advertising link that a pack has as a QR code. Null if the text is no link. */
export function readAdvertisingLink(text: string): { host: string } | null {
  const typed = text.trim();
  if (typed.length < 8) return null;
  const link = [typed, toEnglishLayout(typed)].find((candidate) => LINK_START.test(candidate));
  if (!link) return null;
  const [site = ''] = link.replace(/^https?[:;]\/\//i, '').split(/[/?#]/);
  const host = site
    .replaceAll('>', '.')
    .toLowerCase()
    .replace(/^www\./, '')
    .replace(/[^a-z0-9.-]/g, '');
  return { host: host.slice(0, 60) };
}
