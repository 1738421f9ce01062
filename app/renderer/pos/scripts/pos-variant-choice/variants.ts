/** The window with the variants of one article, above the list of articles. */
import type { ArticleAttribute, Product } from '../../../../records/product.ts';
import { byId, makeElement } from '../../../lib/elements.ts';
import { setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber, formatWeight } from '../../lib/format.ts';
import { makeTile, shrinkLongTileTexts, tileName, tileNote, tilePrice } from '../../lib/tiles.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import {
  _vcAttrLabel,
  _vcHeadPhoto,
  _vcMatching,
  _vcPresentValues,
  _vcPriceLabel,
  attributeToPick,
  isInStock,
  type VariantChoice,
} from './choice.ts';
import { photoElements } from './photo.ts';

type ShownChoice = VariantChoice & { sell(product: Product): void };

/**
 * Null while the window is closed. `_vcPick` sells through this object, so a touch that arrives
 * after closing sells nothing.
 */
let _vcState: ShownChoice | null = null;

defineWindow('variantChoiceModal', { close: closeVariantChoice, closesOnOutsideTouch: true });

export function showVariants(choice: VariantChoice, sell: ShownChoice['sell']): void {
  // A new object, so later picks are set here and the caller's choice keeps its own `picks`.
  _vcState = { ...choice, sell };
  setText('variantTitle', choice.article.name);
  dropFocus();
  setWindowOpen('variantChoiceModal');
  _vcRender(_vcState);
}

export function closeVariantChoice(): void {
  _vcState = null;
  dropFocus();
  setWindowOpen('variantChoiceModal', false);
}

/**
 * Draws the whole window anew from `choice`, at opening and after each touch on a value button, so
 * the rows, prompt, photo and tiles always agree with the picks.
 */
function _vcRender(choice: ShownChoice): void {
  // The last attribute gets tiles instead of a row, and a row appears only when all rows above it
  // are picked. With three attributes, no pick shows one row, one pick shows two, and two picks
  // still show two.
  const rows = choice.attributes.slice(0, -1).slice(0, choice.picks.length + 1);
  byId('variantRows').replaceChildren(...rows.map((attribute, row) => attributeRow(choice, attribute, row)));
  byId('variantPrompt').replaceChildren(...promptContent(choice));
  byId('variantPhoto').replaceChildren(...photoElements(_vcHeadPhoto(choice)));
  byId('variantTiles').replaceChildren(...variantTiles(choice));
  shrinkLongTileTexts(byId('variantTiles'));
}

function promptContent(choice: VariantChoice): (string | HTMLElement)[] {
  const attribute = attributeToPick(choice);
  if (attribute) return [makeElement('b', {}, `Выберите ${_vcAttrLabel(attribute)}`)];
  const lastAttribute = choice.attributes.at(-1);
  // With "M" picked and "Рост" as the last attribute, the prompt reads "M — выберите рост".
  // Without picks only the second part is left.
  const picked = choice.picks.length > 0 ? `${choice.picks.join(', ')} — ` : '';
  return [
    picked,
    makeElement('b', {}, `выберите ${lastAttribute ? _vcAttrLabel(lastAttribute) : 'вариант'}`),
  ];
}

function attributeRow(choice: ShownChoice, attribute: ArticleAttribute, row: number): HTMLElement {
  const values = _vcPresentValues(choice, row).map((value) => {
    // Keeps the values above this row and drops those below, which may not exist together with the
    // new value. With red and M picked, a touch on blue leaves only blue, and the next row must be
    // picked again.
    const picks = [...choice.picks.slice(0, row), value];
    const variants = _vcMatching(choice, picks);
    return { value, picks, variants, price: _vcPriceLabel(variants) };
  });
  // Equal prices would not help to choose, so they are left out. The labels are compared as text:
  // "от 500" and "500" count as different.
  const pricesDiffer = new Set(values.map(({ price }) => price)).size > 1;
  const buttons = values.map(({ value, picks, variants, price }) =>
    makeElement(
      'button',
      {
        type: 'button',
        className: variants.some(({ product }) => isInStock(product)) ? 'btn' : 'btn sold-out',
        ariaPressed: String(choice.picks[row] === value),
        // Changes the object that `_vcState` holds, so the new picks and `sell` stay together.
        onclick: () => _vcRender(Object.assign(choice, { picks })),
      },
      ...photoElements(attribute.photos?.[value]),
      makeElement('span', {}, value, ...(pricesDiffer && price ? [makeElement('small', {}, price)] : [])),
    ),
  );
  const label = makeElement('span', { className: 'label' }, _vcAttrLabel(attribute));
  return makeElement('div', { className: 'variant-row' }, label, makeElement('div', {}, ...buttons));
}

function variantTiles(choice: ShownChoice): HTMLElement[] {
  const attribute = attributeToPick(choice);
  // Variants wait until every row above has a pick; the other goods below depend on no attribute
  // and are offered from the start.
  const variants = (attribute ? [] : _vcMatching(choice, choice.picks)).map(({ values, product, photo }) => {
    // The values not yet picked name the tile: red and M, with red picked, give "M". If none are
    // left, the tile takes the product's name and the look of the other goods.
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
  if (offers.length === 0)
    return [tileNote(attribute ? `Нажмите ${_vcAttrLabel(attribute)} выше` : 'Нет вариантов')];

  // If all tiles have the same photo, it doesn't help the cashier to choose, so show none.
  const photosDiffer = new Set(offers.map(({ photo }) => photo || '')).size > 1;
  // Missing stock or a missing price changes only the look and the texts of a tile; a touch on it
  // still goes to `_vcPick`.
  return offers.map(({ product, photo, label, look }) =>
    makeTile(
      `variant ${look} ${isInStock(product) ? '' : 'sold-out'}`,
      (click) => _vcPick(product, click),
      ...(photosDiffer ? photoElements(photo) : []),
      tileName(label),
      Number(product.price) > 0
        ? tilePrice(formatNumber(product.price))
        : makeElement('small', {}, 'цена не задана'),
      makeElement(
        'small',
        {},
        isInStock(product) ? `ост. ${formatWeight(Number(product.stock_quantity))}` : 'нет',
      ),
    ),
  );
}

function _vcPick(product: Product, click: MouseEvent): void {
  // After a double touch on an article, the variant that appears under the finger must not be sold.
  if (!isSecondTouch(click)) _vcState?.sell(product);
}
