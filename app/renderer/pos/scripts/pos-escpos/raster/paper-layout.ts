/**
 * Lays out a paper that is drawn as a picture. In the till's own papers each line has a role (`as`), for
 * example "total". Thin lines separate the parts, thick lines enclose the most important sum, and the largest
 * words say what kind of paper it is.
 */
import { replaceControlCharacters } from '../../../../../printing/escpos/text-encoding.ts';
import { doubleSize, type LineRole, type PaperLine, type TextBlock } from '../../../../../receipts/blocks.ts';
import { rowLines, splitIntoCharacters } from '../../../../../receipts/wrap.ts';
import { _rsLen, _rsWrap, type LayoutItem, layOutBlock, type Stripe } from './block-layout.ts';

const THIN_LINE: Stripe = { rows: 26, ink: 2 };
const HEAVY_LINE: Stripe = { rows: 30, ink: 6 };
const GAP: Stripe = { rows: 8, ink: 0 };

type Row = Extract<PaperLine, { t: 'row' }>;

export function _rsLayout(doc: PaperLine[], cols: number): LayoutItem[] {
  const lines = doc.filter(Boolean);
  // A receipt from the fiscal operator keeps the operator's layout.
  const hasRoles = lines.some(({ as }) => as) && !lines.some(({ t }) => t === 'lines');
  return hasRoles
    ? mergeStripes(layOutByRole(lines, cols))
    : lines.flatMap((block) => layOutBlock(block, cols));
}

function layOutByRole(lines: PaperLine[], cols: number): LayoutItem[] {
  const hasRole = (role: LineRole) => lines.some(({ as }) => as === role);
  const hasHeavyLines = lines.some((line) => line.t === 'sep' && line.ch === '=');
  const isRefund = hasRole('original');
  const isNumberedSlip = hasRole('number');
  const firstFooter = lines.find(({ as }) => as === 'footer');

  function layOutRow(row: Row): LayoutItem[] {
    if (row.as === 'total' && !hasHeavyLines)
      return [HEAVY_LINE, ...layOutLargeAmount(row, cols), HEAVY_LINE];
    if (row.as === 'expected') return [HEAVY_LINE, ...layOutBlock(row, cols)];
    if (row.as === 'counted' && hasRole('difference')) return layOutLargeAmount(row, cols);
    if (row.as === 'counted' || row.as === 'difference') return [...layOutLargeAmount(row, cols), HEAVY_LINE];
    // A refund has a large title, so that nobody mistakes it for a sale when the drawer is counted.
    if (row.as === 'title') return [GAP, ...(isRefund ? layOutLargeRow(row, cols) : layOutBlock(row, cols))];
    return layOutBlock(row, cols);
  }

  function layOutText(line: TextBlock & { as?: LineRole }): LayoutItem[] {
    const { as, align, v } = line;
    const isHeading =
      as === 'shop' || as === 'number' || (as === 'title' && align === 'center' && !isNumberedSlip);
    if (as === 'address') return layOutBlock({ ...line, ...doubleSize, indent: 0 }, cols);
    if (isHeading && _rsLen(v) * 2 <= cols) return layOutBlock({ ...line, ...doubleSize }, cols);
    const isIndented = as === 'fiscal' || as === 'reason' || as === 'original';
    const width = align === 'center' && !line.w ? balancedWidth(v, cols) : cols;
    const items = layOutBlock(isIndented && !align ? { indent: 2, ...line } : line, width);
    const needsGap = as === 'goods' || as === 'vat' || as === 'title' || line === firstFooter;
    return needsGap ? [GAP, ...items] : items;
  }

  return lines.flatMap((line) => {
    if (line.t === 'sep') return line.ch === '=' ? HEAVY_LINE : THIN_LINE;
    if (line.t === 'row') return layOutRow(line);
    return line.t === 'text' ? layOutText(line) : layOutBlock(line, cols);
  });
}

const largeText = (s: string, align?: string) => ({ s, align, bold: true, sx: 2, sy: 2 });

function layOutLargeRow({ l, r }: Row, cols: number): LayoutItem[] {
  const half = Math.floor(cols / 2);
  const lines = rowLines(
    replaceControlCharacters(l),
    replaceControlCharacters(r),
    half,
    0,
    splitIntoCharacters,
  );
  return lines.flatMap((line) => _rsWrap(line, half)).map((line) => largeText(line));
}

function layOutLargeAmount(row: Row, cols: number): LayoutItem[] {
  const { l, r } = row;
  const freeColumns = cols - 2 * _rsLen(r);
  if (freeColumns < 0) return layOutBlock(row, cols);
  if (_rsLen(l) < freeColumns) return [{ ...largeText(r, 'right'), caption: l }];
  return [...layOutBlock({ t: 'text', v: l, bold: true }, cols), largeText(r, 'right')];
}

/**
 * Returns the smallest width that needs no extra line and cuts no word. So the lines are about equally long.
 */
function balancedWidth(text: string, cols: number): number {
  const count = _rsWrap(text, cols).length;
  if (count === 1) return cols;
  const longestWord = Math.max(...text.split(/[ \t\n]/).map(_rsLen));
  let width = cols;
  while (width > longestWord && _rsWrap(text, width - 1).length === count) width--;
  return width;
}

/** If two bars would follow each other, only the thicker one is drawn. */
function mergeStripes(items: LayoutItem[]): LayoutItem[] {
  const joined: LayoutItem[] = [];
  for (const item of items) {
    const last = joined.at(-1);
    if (!('ink' in item && last && 'ink' in last)) joined.push(item);
    else if (item.ink > last.ink) joined[joined.length - 1] = item;
  }
  return joined;
}
