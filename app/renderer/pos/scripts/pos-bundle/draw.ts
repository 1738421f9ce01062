/*
 * Draws the current step of the bundle wizard, either product tiles for a slot or the list of
 * gifts. Handlers change the picks or gift decisions first, then call `_bcRenderModal`, which
 * builds the grid anew from `choice`. The tiles come from `bcProductCache`, so loading has to
 * happen before the first drawing.
 */
import type { BundleItem, Product } from '../../../../records/product.ts';
import { byId, makeElement } from '../../../lib/elements.ts';
import { setEnabled, setText } from '../../lib/dom.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/small-elements.ts';
import { makeTile, shrinkLongTileTexts, tileName, tileNote } from '../../lib/tiles.ts';
import { showToast } from '../pos-core/index.ts';
import {
  type BundleWizard,
  currentSlotStep,
  pickRefusal,
  type SlotStep,
  stepCount,
  timesPicked,
} from './choice.ts';
import { bcProductCache, offeredProductIds } from './products.ts';

export function _bcRenderModal(choice: BundleWizard): void {
  const step = currentSlotStep(choice);
  // The index counts from 0, the title from 1. With three steps, index 0 shows "Шаг 1 из 3" and
  // "Отмена", and index 2 shows "Готово". A single step shows both "Отмена" and "Готово".
  const number = choice.currentChoiceIdx + 1;
  const total = stepCount(choice);
  const progress = step
    ? progressText(step)
    : 'Отметьте, что выдать покупателю в подарок (на цену не влияет)';
  setText('bcModalTitle', choice.bundleProduct.name || 'Комплект');
  setText(
    'bcModalStep',
    `Шаг ${number} из ${total} — ${step ? step.slot.name || 'Выбор' : 'Бонус (подарок)'}`,
  );
  setText('bcModalProgress', progress);
  setText('bcBackBtn', number === 1 ? 'Отмена' : '← Назад');
  setText('bcNextBtn', number === total ? 'Готово' : 'Далее →');
  // A gift step has no `isComplete`, so the cashier can go on without touching any gift.
  setEnabled('bcNextBtn', step?.isComplete ?? true, progress);
  byId('bundleChoiceModal').classList.toggle('bundle-gifts', !step);

  const grid = byId('bcModalGrid');
  const giftElements = () => choice.bonusComponents.map((gift, at) => giftElement(choice, gift, at));
  grid.replaceChildren(...(step ? slotTiles(choice, step) : giftElements()));
  shrinkLongTileTexts(grid);
}

/**
 * With one pick and `most` 2, this gives "Выбрано 1 из 2" if `exact` is set, otherwise "Выбрано 1
 * (можно от 1 до 2)".
 */
function progressText({ picks, exact, most }: SlotStep): string {
  return `Выбрано ${picks.length} ${exact ? `из ${most}` : `(можно от 1 до ${most})`}`;
}

function slotTiles(choice: BundleWizard, step: SlotStep): HTMLElement[] {
  // Keeps the order of the slot's ids and skips those that the cache lacks.
  const products = offeredProductIds(step.slot).flatMap((id) => bcProductCache.get(id) ?? []);
  if (products.length === 0 && !step.isComplete) return [tileNote('Не удалось загрузить товары для выбора')];
  return products.map((product) => slotTile(choice, step, product));
}

function slotTile(
  choice: BundleWizard,
  step: SlotStep,
  { id, name, unit, stock_quantity }: Product,
): HTMLElement {
  const times = timesPicked(step.picks, id);
  // With `most` 2 and picks 5 and 7, product 9 is blocked because the slot is full. Product 5 is
  // blocked only if the slot forbids duplicates; otherwise a touch still goes through
  // `pickRefusal`.
  const isBlocked = times > 0 ? !step.slot.allow_duplicates : step.picks.length >= step.most;
  const look = `${times > 0 ? 'chosen' : ''} ${isBlocked ? 'blocked' : ''}`;
  const productTile = makeTile(look, () => isBlocked || _bcIncProduct(choice, step, id), tileName(name));
  // This only announces the state. The check of `isBlocked` in the click handler is what stops the
  // pick.
  productTile.ariaDisabled = String(isBlocked);
  // A stock of 0 is shown, too; only an unknown stock has no label.
  if (stock_quantity !== null && stock_quantity !== undefined) {
    productTile.append(
      makeElement('small', {}, `Остаток: ${formatWeight(Number(stock_quantity))} ${unit || 'шт.'}`),
    );
  }
  // The count button stands beside the tile, not inside it, so a click that removes a piece
  // doesn't also reach the tile and add one.
  const place = makeElement('div', { className: 'bundle-place' }, productTile);
  if (times > 0) {
    const onclick = () => _bcDecProduct(choice, step, id);
    const badge = { type: 'button', className: 'bundle-count', title: 'Убрать одну штуку', onclick } as const;
    place.append(makeElement('button', badge, `×${times}`, icon('x')));
  }
  return place;
}

function _bcIncProduct(choice: BundleWizard, step: SlotStep, id: number): void {
  const refusal = pickRefusal(step, id);
  if (refusal) {
    showToast(refusal, 'warning');
    return;
  }
  step.picks.push(id);
  _bcRenderModal(choice);
}

function _bcDecProduct(choice: BundleWizard, { picks }: SlotStep, id: number): void {
  // Removes one piece: 5, 7, 5 without a 5 becomes 7, 5. The id must be among the picks, because
  // `splice` at -1 would take the last one. The button exists only for picked products.
  picks.splice(picks.indexOf(id), 1);
  _bcRenderModal(choice);
}

function giftElement(choice: BundleWizard, { name, quantity }: BundleItem, at: number): HTMLElement {
  const isGiven = choice.bonusDecisions[at];
  const giveButton = (give: boolean, picture: string, text: string) => {
    const onclick = () => _bcSetBonus(choice, at, give);
    const ariaPressed = String(give === isGiven);
    return makeElement(
      'button',
      { type: 'button', className: 'btn', ariaPressed, onclick },
      icon(picture),
      text,
    );
  };
  const giftText = makeElement(
    'div',
    {},
    makeElement('b', {}, String(name ?? '')),
    makeElement('p', {}, `${quantity || 1} шт.`),
  );
  return makeElement(
    'div',
    { className: `gift ${isGiven ? 'given' : 'withheld'}` },
    makeElement('div', { className: 'gift-what' }, icon('gift'), giftText),
    giveButton(true, 'check', 'Дать'),
    giveButton(false, 'x', 'Не давать'),
  );
}

/**
 * Sets the decision instead of toggling it, so a repeated touch on the same button changes
 * nothing.
 */
function _bcSetBonus(choice: BundleWizard, at: number, give: boolean): void {
  choice.bonusDecisions[at] = give;
  _bcRenderModal(choice);
}
