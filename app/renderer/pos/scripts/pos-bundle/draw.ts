import type { BundleItem, Product } from '../../../../records/product.ts';
import { byId, make } from '../../../lib/elements.ts';
import { setEnabled, setText } from '../../lib/dom.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/parts.ts';
import { fitTiles, tile, tileName, tileNote } from '../../lib/tiles.ts';
import { showToast } from '../pos-core/index.ts';
import { type Choice, pickRefusal, type Step, slotStep, stepCount, timesPicked } from './choice.ts';
import { bcProductCache, offeredIds } from './products.ts';

export function _bcRenderModal(choice: Choice): void {
  const step = slotStep(choice);
  const number = choice.currentChoiceIdx + 1;
  const total = stepCount(choice);
  const progress = step ? progressOf(step) : 'Отметьте, что выдать покупателю в подарок (на цену не влияет)';
  setText('bcModalTitle', choice.bundleProduct.name || 'Комплект');
  setText(
    'bcModalStep',
    `Шаг ${number} из ${total} — ${step ? step.slot.name || 'Выбор' : 'Бонус (подарок)'}`,
  );
  setText('bcModalProgress', progress);
  setText('bcBackBtn', number === 1 ? 'Отмена' : '← Назад');
  setText('bcNextBtn', number === total ? 'Готово' : 'Далее →');
  setEnabled('bcNextBtn', step?.isComplete ?? true, progress);
  byId('bundleChoiceModal').classList.toggle('bundle-gifts', !step);

  const grid = byId('bcModalGrid');
  const gifts = () => choice.bonusComponents.map((gift, at) => giftCard(choice, gift, at));
  grid.replaceChildren(...(step ? slotTiles(choice, step) : gifts()));
  fitTiles(grid);
}

function progressOf({ picks, exact, most }: Step): string {
  return `Выбрано ${picks.length} ${exact ? `из ${most}` : `(можно от 1 до ${most})`}`;
}

function slotTiles(choice: Choice, step: Step): HTMLElement[] {
  const products = offeredIds(step.slot).flatMap((id) => bcProductCache.get(id) ?? []);
  if (products.length === 0 && !step.isComplete) return [tileNote('Не удалось загрузить товары для выбора')];
  return products.map((product) => slotTile(choice, step, product));
}

function slotTile(choice: Choice, step: Step, { id, name, unit, stock_quantity }: Product): HTMLElement {
  const times = timesPicked(step.picks, id);
  const isBlocked = times > 0 ? !step.slot.allow_duplicates : step.picks.length >= step.most;
  const look = `${times > 0 ? 'chosen' : ''} ${isBlocked ? 'blocked' : ''}`;
  const key = tile(look, () => isBlocked || _bcIncProduct(choice, step, id), tileName(name));
  key.ariaDisabled = String(isBlocked);
  if (stock_quantity !== null && stock_quantity !== undefined) {
    key.append(make('small', {}, `Остаток: ${formatWeight(Number(stock_quantity))} ${unit || 'шт.'}`));
  }
  const place = make('div', { className: 'bundle-place' }, key);
  if (times > 0) {
    const onclick = () => _bcDecProduct(choice, step, id);
    const badge = { type: 'button', className: 'bundle-count', title: 'Убрать одну штуку', onclick } as const;
    place.append(make('button', badge, `×${times}`, icon('x')));
  }
  return place;
}

function _bcIncProduct(choice: Choice, step: Step, id: number): void {
  const refusal = pickRefusal(step, id);
  if (refusal) {
    showToast(refusal, 'warning');
    return;
  }
  step.picks.push(id);
  _bcRenderModal(choice);
}

function _bcDecProduct(choice: Choice, { picks }: Step, id: number): void {
  picks.splice(picks.indexOf(id), 1);
  _bcRenderModal(choice);
}

function giftCard(choice: Choice, { name, quantity }: BundleItem, at: number): HTMLElement {
  const isGiven = choice.bonusDecisions[at];
  const key = (give: boolean, picture: string, text: string) => {
    const onclick = () => _bcSetBonus(choice, at, give);
    const ariaPressed = String(give === isGiven);
    return make('button', { type: 'button', className: 'btn', ariaPressed, onclick }, icon(picture), text);
  };
  const what = make('div', {}, make('b', {}, String(name ?? '')), make('p', {}, `${quantity || 1} шт.`));
  return make(
    'div',
    { className: `gift ${isGiven ? 'given' : 'withheld'}` },
    make('div', { className: 'gift-what' }, icon('gift'), what),
    key(true, 'check', 'Дать'),
    key(false, 'x', 'Не давать'),
  );
}

function _bcSetBonus(choice: Choice, at: number, give: boolean): void {
  choice.bonusDecisions[at] = give;
  _bcRenderModal(choice);
}
