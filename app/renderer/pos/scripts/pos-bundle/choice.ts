/**
 * The choices for one bundle. The wizard has a step for each slot, which the cashier fills with products, and
 * one last step for all gifts.
 */
import type { BundleChoice, BundleItem, ChosenComponent, Product } from '../../../../records/product.ts';

export interface BundleWizard {
  bundleProduct: Product;
  choices: BundleChoice[];
  bonusComponents: BundleItem[];
  /** One value for each gift: true when the customer gets it. */
  bonusDecisions: boolean[];
  currentChoiceIdx: number;
  /** The ids of the products picked for each slot. A product that was picked twice is listed twice. */
  selections: number[][];
}

export function createBundleWizard(bundleProduct: Product): BundleWizard {
  const { bundle_choices, bonus_components, components } = bundleProduct;
  const choices = bundle_choices ?? [];
  const gifts = bonus_components?.length ? bonus_components : components?.filter((part) => part.is_bonus);
  const bonusComponents = gifts ?? [];
  return {
    bundleProduct,
    choices,
    bonusComponents,
    bonusDecisions: bonusComponents.map(() => true),
    currentChoiceIdx: 0,
    selections: choices.map(() => []),
  };
}

export function stepCount({ choices, bonusComponents }: BundleWizard): number {
  return choices.length + (bonusComponents.length > 0 ? 1 : 0);
}

export interface SlotStep {
  slot: BundleChoice;
  picks: number[];
  exact: boolean;
  most: number;
  isComplete: boolean;
}

/** Null on the gift step. */
export function currentSlotStep({ choices, selections, currentChoiceIdx }: BundleWizard): SlotStep | null {
  const slot = choices[currentChoiceIdx];
  const picks = selections[currentChoiceIdx];
  if (!slot || !picks) return null;
  const exact = slot.exact_count !== false;
  const most = slot.choice_count ?? 1;
  return { slot, picks, exact, most, isComplete: picks.length >= (exact ? most : 1) && picks.length <= most };
}

/** The reason why this product can't be picked once more. Null when it can. */
export function pickRefusal({ slot, picks, most }: SlotStep, id: number): string | null {
  if (picks.length >= most) return `Достигнут максимум: ${most} шт.`;
  return !slot.allow_duplicates && picks.includes(id) ? 'Повторы запрещены — выберите другой' : null;
}

export function timesPicked(picks: number[], id: number): number {
  return picks.filter((pick) => pick === id).length;
}

/** A gift that the customer does not get is left out, so it stays in stock. */
export function chosenComponents(choice: BundleWizard, products: Map<number, Product>): ChosenComponent[] {
  const picked = choice.selections.flatMap((picks) =>
    [...new Set(picks)]
      .sort((a, b) => a - b)
      .map((id) => ({
        product_id: id,
        name: products.get(id)?.name ?? '',
        quantity: timesPicked(picks, id),
      })),
  );
  const givenGifts = choice.bonusComponents
    .filter((_, at) => choice.bonusDecisions[at])
    .map(({ product_id, name, quantity }) => ({
      product_id,
      name: String(name ?? ''),
      quantity: quantity || 1,
      bonus: true,
    }));
  return [...picked, ...givenGifts];
}
