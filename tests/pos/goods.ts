/** Products and receipt lines for tests. */
export const product = (id: number, more: object = {}) => ({
  id,
  name: `Товар ${id}`,
  barcode: `487000000000${id}`,
  price: 100,
  unit: 'шт.',
  stock_quantity: null,
  ...more,
});

/**
 * `more` is spread last, so it replaces these defaults, for example `quantity: 3` instead of 1.
 */
export const line = (product_id: number, more: object = {}) => ({
  product_id,
  name: `Товар ${product_id}`,
  barcode: '',
  price: 100,
  quantity: 1,
  unit: 'шт.',
  ...more,
});
