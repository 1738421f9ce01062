/** Each function here returns the reason why the quantity of a line can't grow, or null if it can. */

import type { Product } from '../../../records/product.ts';
import type { CartLine } from '../globals.ts';
import { shopRules } from './context.ts';
import { isWeightUnit } from './format.ts';
import { roundToThousandths, sellableQuantity } from './line.ts';

export function markedPackText({ mark_code, unit }: CartLine): string | null {
  const isMarkedPack = mark_code && !isWeightUnit(unit);
  return isMarkedPack ? 'Маркированный товар: одна пачка — один скан. Отсканируйте следующую пачку' : null;
}

/** Says how much can still be added. The server checks the stock again when it books the sale. */
export function stockLimitText(item: Product | CartLine, inCart: number, adding: number): string | null {
  const stock = sellableQuantity(item, shopRules());
  if (roundToThousandths(inCart + adding) <= stock) return null;
  const available = roundToThousandths(Math.max(0, stock - inCart));
  return `Недостаточно остатка «${item.name}»: доступно ${available} ${item.unit || 'шт.'}`;
}

export function stockOrBanText(line: CartLine, adding: number, inCart = 0): string | null {
  return stockLimitText(line, inCart, adding) ?? saleBanText(line);
}

/** "Сейчас продажа «Пиво» запрещена (Ночь)" */
export function saleBanText(item: Pick<Product, 'id' | 'name'> | CartLine): string | null {
  const rule = window.posTimeRestrictionFor?.(item);
  return rule ? `Сейчас продажа «${item.name || 'товара'}» запрещена (${rule})` : null;
}
