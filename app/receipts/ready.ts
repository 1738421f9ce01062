/**
 * The receipt as the fiscal operator laid it out, between the till's own number and the customer's rows. Its
 * columns are made of blanks, so the two forms meet the tape apart: the page shrinks its letters until the longest
 * line fits, the printer's own letters can only be wrapped.
 */
import { centredLine, heavySeparator, linesIf, type PaperLine } from './blocks.ts';
import { documentHtml, escapeText, lineHtml, type Tape } from './html.ts';
import { loyaltyLines, type WithLoyalty } from './loyalty.ts';
import { _receiptQrSrc } from './qr.ts';
import { charsPerLine, trimBlanks, trimBlanksAtEnd, wrapWords } from './wrap.ts';

/** Type 1 is a logo, 2 a QR code, all else text; style 1 is bold. */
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

/** Logos never go on thermal tape. */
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

/** The small font where a line is too long for the large one: in it the operator's columns survive. */
export function readyFont(lines: readonly unknown[], paperWidth: number): 0 | 1 {
  const columns = charsPerLine(paperWidth, 0);
  return entryTexts(readEntries(lines)).some((value) => trimBlanksAtEnd(value).length > columns) ? 1 : 0;
}

export function readyLines(lines: readonly unknown[], options: ReadyOptions): PaperLine[] {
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

/** A ruler is cut, an amount behind a gap moves to the right edge of a line of its own, all else wraps. */
export function fitLine(given: string | null | undefined, columns: number): string[] {
  const line = trimBlanksAtEnd(given ?? '');
  if (line.length <= columns) return [line];
  if (isSeparatorText(line)) return [trimBlanks(line).slice(0, columns)];
  const [, left, right] = /^( *[^ ].*?) {2,}([^ ].*)$/s.exec(line) ?? [];
  if (!right || right.length > columns) return wrapWords(line, columns);
  return [...wrapWords(left, columns), right.padStart(columns)];
}

/** Of the letter's height, with a little to spare: the font's own is 0.6. */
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
    loyaltyTailHtml(options),
    '<br><br>',
  ];
  return documentHtml('Чек WebKassa', style, body.join(''), tape);
}

const loyaltyTailHtml = (options: WithLoyalty): string =>
  loyaltyLines(options, heavySeparator()).map(tillLineHtml).join('');

/** The till's own rulers are written in letters here, as the operator's are. */
const tillLineHtml = (line: PaperLine) =>
  line.t === 'sep' ? `<p class="center ruler">${'='.repeat(32)}</p>\n` : lineHtml(line);

function entryHtml({ isCode, value, isBold }: ReceiptEntry): string {
  if (!isCode) return `<p class="exact${isBold ? ' bold' : ''}">${escapeText(value)}</p>\n`;
  return value ? `<img class="qr" alt="" src="${escapeText(_receiptQrSrc(value, 160))}">\n` : '';
}
