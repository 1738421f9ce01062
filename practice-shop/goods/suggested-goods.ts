import { ean13 } from './codes.ts';

/** Goods that this shop does not sell yet. For their barcodes, the new-product window suggests a name. */
export const suggestedGoods = [
  { name: 'Ряженка «Жайлау» 4%, 0,5 л', unit: 'шт', category: 'Молочные продукты' },
  { name: 'Курага отборная', unit: 'кг', category: 'Овощи и фрукты' },
  { name: 'Чай зелёный с жасмином, 100 г', unit: 'шт', category: 'Чай и кофе' },
  { name: 'Халва подсолнечная, 250 г', unit: 'шт', category: 'Сладости' },
  { name: 'Лимонад «Тархун», 1,5 л', unit: 'шт', category: 'Напитки' },
].map((product, at) => ({ ...product, barcode: ean13(`48707770000${at + 1}`) }));
