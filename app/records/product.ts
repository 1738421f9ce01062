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

/** One choice slot of a bundle: the cashier picks `choice_count` of the allowed products. */
export interface BundleChoice {
  bundle_id?: number;
  name?: string;
  choice_count?: number;
  exact_count?: boolean;
  allow_duplicates?: boolean;
  allowed_product_ids?: number[];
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

/** A product as the server sends it and as the POS page gets it. */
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

/** A product with only those fields that its sender knows. */
export type PartialProduct = Partial<Product> & { id: number };

/** A product as the local database returns it. */
export interface ProductRow extends Product {
  cost_price: number | null;
  name_lower: string;
  quick_name: string | null;
  stock_updated_at: string | null;
  updated_at: string | null;
}

/** A time of day in which a group of goods must not be sold. */
export interface TimeRestriction {
  id?: number;
  name?: string;
  /** "HH:MM". The ban includes the start time, but not the end time. */
  time_start?: string;
  time_end?: string;
  product_ids?: (number | string)[];
  [key: string]: unknown;
}

/** A current promotion of the shop: its discount and its products. */
export interface Promotion extends Promo {
  id?: number;
  product_ids?: (number | string)[];
  [key: string]: unknown;
}

/** The shop's service fee, a percentage that is added for products with `service_fee`. */
export interface ServiceFee {
  enabled: boolean;
  percent: number;
  name: string;
}

/** The stock of one product in the server's stock list. */
export interface StockRow {
  id: number;
  stock_quantity: number | null;
  [key: string]: unknown;
}

/** A group of products that the cashier adds to the receipt by touching their tiles. */
export interface QuickCategory {
  id: number;
  name: string;
  color?: string | null;
  icon?: string | null;
  [key: string]: unknown;
}

/** A product in a `QuickCategory`. `quick_name` is the short name on its tile. */
export interface QuickProduct {
  id: number;
  category_id: number;
  quick_name?: string | null;
  [key: string]: unknown;
}

export interface ArticleAttribute {
  name: string;
  values: string[];
  photos?: Record<string, string>;
}

export interface ArticleVariant {
  /** One value for each attribute that has values, in the attributes' order. */
  values: string[];
  product: Product;
  photo?: string | null;
}

/** A model that is sold in several variants, each an ordinary product. */
export interface Article {
  id: number;
  name: string;
  photo?: string | null;
  attributes: ArticleAttribute[];
  variants: ArticleVariant[];
  /** Products of the model that are not among its variants. */
  others?: Product[];
  [key: string]: unknown;
}

export interface ArticleSummary {
  id: number;
  name: string;
  price_min: number;
  price_max: number;
  stock: number;
  photo: string | null;
  [key: string]: unknown;
}

export interface ArticleCard {
  article: { id: number; name: string; photo: string | null };
  attributes: ArticleAttribute[];
  variants: ArticleVariant[];
  others: Product[];
  [key: string]: unknown;
}
