/*
 * Turns prices, dates and quantities into the text that the cashier reads.
 */
import { amountOrZero } from '../../lib/amounts.ts';
import type { SupplierProduct, SupplyCartEntry } from './state.ts';

/** Purchase prices have tiyn: 1 500,5. */
export function _formatMoney(value: unknown): string {
  return amountOrZero(value).toLocaleString('ru-RU', { maximumFractionDigits: 2 });
}

export const formatTengeAndTiyn = (value: unknown) => `${_formatMoney(value)}\u00a0₸`;

/** "2026-12-27", with or without a time, is "27.12.2026". */
export function _formatDateLabel(date: string): string {
  // Only the first ten characters count. An empty date gives an empty text, which the breadcrumb
  // replaces with a dash.
  return date.slice(0, 10).split('-').reverse().join('.');
}

export const productUnit = (product: SupplierProduct) => product.unit || 'шт.';
export const quantityText = ({ product, qty }: SupplyCartEntry) => `${qty} ${productUnit(product)}`;
