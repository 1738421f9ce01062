/*
 * Draws products as touchable tiles and marks those that are already in the delivery order.
 * Drawing also stores the products by id, so that a later touch can find them. The badges are
 * derived from the order's lines and can be refreshed without drawing the tiles again.
 */
import type { Product } from '../../../../../records/product.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { findById } from '../../../lib/dom.ts';
import { makeButton } from '../../../lib/small-elements.ts';
import { findLineWithoutChoice } from './draft.ts';

/** Every product that was shown, so that a touch on its tile needs no request. */
export const _deliveryProductsCache = new Map<number, Product>();

/**
 * A `price` that is missing or 0 falls back to `sale_price`. If that gives no number either, the
 * result is 0, which marks the tile as bad.
 */
export const productPrice = (product: Product) => Number(product.price || product.sale_price) || 0;
export const productUnit = (product: Product) => product.unit || 'шт.';

export function showProductTiles(area: string, products: Product[]): void {
  for (const product of products) _deliveryProductsCache.set(product.id, product);
  findById(area)?.replaceChildren(...products.map(_renderDeliveryTile));
  // The new tiles must be in the page by now, because the refresh looks them up there.
  _refreshDeliveryTileBadges();
}

/**
 * A product without stock or price is marked, but not disabled: the server decides whether it can be ordered.
 */
function _renderDeliveryTile(product: Product): HTMLElement {
  const { id, name, stock_quantity: stock } = product;
  const badClassUnless = (isGood: boolean) => ({ className: isGood ? '' : 'bad' });
  const tile = makeButton(
    'goods-tile dlv-product-tile',
    () => window.addProductToDelivery?.(id),
    makeElement('span', { className: 'goods-tile-name' }, name),
    ...(stock == null
      ? []
      : [makeElement('small', badClassUnless(stock > 0), `${stock} ${productUnit(product)}`)]),
    makeElement('b', badClassUnless(productPrice(product) > 0), formatTenge(productPrice(product))),
  );
  tile.dataset.productId = String(id);
  return tile;
}

/**
 * Covers the tiles of all areas in the page. Lines with chosen components are not counted, so a
 * bundle added only that way shows no badge.
 */
export function _refreshDeliveryTileBadges(): void {
  for (const tile of document.querySelectorAll<HTMLElement>('.dlv-product-tile')) {
    const line = findLineWithoutChoice(Number(tile.dataset.productId));
    tile.classList.toggle('in-cart', Boolean(line));
    // The old badge goes first, otherwise each refresh would append another one.
    tile.querySelector('.dlv-product-tile-badge')?.remove();
    if (line) tile.append(makeElement('span', { className: 'dlv-product-tile-badge' }, `×${line.quantity}`));
  }
}
