/*
 * Draws product tiles for the delivery form and marks those whose product is already in the order.
 * Products are stored by id in a shared map before their tiles appear, and a tap hands over just
 * the id. The badges are a separate pass over the tiles in the page, so they can be renewed
 * without drawing the tiles again.
 */
import type { Product } from '../../../../../records/product.ts';
import { make } from '../../../../lib/elements.ts';
import { tenge } from '../../../lib/amounts.ts';
import { find } from '../../../lib/dom.ts';
import { key } from '../../../lib/parts.ts';
import { plainLineOf } from './draft.ts';

/** Every product that was shown, so that a tap needs no request. */
export const _deliveryProductsCache = new Map<number, Product>();

/**
 * A `price` that is missing or 0 gives way to `sale_price`, and anything that is no number becomes
 * 0: with price 0 and sale_price 450 the result is 450.
 */
export const priceOf = (product: Product) => Number(product.price || product.sale_price) || 0;
export const unitOf = (product: Product) => product.unit || 'шт.';

export function showTiles(area: string, products: Product[]): void {
  for (const product of products) _deliveryProductsCache.set(product.id, product);
  find(area)?.replaceChildren(...products.map(_renderDeliveryTile));
  // Must come after `replaceChildren`: new tiles have no badge, and the refresh finds only tiles
  // that are in the page.
  _refreshDeliveryTileBadges();
}

/** No stock or no price only warns: the server decides when the order is made. */
function _renderDeliveryTile(product: Product): HTMLElement {
  const { id, name, stock_quantity: stock } = product;
  const redUnless = (isGood: boolean) => ({ className: isGood ? '' : 'bad' });
  // Unknown stock (null or undefined) leaves the stock line out, while a stock of 0 is shown in
  // red.
  const tile = key(
    'goods-tile dlv-product-tile',
    () => window.addProductToDelivery?.(id),
    make('span', { className: 'goods-tile-name' }, name),
    ...(stock == null ? [] : [make('small', redUnless(stock > 0), `${stock} ${unitOf(product)}`)]),
    make('b', redUnless(priceOf(product) > 0), tenge(priceOf(product))),
  );
  // The badge refresh reads the id back from here.
  tile.dataset.productId = String(id);
  return tile;
}

export function _refreshDeliveryTileBadges(): void {
  for (const tile of document.querySelectorAll<HTMLElement>('.dlv-product-tile')) {
    const line = plainLineOf(Number(tile.dataset.productId));
    tile.classList.toggle('in-cart', Boolean(line));
    // The old badge goes first, so repeated refreshes don't pile up badges, and a tile whose line
    // has gone loses its own.
    tile.querySelector('.dlv-product-tile-badge')?.remove();
    if (line) tile.append(make('span', { className: 'dlv-product-tile-badge' }, `×${line.quantity}`));
  }
}
