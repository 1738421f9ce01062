/** What keeps a line of the receipt from growing, said to the cashier; null when nothing does. */

import type { Product } from '../../../records/product.ts';
import type { CartLine } from '../globals.ts';
import { shopRules } from './context.ts';
import { isWeightUnit } from './format.ts';
import { sellable, thousandths } from './line.ts';

export function packMessage({ mark_code, unit }: CartLine): string | null {
  const isPack = mark_code && !isWeightUnit(unit);
  return isPack ? 'Маркированный товар: одна пачка — один скан. Отсканируйте следующую пачку' : null;
}

/** What can still be added. The server checks the stock once more when it records the sale. */
export function stockMessage(item: Product | CartLine, inCart: number, adding: number): string | null {
  const stock = sellable(item, shopRules());
  if (thousandths(inCart + adding) <= stock) return null;
  const available = thousandths(Math.max(0, stock - inCart));
  return `Недостаточно остатка «${item.name}»: доступно ${available} ${item.unit || 'шт.'}`;
}

export function limitMessage(line: CartLine, adding: number, inCart = 0): string | null {
  return stockMessage(line, inCart, adding) ?? banMessage(line);
}

/** "Сейчас продажа «Пиво» запрещена (Ночь)" */
export function banMessage(item: Pick<Product, 'id' | 'name'> | CartLine): string | null {
  const rule = window.posTimeRestrictionFor?.(item);
  return rule ? `Сейчас продажа «${item.name || 'товара'}» запрещена (${rule})` : null;
}
