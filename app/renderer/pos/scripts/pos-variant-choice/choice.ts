/**
 * The choice of one variant of an article, for example by colour and size. Each attribute has a row of
 * buttons, except the last one: its variants are shown as tiles.
 */
import type { ArticleAttribute, ArticleCard, ArticleVariant, Product } from '../../../../records/product.ts';
import { formatTenge } from '../../lib/amounts.ts';

export type VariantChoice = Pick<ArticleCard, 'article' | 'attributes' | 'variants' | 'others'> & {
  /** The picked values, one for each row from the top. */
  picks: string[];
};

/** If the first rows have only one value each, these values are already picked. */
export function createVariantChoice(card: Omit<VariantChoice, 'picks'>): VariantChoice {
  const attributes = card.attributes.filter(({ values }) => values?.length > 0);
  const choice: VariantChoice = { ...card, attributes, picks: [] };
  for (let row = 0; row < attributes.length - 1; row++) {
    const values = _vcPresentValues(choice, row);
    if (values.length !== 1) break;
    choice.picks.push(...values);
  }
  return choice;
}

export function _vcMatching({ variants }: VariantChoice, prefix: string[]): ArticleVariant[] {
  return variants.filter(({ values }) => prefix.every((value, at) => values[at] === value));
}

/** The values of this row that exist together with the values picked above it. */
export function _vcPresentValues(choice: VariantChoice, row: number): string[] {
  const matching = _vcMatching(choice, choice.picks.slice(0, row));
  return (choice.attributes[row]?.values ?? []).filter((value) =>
    matching.some(({ values }) => values[row] === value),
  );
}

/** The first attribute without a picked value. Undefined when the variants can be shown as tiles. */
export function attributeToPick({ attributes, picks }: VariantChoice): ArticleAttribute | undefined {
  return attributes.slice(0, -1)[picks.length];
}

/** "Размер (одежда)" → "размер" */
export function _vcAttrLabel({ name }: ArticleAttribute): string {
  return (name ?? '').replace(/\s*\(.*\)\s*$/, '').toLowerCase();
}

export function _vcPriceLabel(variants: ArticleVariant[]): string {
  const prices = new Set(variants.map(({ product }) => Number(product.price)).filter((price) => price > 0));
  if (prices.size === 0) return '';
  return `${prices.size > 1 ? 'от ' : ''}${formatTenge(Math.min(...prices))}`;
}

export function isInStock({ stock_quantity }: Product): boolean {
  return Number(stock_quantity) > 0;
}

/** The photo of the last picked value that has one, otherwise the photo of the article. */
export function _vcHeadPhoto({ article, attributes, picks }: VariantChoice): string | null {
  return picks.map((value, row) => attributes[row]?.photos?.[value]).findLast(Boolean) ?? article.photo;
}
