import type { Product } from '../../app/records/product.ts';

const kinds = [
  'Молоко',
  'Хлеб',
  'Қаймақ',
  'Шоколад',
  'Вода газированная',
  'Печенье',
  'Ірімшік',
  'Чай чёрный',
];
const makers = ['Достық', 'Степь', 'Золотой колос', 'Ақ бидай', 'Родник', 'Жайлау', 'Семейный'];

/** Makes a catalogue in the form in which the server sends it. */
export function makeProducts(count: number): Product[] {
  return Array.from({ length: count }, (_, at) => ({
    id: 1000 + at * 3,
    name: `${kinds[at % kinds.length]} «${makers[at % makers.length]}» ${(at * 37) % 1000} г, №${at}`,
    // As in a real shop, the barcodes and the products are not in the same order.
    barcode: String(4870000000000 + ((at * 7919) % count) * 10),
    ntin: null,
    price: 100 + ((at * 13) % 5000),
    unit: 'шт.',
    stock_quantity: at % 200,
    is_universal: false,
    is_bundle: false,
    quick_added: false,
    service_fee: false,
    is_weight_product: false,
    promo: null,
  }));
}
