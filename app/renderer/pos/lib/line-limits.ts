/** What keeps a line of the receipt from growing, said to the cashier; null when nothing does. */

import type { Product } from '../../../records/product.ts';
import type { CartLine } from '../globals.ts';
import { shopRules } from './context.ts';
import { isWeightUnit } from './format.ts';
import { sellable } from './line.ts';

export function packMessage({ mark_code, unit }: CartLine): string | null {
  const isPack = mark_code && !isWeightUnit(unit);
  return isPack ? 'Маркированный товар: одна пачка — один скан. Отсканируйте следующую пачку' : null;
}

export function limitMessage(line: CartLine, quantity: number): string | null {
  const stock = sellable(line, shopRules());
  if (quantity > stock) {
    return `Недостаточно остатка «${line.name}»: доступно ${stock} ${line.unit || ''}`;
  }
  return banMessage(line);
}

/** "Сейчас продажа «Пиво» запрещена (Ночь)" */
export function banMessage(item: Pick<Product, 'id' | 'name'> | CartLine): string | null {
  const rule = window.posTimeRestrictionFor?.(item);
  return rule ? `Сейчас продажа «${item.name || 'товара'}» запрещена (${rule})` : null;
}
