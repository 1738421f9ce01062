/**
 * A receipt that the fiscal operator has laid out. The till adds the receipt's number above it and the
 * rows about the member below it.
 * The operator uses spaces to make columns, so lines should not be wrapped. The HTML page makes its letters
 * smaller until the longest line fits, but not smaller than 1.3 mm. The printer's own font can't do that, so
 * there a long line is wrapped.
 */
import { centredLine, heavySeparator, linesIf, type PaperLine } from './blocks.ts';
import { documentHtml, escapeText, lineHtml, type Tape } from './html.ts';
import { loyaltyLines, type WithLoyalty } from './loyalty.ts';
import { _receiptQrSrc } from './qr.ts';
import { charsPerLine, trimBlanks, trimBlanksAtEnd, wrapWords } from './wrap.ts';

/** Type 1 is a logo, type 2 is a QR code, any other type is text. Style 1 is bold. */
export interface OfdReceiptLine {
  Order?: number;
  Type?: number | null;
  Value?: string | null;
  Style?: number | null;
  type?: number | null;
  value?: string | null;
  style?: number | null;
}

export interface ReadyOptions extends WithLoyalty {
  receiptNumber?: string | number | null;
  paperWidth?: number;
  /** 1 is the printer's small font. */
  font?: number;
}

interface ReceiptEntry {
  isCode: boolean;
  value: string;
  isBold: boolean;
}

/** Reads the lines that the operator has sent. Logos are left out, because receipts never show them. */
function readEntries(lines: readonly unknown[]): ReceiptEntry[] {
  return lines.flatMap((given) => {
    if (typeof given !== 'object' || given === null) return [];
    const line = given as OfdReceiptLine;
    const type = Number(line.Type ?? line.type);
    if (type === 1) return [];
    const isBold = Number(line.Style ?? line.style) === 1;
    return [{ isCode: type === 2, value: String(line.Value ?? line.value ?? ''), isBold }];
  });
}

const entryTexts = (entries: ReceiptEntry[]) =>
  entries.filter(({ isCode }) => !isCode).map(({ value }) => value);

const headingLines = ({ receiptNumber }: ReadyOptions) =>
  linesIf(receiptNumber, centredLine(`Чек в системе №${receiptNumber}`, { as: 'number' }), heavySeparator());

/**
 * Returns 1, the printer's small font, if a line is too long for the large font. Then the
 * operator's columns stay in place.
 */
export function readyReceiptFont(lines: readonly unknown[], paperWidth: number): 0 | 1 {
  const columns = charsPerLine(paperWidth, 0);
  return entryTexts(readEntries(lines)).some((value) => trimBlanksAtEnd(value).length > columns) ? 1 : 0;
}

export function readyReceiptLines(lines: readonly unknown[], options: ReadyOptions): PaperLine[] {
  const columns = charsPerLine(options.paperWidth, options.font);
  const body: PaperLine[] = [];
  let lineGroup: string[] = [];
  for (const { isCode, value } of readEntries(lines)) {
    if (isCode) {
      lineGroup = [];
      if (value) body.push({ t: 'qr', v: value });
      continue;
    }
    if (lineGroup.length === 0) body.push({ t: 'lines', v: lineGroup });
    lineGroup.push(...fitLine(value, columns));
  }
  return [...headingLines(options), ...body, ...loyaltyLines(options, heavySeparator())];
}

export const isSeparatorText = (line: string): boolean => /^[-=_*.]{4,}$/.test(trimBlanks(line));

/**
 * Fits a line into the columns. A separator is cut. An amount after a gap moves to the right edge of a line
 * of its own. Any other text is wrapped.
 */
export function fitLine(given: string | null | undefined, columns: number): string[] {
  const line = trimBlanksAtEnd(given ?? '');
  if (line.length <= columns) return [line];
  if (isSeparatorText(line)) return [trimBlanks(line).slice(0, columns)];
  const [, left, right] = /^( *[^ ].*?) {2,}([^ ].*)$/s.exec(line) ?? [];
  if (!right || right.length > columns) return wrapWords(line, columns);
  return [...wrapWords(left, columns), right.padStart(columns)];
}

/** The width of a letter divided by its height. The receipt font has 0.6, and 0.62 leaves a small reserve. */
const LETTER_WIDTH_RATIO = 0.62;

export function readyHtml(lines: readonly unknown[], options: ReadyOptions, tape: Tape): string {
  const entries = readEntries(lines);
  const longest = Math.max(20, ...entryTexts(entries).map((value) => value.length));
  const printableWidth = Math.max(10, tape.width - tape.left - tape.right);
  const letterHeight = Math.min(3.4, Math.max(1.3, printableWidth / longest / LETTER_WIDTH_RATIO));
  const style = `
body { font-size: ${letterHeight.toFixed(3)}mm; overflow: hidden; }
.exact { min-height: 1.35em; white-space: pre; }
.exact, .ruler { overflow: hidden; }
.number { margin: 2px 0; font-weight: 700; }
.row { column-gap: 6px; }
.qr { width: 26mm; height: 26mm; }`;
  const body = [
    ...headingLines(options).map(tillLineHtml),
    ...entries.map(entryHtml),
    loyaltyRowsHtml(options),
    '<br><br>',
  ];
  return documentHtml('Чек WebKassa', style, body.join(''), tape);
}

const loyaltyRowsHtml = (options: WithLoyalty): string =>
  loyaltyLines(options, heavySeparator()).map(tillLineHtml).join('');

/** Here the till's own separators are written as text, like those of the operator. */
const tillLineHtml = (line: PaperLine) =>
  line.t === 'sep' ? `<p class="center ruler">${'='.repeat(32)}</p>\n` : lineHtml(line);

function entryHtml({ isCode, value, isBold }: ReceiptEntry): string {
  if (!isCode) return `<p class="exact${isBold ? ' bold' : ''}">${escapeText(value)}</p>\n`;
  return value ? `<img class="qr" alt="" src="${escapeText(_receiptQrSrc(value, 160))}">\n` : '';
}
