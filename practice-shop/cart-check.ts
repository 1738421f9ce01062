import type { Product } from '../app/records/product.ts';
import type { SaleItem } from '../app/records/sale.ts';
import { saleBans } from './endpoints/catalogue.ts';
import type { CashierCall } from './guards.ts';
import { refuse } from './http.ts';
import { findProducts, stockPartsOfLine } from './products.ts';
import { shopTime } from './shop-time.ts';

/**
 * Refuses a sale with a deleted product, with a product that may not be sold at this hour or, if the shop
 * forbids this, with more goods than are in stock.
 */
export function checkCart(call: CashierCall, items: SaleItem[]): void {
  if (!items?.length) refuse(400, 'Корзина пуста');
  const { db, settings } = call;
  const ids = JSON.stringify(items.map((item) => item.product_id));
  const products = new Map(
    findProducts(db, 'WHERE id IN (SELECT value FROM json_each(?))', ids).map((product) => [
      product.id,
      product,
    ]),
  );
  // `items` has the same order as the lines on the receipt. The cashier sees line numbers, not product ids.
  const unknown = items.findIndex((item) => !products.has(item.product_id));
  if (unknown >= 0) refuse(400, `Товар в строке ${unknown + 1} удалён из каталога — уберите его`);

  const now = shopTime(Date.now(), settings);
  const bans = saleBans(db).filter((ban) => isTimeWithin(now, ban.time_start!, ban.time_end!));
  const banned = [...products.values()].flatMap(({ id, name }) => {
    const ban = bans.find(({ product_ids }) => product_ids!.includes(id));
    return ban ? [{ name, reason: ban.name }] : [];
  });
  if (banned.length) refuse(403, 'Сейчас запрещена продажа', { code: 'TIME_RESTRICTED', items: banned });
  if (settings.pos_block_sale_without_stock) checkStock(call, items);
}

/** A ban from 22:00 to 08:00 runs over midnight. If start and end are equal, the ban lasts all day. */
function isTimeWithin(now: string, start: string, end: string): boolean {
  if (start < end) return start <= now && now < end;
  return start === end || now >= start || now < end;
}

export function checkStock({ db }: CashierCall, items: SaleItem[]): void {
  const needed = new Map<number, number>();
  for (const { product_id, quantity } of items.flatMap((item) => stockPartsOfLine(db, item))) {
    needed.set(product_id, (needed.get(product_id) ?? 0) + quantity);
  }
  const shortages = [...needed].flatMap(([id, requested]) => {
    const { name, unit, stock_quantity } =
      findProducts(db, 'WHERE id = ?', id)[0] ?? ({} as Partial<Product>);
    const enough = stock_quantity == null || stock_quantity >= requested;
    return enough ? [] : [{ name, unit, available: stock_quantity, requested }];
  });
  if (shortages.length)
    refuse(409, 'Недостаточно остатков', { code: 'INSUFFICIENT_STOCK', items: shortages });
}
