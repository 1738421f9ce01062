import { readComponents } from '../records/chosen-components.ts';
import type { BundleItem } from '../records/product.ts';
import type { RefundItem, SaleItem } from '../records/sale.ts';
import { readBundleParts } from './products.ts';
import { inTransaction, runSql, type StockMove, type Store } from './store.ts';

/** A product without a stock figure stays without one. */
export function applyStockMoves(db: Store, moves: StockMove[], table = db.catalogueTable): void {
  const sql = `UPDATE ${table} SET stock_quantity = round(stock_quantity + ?, 3) WHERE id = ?`;
  inTransaction(db, () => {
    for (const { productId, delta } of moves) runSql(db, sql, delta, productId);
  });
  // While a new catalogue is being written, it does not include these changes. So they are also noted here,
  // and repeated on the new catalogue at the end.
  if (table === db.catalogueTable) db.movesToRepeat?.push(...moves);
}

/** How a sale changes the stock. A bundle has no stock of its own, so its components are subtracted. */
export function stockMovesOfSale(db: Store, items: SaleItem[]): StockMove[] {
  return itemsWithQuantity(items).flatMap((item) =>
    item.is_bundle
      ? componentMoves(db, item, -1)
      : [{ productId: item.product_id, delta: -Number(item.quantity) }],
  );
}

/**
 * How a refund changes the stock. Only the components of bundles are returned here, because the POS page
 * itself returns plain products to the stock.
 */
export function stockMovesOfRefund(db: Store, items: RefundItem[]): StockMove[] {
  return itemsWithQuantity(items).flatMap((item) => (item.is_bundle ? componentMoves(db, item, 1) : []));
}

function itemsWithQuantity<Item extends SaleItem | RefundItem>(items: Item[] | undefined): Item[] {
  return Array.isArray(items) ? items.filter((item) => item?.product_id && Number(item.quantity)) : [];
}

/**
 * Moves the fixed components without the gifts, and the chosen components. A gift that the cashier has given
 * is among the chosen ones.
 */
function componentMoves(db: Store, item: SaleItem | RefundItem, sign: 1 | -1): StockMove[] {
  const fixedComponents = readBundleParts<BundleItem>(db, item.product_id, 'item').filter(
    (component) => !component.is_bonus,
  );
  const chosenComponents = readComponents(item.chosen_components).filter(({ product_id }) => product_id);
  return [...fixedComponents, ...chosenComponents].map((component) => ({
    productId: component.product_id,
    delta: sign * (Number(component.quantity) || 1) * Number(item.quantity),
  }));
}
