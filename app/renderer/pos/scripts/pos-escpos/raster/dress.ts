/**
 * The till's own papers say what each line is, and dots can show that: thin lines divide, heavy ones enclose the sum
 * that matters, and the largest words say what the paper is for.
 */
import { harmless } from '../../../../../printing/escpos/letters.ts';
import { double, type Line, type Role, type TextBlock } from '../../../../../receipts/blocks.ts';
import { characters, rowLines } from '../../../../../receipts/wrap.ts';
import { _rsLen, _rsWrap, type Item, layBlock, type Stripe } from './layout.ts';

const THIN: Stripe = { rows: 26, ink: 2 };
const HEAVY: Stripe = { rows: 30, ink: 6 };
const GAP: Stripe = { rows: 8, ink: 0 };

type Row = Extract<Line, { t: 'row' }>;

export function _rsLayout(doc: Line[], cols: number): Item[] {
  const lines = doc.filter(Boolean);
  // The operator's receipt keeps the look that the operator gave it.
  const isOwn = lines.some(({ as }) => as) && !lines.some(({ t }) => t === 'lines');
  return isOwn ? joinStripes(dress(lines, cols)) : lines.flatMap((block) => layBlock(block, cols));
}

function dress(lines: Line[], cols: number): Item[] {
  const has = (role: Role) => lines.some(({ as }) => as === role);
  const hasOwnBox = lines.some((line) => line.t === 'sep' && line.ch === '=');
  const isRefund = has('original');
  const isSlip = has('number');
  const firstFooter = lines.find(({ as }) => as === 'footer');

  function dressRow(row: Row): Item[] {
    if (row.as === 'total' && !hasOwnBox) return [HEAVY, ...largeAmount(row, cols), HEAVY];
    if (row.as === 'expected') return [HEAVY, ...layBlock(row, cols)];
    if (row.as === 'counted' && has('difference')) return largeAmount(row, cols);
    if (row.as === 'counted' || row.as === 'difference') return [...largeAmount(row, cols), HEAVY];
    // Nobody must take a refund for a sale in the drawer at night.
    if (row.as === 'title') return [GAP, ...(isRefund ? largeRow(row, cols) : layBlock(row, cols))];
    return layBlock(row, cols);
  }

  function dressText(line: TextBlock & { as?: Role }): Item[] {
    const { as, align, v } = line;
    const isHeading = as === 'shop' || as === 'number' || (as === 'title' && align === 'center' && !isSlip);
    if (as === 'address') return layBlock({ ...line, ...double, indent: 0 }, cols);
    if (isHeading && _rsLen(v) * 2 <= cols) return layBlock({ ...line, ...double }, cols);
    const hangs = as === 'fiscal' || as === 'reason' || as === 'original';
    const width = align === 'center' && !line.w ? balancedWidth(v, cols) : cols;
    const items = layBlock(hangs && !align ? { indent: 2, ...line } : line, width);
    const standsApart = as === 'goods' || as === 'vat' || as === 'title' || line === firstFooter;
    return standsApart ? [GAP, ...items] : items;
  }

  return lines.flatMap((line) => {
    if (line.t === 'sep') return line.ch === '=' ? HEAVY : THIN;
    if (line.t === 'row') return dressRow(line);
    return line.t === 'text' ? dressText(line) : layBlock(line, cols);
  });
}

const large = (s: string, align?: string) => ({ s, align, bold: true, sx: 2, sy: 2 });

function largeRow({ l, r }: Row, cols: number): Item[] {
  const half = Math.floor(cols / 2);
  const lines = rowLines(harmless(l), harmless(r), half, 0, characters);
  return lines.flatMap((line) => _rsWrap(line, half)).map((line) => large(line));
}

function largeAmount(row: Row, cols: number): Item[] {
  const { l, r } = row;
  const free = cols - 2 * _rsLen(r);
  if (free < 0) return layBlock(row, cols);
  if (_rsLen(l) < free) return [{ ...large(r, 'right'), caption: l }];
  return [...layBlock({ t: 'text', v: l, bold: true }, cols), large(r, 'right')];
}

/** The narrowest width at which the text needs no more lines and no word is cut: so none stands alone. */
function balancedWidth(text: string, cols: number): number {
  const count = _rsWrap(text, cols).length;
  if (count === 1) return cols;
  const longestWord = Math.max(...text.split(/[ \t\n]/).map(_rsLen));
  let width = cols;
  while (width > longestWord && _rsWrap(text, width - 1).length === count) width--;
  return width;
}

/** Where two lines would meet, only the heavier is drawn. */
function joinStripes(items: Item[]): Item[] {
  const joined: Item[] = [];
  for (const item of items) {
    const last = joined.at(-1);
    if (!('ink' in item && last && 'ink' in last)) joined.push(item);
    else if (item.ink > last.ink) joined[joined.length - 1] = item;
  }
  return joined;
}
