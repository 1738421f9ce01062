/** A flag as a server or page gives it (true, false) or as the local database keeps it (1, 0). */
export type Flag = boolean | 0 | 1;

export interface Promo {
  percent: number;
  name: string;
}

/** A component that the cashier chose for a bundle line; `quantity` counts for one bundle. */
export interface ChosenComponent {
  product_id: number;
  name?: string;
  quantity: number;
  [key: string]: unknown;
}

/** One choice slot of a bundle: the cashier picks among `options`. */
export interface BundleChoice {
  [key: string]: unknown;
}

/** A fixed component of a bundle; a gift (`is_bonus`) may be left out by the cashier. */
export interface BundleItem {
  bundle_id?: number;
  product_id: number;
  quantity: number;
  is_bonus: Flag;
  [key: string]: unknown;
}

/** A product as the shop server sends it and as the sale screen receives it. */
export interface Product {
  id: number;
  name: string;
  barcode: string;
  ntin?: string | null;
  price: number;
  unit: string;
  stock_quantity?: number | null;
  is_universal?: Flag;
  quick_added?: Flag;
  promo?: Promo | null;
  service_fee?: Flag;
  is_bundle?: Flag;
  bundle_choices?: BundleChoice[];
  bonus_components?: BundleItem[];
  components?: BundleItem[];
  is_weight_product?: Flag;
  [key: string]: unknown;
}

/** A product as the local database hands it out. */
export interface ProductRow extends Product {
  cost_price: number | null;
  name_lower: string;
  quick_name: string | null;
  stock_updated_at: string | null;
  updated_at: string | null;
}

/** A time of day in which a group of goods must not be sold. */
export interface TimeRestriction {
  [key: string]: unknown;
}
