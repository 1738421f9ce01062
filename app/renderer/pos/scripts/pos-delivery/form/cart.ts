/** The slip at the right: the order's lines, the delivery cost and the sum. */
import type { ChosenComponent, Product } from '../../../../../records/product.ts';
import { make } from '../../../../lib/elements.ts';
import { setAmount, tenge } from '../../../lib/amounts.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { setFieldText } from '../../../lib/fields.ts';
import { markOwn } from '../../../lib/own-number.ts';
import { icon, markActive, signKey } from '../../../lib/parts.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import { type DeliveryCartLine, draft, lineTotal, plainLineOf } from './draft.ts';
import { _refreshDeliveryTileBadges, priceOf, unitOf } from './tiles.ts';
import { readCost } from './typed.ts';

/** A hand that counts its touches leaves no longer pause. */
const SLOW_TOUCH_MS = 600;

/**
 * Goods without chosen components are added to the line they already have. Goods with components
 * get a new line each time, even if the choice is the same.
 */
export function _addProductToDeliveryCart(
  product: Product,
  quantity: number,
  chosen?: ChosenComponent[] | null,
): void {
  // An empty choice counts as none, so such goods can join their plain line.
  const chosen_components = chosen?.length ? chosen : null;
  let line = chosen_components ? undefined : plainLineOf(product.id);
  if (line) line.quantity += quantity;
  else {
    // Name, price and unit are copied when the line is made. A later addition raises just the
    // quantity.
    const { id: product_id, name } = product;
    line = { product_id, name, price: priceOf(product), quantity, unit: unitOf(product), chosen_components };
    draft.lines.push(line);
  }
  _renderDeliveryCart();
  // The rows are drawn in the order of the lines, so the line's index finds its row. This has to
  // follow the redraw, which replaces the rows.
  find('deliveryCart')?.children[draft.lines.indexOf(line)]?.scrollIntoView({ block: 'nearest' });
}

export function updateDeliveryCartQty(index: number, step: number): void {
  const line = draft.lines[index];
  if (!line) return;
  line.quantity += step;
  if (line.quantity > 0) _renderDeliveryCart();
  else {
    // Reached at zero or below: 1 − 1 gives 0, and 0.5 − 1 gives −0.5.
    removeFromDeliveryCart(index);
    // One touch too many would be the next line's, which comes up under the finger.
    const swallow = (next: MouseEvent) => isSecondTouch(next, SLOW_TOUCH_MS) && next.stopPropagation();
    // The list itself outlives the redraw. In the capture phase its listener runs before the key's
    // own, so it can stop the click, and it goes away after one click, stopped or not.
    find('deliveryCart')?.addEventListener('click', swallow, { capture: true, once: true });
  }
}

/**
 * The lines behind the removed one move up, so the redraw must give their keys new indexes.
 */
export function removeFromDeliveryCart(index: number): void {
  draft.lines.splice(index, 1);
  _renderDeliveryCart();
}

export function setDeliveryCost(text: string): void {
  draft.cost = readCost(text);
  _renderDeliveryCart();
}

export function setDeliveryCostPreset(amount: number): void {
  // A preset of 0 empties the field instead of writing a zero, while the cost is still set to 0
  // below.
  setFieldText('deliveryCostInput', amount ? String(amount) : '');
  markOwn('deliveryCostInput');
  setDeliveryCost(String(amount));
}

/**
 * Draws the whole slip from the draft. The functions above call it after they change the lines or
 * the cost.
 */
function _renderDeliveryCart(): void {
  const { lines, cost } = draft;
  const goods = lines.reduce((sum, line) => sum + lineTotal(line), 0);
  const empty = make(
    'p',
    { className: 'area-note' },
    'Добавьте товары',
    make('small', {}, 'кликни по плитке слева'),
  );
  find('deliveryCart')?.replaceChildren(...(lines.length ? lines.map(row) : [empty]));
  // Without a delivery cost the subtotal would equal the total. With goods for 3000 and a delivery
  // for 500, the rows show 3000 and 500, and the total 3500.
  setShown('dlvCartSubtotalRow', cost > 0 && lines.length > 0);
  setText('dlvCartSubtotal', tenge(goods));
  setShown('dlvCartDeliveryCostRow', cost > 0);
  setText('dlvCartDeliveryCost', tenge(cost));
  setAmount('deliveryCartTotal', goods + cost);
  const withoutGoods = cost > 0 ? `только доставка · ${tenge(cost)}` : '—';
  setText('dlvCartMeta', lines.length ? `${lines.length} поз. · ${tenge(goods + cost)}` : withoutGoods);
  // Compared as numbers, so a typed cost marks the matching chip too.
  markActive('.dlv-cost-chip', (chip) => Number(chip.dataset.cost) === cost);
  _refreshDeliveryTileBadges();
}

/**
 * The keys remember the index of this drawing, which is right only until a line is removed.
 */
function row(line: DeliveryCartLine, index: number): HTMLElement {
  const { name, price, quantity, unit, chosen_components } = line;
  return make(
    'div',
    { className: 'slip-row' },
    make('b', { className: 'slip-name' }, name),
    ...(chosen_components ? [choices(chosen_components)] : []),
    make('small', {}, `${tenge(price)} × ${quantity} ${unit} `, make('b', {}, `= ${tenge(lineTotal(line))}`)),
    signKey('minus', 'Уменьшить', () => updateDeliveryCartQty(index, -1)),
    make('b', { className: 'slip-count' }, String(quantity)),
    signKey('plus', 'Увеличить', () => updateDeliveryCartQty(index, 1)),
    signKey('x', 'Удалить', () => removeFromDeliveryCart(index)),
  );
}

function choices(components: ChosenComponent[]): HTMLElement {
  // The first part follows a space, the others a comma. Two sauces and a free drink read "2× соус,
  // напиток (подарок)", with a gift icon before the drink.
  const parts = components.flatMap(({ name = '', quantity, bonus }, at) => [
    at ? ', ' : ' ',
    ...(bonus ? [icon('gift'), ' '] : []),
    `${quantity > 1 ? `${quantity}× ` : ''}${name}${bonus ? ' (подарок)' : ''}`,
  ]);
  return make('small', { className: 'slip-choices' }, icon('package'), ...parts);
}
