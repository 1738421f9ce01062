import type { ChosenComponent, Promo } from './product.ts';

/** One line of the receipt. Its sum and its discount are calculated, and never stored here. */
export interface CartLine {
  product_id: number;
  name: string;
  barcode: string;
  ntin?: string | null;
  /** In tenge, for one unit. */
  price: number;
  /** Pieces, kilograms or litres. */
  quantity: number;
  unit: string;
  /** The stock when the line was made. Missing or null if it is not known. */
  stock_quantity?: number | null;
  is_universal?: boolean;
  /** The key in `itemDiscounts` for a discount of this line alone. Otherwise the key is `product_id`. */
  discount_id?: number;
  quick_added?: boolean;
  promo?: Promo | null;
  service_fee?: boolean;
  is_bundle?: boolean;
  chosen_components?: ChosenComponent[];
  mark_code?: string;
  /** One bag with a weight sticker. Nothing more can be added to this line. */
  is_labelled?: boolean;
  /** The weight was not entered yet. `quantity` is only a placeholder, which the weight will replace. */
  unweighed?: boolean;
  /** The line's check box is ticked. */
  selected?: boolean;
  /** A marking code was scanned but could not be read. */
  mark_unreadable?: boolean;
}
