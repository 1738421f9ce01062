/** The rows for one product: its name, its codes, the contents of a bundle, and the price. */
import { readComponents } from '../records/chosen-components.ts';
import { linesIf, type PaperLine, row, textLine } from './blocks.ts';
import {
  type Amount,
  formatMoney,
  formatWholeMoney,
  getUnitBilingual,
  isPrintableNtin,
  toNumber,
} from './format.ts';
import type { Signs } from './signs.ts';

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
  chosen_components?: { name?: string; quantity?: Amount; bonus?: unknown }[] | string | null;
}

/**
 * `number` counts from 1. A fiscal receipt shows the quantity with at most three decimals, like the data of
 * the fiscal operator.
 */
export function goodsLines(item: PaperItem, number: number, isFiscal: boolean, signs: Signs): PaperLine[] {
  const quantity = toNumber(item.quantity);
  return [
    nameLine(number, item.name || item.product_name),
    ...linesIf(!isFiscal && item.barcode, textLine(`   GTIN: ${item.barcode}`, { as: 'code' })),
    ...linesIf(isPrintableNtin(item.ntin), textLine(`   NTIN: ${String(item.ntin).trim()}`, { as: 'code' })),
    ...componentLines(item, signs),
    priceRow(item, isFiscal ? Math.round(quantity * 1000) / 1000 : quantity, getUnitBilingual(item.unit)),
  ];
}

export const nameLine = (number: number, name: string | null | undefined): PaperLine =>
  textLine(`${number}. ${name || 'Товар'}`, { indent: 3, as: 'goods' });

export function componentLines({ chosen_components }: PaperItem, { bullet, times }: Signs): PaperLine[] {
  return readComponents(chosen_components).map(({ name, quantity, bonus }) => {
    const count = toNumber(quantity) > 1 ? `${toNumber(quantity)}${times} ` : '';
    return textLine(`  ${bullet} ${count}${name ?? ''}${bonus ? ' (бонус)' : ''}`, {
      indent: 4,
      as: 'component',
    });
  });
}

export function priceRow({ price, total }: PaperItem, quantity: number, unit: string): PaperLine {
  // A sum of 0 is correct, because a product can be free. Only a missing sum is calculated.
  const sum = total == null || total === '' ? quantity * toNumber(price) : total;
  return row(`  ${quantity} ${unit} x ${formatMoney(price)}`, formatWholeMoney(sum), { as: 'price' });
}
