/*
 * Turns the lines of a built paper into plain strings and holds sample values for building one: a
 * shop, a heading, a tape and three goods. `said` drops weight, size and role, so lines that
 * differ only in these come out equal.
 */
import type { PaperLine } from './blocks.ts';
import type { PaperContext, Shop } from './frame.ts';
import type { PaperItem } from './goods.ts';
import type { Tape } from './html.ts';

/**
 * The text of a paper, line by line. A separator is shown as its sign, and a
 * no-break space as a normal space.
 */
export function said(lines: PaperLine[]): string[] {
  const lineText = (line: PaperLine): string | string[] => {
    if (line.t === 'row') return `${line.l} ${line.r}`;
    if (line.t === 'sep') return line.ch ?? '-';
    if (line.t === 'blank') return '';
    return line.t === 'qr' ? `[${line.v}]` : line.v;
  };
  return lines.flatMap(lineText).map((line) => line.replaceAll('\u00a0', ' '));
}

export const shop: Shop = {
  shop_name: 'Магазин «Достық»',
  shop_bin: '820714300518',
  shop_address: 'г. Алматы, ул. Абая, 52',
  footer_text: 'Спасибо за покупку!',
  vat_rate: 12,
};

export const till: PaperContext = {
  date: '26.12.2026 14:27:08',
  register: 'Касса 1',
  shift: '214',
  cashier: 'Айгерим',
};

export const tape: Tape = { width: 58, left: 0, right: 2, fontFace: '' };

/**
 * The first total is 0.352 × 6900 = 2428.8, while the unrounded quantity would give 2432.18. The
 * second item has no `total` and the third has 0, which keeps missing and zero apart.
 */
export const items: PaperItem[] = [
  {
    name: 'Қазы',
    barcode: '2700001',
    ntin: ' 0200134576891 ',
    quantity: 0.35249,
    price: 6900,
    total: 2428.8,
    unit: 'кг.',
  },
  {
    product_name: 'Обед',
    quantity: 1,
    price: '1900',
    unit: 'пачка',
    chosen_components: [
      { name: 'Самса', quantity: 2 },
      { name: 'Айран', quantity: 1, bonus: true },
    ],
  },
  { name: 'Подарок', ntin: '020013457689', quantity: 2, price: 100, total: 0 },
];
