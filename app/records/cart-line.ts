import type { ChosenComponent, Promo } from './product.ts';

/** One line of the open receipt. Sums and discounts are never stored on it. */
export interface CartLine {
  product_id: number;
  name: string;
  barcode: string;
  ntin?: string | null;
  /** Tenge for one unit. */
  price: number;
  /** Pieces, kilograms or litres. */
  quantity: number;
  unit: string;
  /** Stock when the line was made; absent or null: no figure has arrived. */
  stock_quantity?: number | null;
  is_universal?: boolean;
  /** Where `itemDiscounts` has the discount of this line alone; else it is the product's. */
  discount_id?: number;
  quick_added?: boolean;
  promo?: Promo | null;
  service_fee?: boolean;
  is_bundle?: boolean;
  chosen_components?: ChosenComponent[];
  mark_code?: string;
  /** One bag, weighed before it came to the till: nothing more joins the line. */
  is_labelled?: boolean;
  /** Its first kilogram is the till's own: no bag is added to that. */
  unweighed?: boolean;
  /** The line's check box is ticked. */
  selected?: boolean;
  /** A marking code was scanned but could not be read. */
  mark_unreadable?: boolean;
}
