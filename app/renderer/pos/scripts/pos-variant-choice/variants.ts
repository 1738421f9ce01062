/** The variant window, over the list of models. */
import type { ArticleAttribute, Product } from '../../../../records/product.ts';
import { byId, make } from '../../../lib/elements.ts';
import { setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber, formatWeight } from '../../lib/format.ts';
import { fitTiles, tile, tileName, tileNote, tilePrice } from '../../lib/tiles.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import {
  _vcAttrLabel,
  _vcHeadPhoto,
  _vcMatching,
  _vcPresentValues,
  _vcPriceLabel,
  askedRow,
  isInStock,
  type VariantChoice,
} from './choice.ts';
import { photoOf } from './photo.ts';

type Shown = VariantChoice & { sell(product: Product): void };

let _vcState: Shown | null = null;

defineWindow('variantChoiceModal', { close: closeVariantChoice, closesBeside: true });

export function showVariants(choice: VariantChoice, sell: Shown['sell']): void {
  _vcState = { ...choice, sell };
  setText('variantTitle', choice.article.name);
  dropFocus();
  showWindow('variantChoiceModal');
  _vcRender(_vcState);
}

export function closeVariantChoice(): void {
  _vcState = null;
  dropFocus();
  showWindow('variantChoiceModal', false);
}

function _vcRender(choice: Shown): void {
  const rows = choice.attributes.slice(0, -1).slice(0, choice.picks.length + 1);
  byId('variantRows').replaceChildren(...rows.map((attribute, row) => valueRow(choice, attribute, row)));
  byId('variantPrompt').replaceChildren(...prompt(choice));
  byId('variantPhoto').replaceChildren(...photoOf(_vcHeadPhoto(choice)));
  byId('variantTiles').replaceChildren(...tiles(choice));
  fitTiles(byId('variantTiles'));
}

function prompt(choice: VariantChoice): (string | HTMLElement)[] {
  const asked = askedRow(choice);
  if (asked) return [make('b', {}, `Выберите ${_vcAttrLabel(asked)}`)];
  const last = choice.attributes.at(-1);
  const picked = choice.picks.length > 0 ? `${choice.picks.join(', ')} — ` : '';
  return [picked, make('b', {}, `выберите ${last ? _vcAttrLabel(last) : 'вариант'}`)];
}

function valueRow(choice: Shown, attribute: ArticleAttribute, row: number): HTMLElement {
  const values = _vcPresentValues(choice, row).map((value) => {
    const picks = [...choice.picks.slice(0, row), value];
    const variants = _vcMatching(choice, picks);
    return { value, picks, variants, price: _vcPriceLabel(variants) };
  });
  const pricesDiffer = new Set(values.map(({ price }) => price)).size > 1;
  const keys = values.map(({ value, picks, variants, price }) =>
    make(
      'button',
      {
        type: 'button',
        className: variants.some(({ product }) => isInStock(product)) ? 'btn' : 'btn sold-out',
        ariaPressed: String(choice.picks[row] === value),
        onclick: () => _vcRender(Object.assign(choice, { picks })),
      },
      ...photoOf(attribute.photos?.[value]),
      make('span', {}, value, ...(pricesDiffer && price ? [make('small', {}, price)] : [])),
    ),
  );
  const label = make('span', { className: 'label' }, _vcAttrLabel(attribute));
  return make('div', { className: 'variant-row' }, label, make('div', {}, ...keys));
}

function tiles(choice: Shown): HTMLElement[] {
  const asked = askedRow(choice);
  const variants = (asked ? [] : _vcMatching(choice, choice.picks)).map(({ values, product, photo }) => {
    const label = values.slice(choice.picks.length).join(', ');
    return { product, photo, label: label || product.name, look: label ? '' : 'other' };
  });
  const others = choice.others.map((product) => ({
    product,
    photo: product.photo,
    label: product.name,
    look: 'other',
  }));
  const offers = [...variants, ...others];
  if (offers.length === 0) return [tileNote(asked ? `Нажмите ${_vcAttrLabel(asked)} выше` : 'Нет вариантов')];

  // One photo on every tile would tell nothing.
  const photosDiffer = new Set(offers.map(({ photo }) => photo || '')).size > 1;
  return offers.map(({ product, photo, label, look }) =>
    tile(
      `variant ${look} ${isInStock(product) ? '' : 'sold-out'}`,
      (click) => _vcPick(product, click),
      ...(photosDiffer ? photoOf(photo) : []),
      tileName(label),
      Number(product.price) > 0
        ? tilePrice(formatNumber(product.price))
        : make('small', {}, 'цена не задана'),
      make('small', {}, isInStock(product) ? `ост. ${formatWeight(Number(product.stock_quantity))}` : 'нет'),
    ),
  );
}

function _vcPick(product: Product, click: MouseEvent): void {
  // A double touch on a model must not sell the variant that comes up under the finger.
  if (!isSecondTouch(click)) _vcState?.sell(product);
}
