/** One line of goods: its name, its codes, what a bundle holds, and what it costs. */
import { type Line, row, text, when } from './blocks.ts';
import type { Signs } from './signs.ts';
import {
  type Amount,
  formatMoney,
  getUnitBilingual,
  isPrintableNtin,
  toNumber,
  wholeMoney,
} from './words.ts';

export interface PaperItem {
  name?: string | null;
  product_name?: string | null;
  barcode?: string | null;
  ntin?: string | number | null;
  quantity?: Amount;
  price?: Amount;
  unit?: string | null;
  /** After the line's discount. */
  total?: Amount;
  chosen_components?: { name?: string; quantity?: Amount; bonus?: unknown }[] | null;
}

/** `number` counts from 1. A fiscal receipt shows the quantity as the operator has it: in thousandths. */
export function goodsLines(item: PaperItem, number: number, isFiscal: boolean, signs: Signs): Line[] {
  const quantity = toNumber(item.quantity);
  return [
    nameLine(number, item.name || item.product_name),
    ...when(!isFiscal && item.barcode, text(`   GTIN: ${item.barcode}`, { as: 'code' })),
    ...when(isPrintableNtin(item.ntin), text(`   NTIN: ${String(item.ntin).trim()}`, { as: 'code' })),
    ...componentLines(item, signs),
    priceRow(item, isFiscal ? Math.round(quantity * 1000) / 1000 : quantity, getUnitBilingual(item.unit)),
  ];
}

export const nameLine = (number: number, name: string | null | undefined): Line =>
  text(`${number}. ${name || 'Товар'}`, { indent: 3, as: 'goods' });

export function componentLines({ chosen_components }: PaperItem, { bullet, times }: Signs): Line[] {
  return (chosen_components ?? []).map(({ name, quantity, bonus }) => {
    const count = toNumber(quantity) > 1 ? `${toNumber(quantity)}${times} ` : '';
    return text(`  ${bullet} ${count}${name ?? ''}${bonus ? ' (бонус)' : ''}`, {
      indent: 4,
      as: 'component',
    });
  });
}

export function priceRow({ price, total }: PaperItem, quantity: number, unit: string): Line {
  // A sum of 0 is a line given away; only a missing one is worked out.
  const sum = total == null || total === '' ? quantity * toNumber(price) : total;
  return row(`  ${quantity} ${unit} x ${formatMoney(price)}`, wholeMoney(sum), { as: 'price' });
}
