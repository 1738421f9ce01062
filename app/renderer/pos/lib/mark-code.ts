/** Marking codes as a scanner types them: through whatever keyboard layout is active on the till. */

export interface MarkCode {
  type: 'tobacco_pack' | 'gs1_datamatrix';
  gtin: string;
  /** The GTIN without its leading zeros: what the catalogue knows the product by. */
  barcode: string;
  serial: string;
  mrc?: string;
  crypto: string;
  /** The cleaned code, group separators included. */
  fullCode: string;
  /** Whether the code may go with a line. One unreadable sign, and the fiscal operator would refuse the sale. */
  markSafe: boolean;
}

const SEPARATOR = '\u001d';
/** What arrives when a scanner types the separator as Alt+029. */
const SEPARATOR_GLYPH = '↔';
const ALLOWED_CHARACTERS = /^[A-Za-z0-9!"%&'()*+,\-./_:;<=>?]*$/;
const CYRILLIC = /[А-яЁёӘәІіҢңҒғҮүҰұҚқҺһӨө]/;

/** The keys of the Russian layout and what the same keys give in the English one. */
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

/** Undoes what the scanner's way of typing did to a code; `ok` when nothing unreadable is left. */
export function normalizeMarkCode(code: string): { code: string; ok: boolean } {
  if (!code) return { code, ok: false };
  const text = code.replaceAll(SEPARATOR_GLYPH, '');
  // A correct code may hold "." or "?", so only one that was typed in Cyrillic is mapped back.
  const clean = CYRILLIC.test(text) ? toEnglishLayout(text) : text;
  return { code: clean, ok: markCharsOk(clean) };
}

/** The marking code in a scanned text, with the text as it arrived; null when there is none. */
export function readMarkCode(text: string): { mark: MarkCode; raw: string } | null {
  if (!text || text.length < 20) return null;
  // Some scanners put the kind of the code before it.
  const raw = text.startsWith(']d2') ? text.slice(3) : text;
  const { code, ok } = normalizeMarkCode(raw);
  const fields = readTobaccoPack(code) ?? readGs1(code);
  if (!fields) return null;
  const barcode = fields.gtin.replace(/^0+/, '') || fields.gtin;
  return { mark: { ...fields, barcode, fullCode: code, markSafe: ok }, raw };
}

/** What a marked pack's product is searched by; any other text as it is. */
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
  // The scanner drops the separator: the last "93" that leaves room for four characters begins the check.
  const lastCheckAt = rest.lastIndexOf('93');
  if (lastCheckAt <= 5 || rest.length - lastCheckAt < 6) return { ...fields, serial: rest, crypto: '' };
  return {
    ...fields,
    serial: rest.slice(0, lastCheckAt),
    crypto: rest.slice(lastCheckAt + 2, lastCheckAt + 6),
  };
}

/** A line's code in readable pieces; null when it must be shown whole. */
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

/** With Caps Lock on, the colon of a link that is typed in the Russian layout comes out as a semicolon. */
const LINK_START = /^(https?[:;]\/\/|www\.)/i;

/** The site of an advertising link that was printed on the pack as a QR code; null when the text is no link. */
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
