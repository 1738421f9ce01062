/*
 * Builds a product and a matching cash sale of one piece of product 1, with the caller's fields
 * spread last so that they win.
 */
import type { Product } from '../records/product.ts';
import type { OfflineSale } from '../records/sale.ts';

export function product(id: number, fields: Partial<Product> = {}): Product {
  return {
    id,
    name: `Товар ${id}`,
    barcode: `487${id}`,
    price: 100,
    unit: 'шт.',
    stock_quantity: 10,
    ...fields,
  };
}

/**
 * The total isn't computed: a test that changes the items must pass it too.
 */
export function sale(fields: Partial<OfflineSale> = {}): OfflineSale {
  return {
    operation_id: 'OP-1',
    receipt_number: 'OFF-1',
    items: [{ product_id: 1, name: 'Товар 1', quantity: 1, price: 100 }],
    total: 100,
    payment_method: 'cash',
    cash_received: 100,
    change_amount: 0,
    cashier_id: 1,
    cashier_name: 'Айгүл',
    register_id: 1,
    ...fields,
  };
}
