/** The right part of the form: the order's lines, the delivery cost and the total. */
import type { ChosenComponent, Product } from '../../../../../records/product.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge, setAmount } from '../../../lib/amounts.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { setFieldText } from '../../../lib/fields.ts';
import { setNumberOrigin } from '../../../lib/number-origin.ts';
import { icon, makeIconButton, markActive } from '../../../lib/small-elements.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import { type DeliveryCartLine, findLineWithoutChoice, lineTotal, orderDraft } from './draft.ts';
import { parseCost } from './phone-and-cost.ts';
import { _refreshDeliveryTileBadges, productPrice, productUnit } from './product-tiles.ts';

/** The longest pause between two touches of a cashier who touches "minus" several times. */
const SLOW_TOUCH_MS = 600;

/**
 * Touching a plain product twice gives one line with quantity 2, while a bundle with chosen
 * components gets a new line each time. An empty choice counts as no choice. An existing line
 * keeps the price and unit it was added with.
 */
export function _addProductToDeliveryCart(
  product: Product,
  quantity: number,
  chosen?: ChosenComponent[] | null,
): void {
  const chosen_components = chosen?.length ? chosen : null;
  let line = chosen_components ? undefined : findLineWithoutChoice(product.id);
  if (line) line.quantity += quantity;
  else {
    const { id: product_id, name } = product;
    line = {
      product_id,
      name,
      price: productPrice(product),
      quantity,
      unit: productUnit(product),
      chosen_components,
    };
    orderDraft.lines.push(line);
  }
  // Drawing comes first, because it replaces all rows. The line's index then finds its row, as
  // there is one row per line in the same order.
  _renderDeliveryCart();
  findById('deliveryCart')?.children[orderDraft.lines.indexOf(line)]?.scrollIntoView({ block: 'nearest' });
}

/**
 * A step of -1 on quantity 1 gives 0, which removes the line instead of showing it with zero. An
 * index without a line is ignored.
 */
export function updateDeliveryCartQty(index: number, step: number): void {
  const line = orderDraft.lines[index];
  if (!line) return;
  line.quantity += step;
  if (line.quantity > 0) _renderDeliveryCart();
  else {
    removeFromDeliveryCart(index);
    // The next line moves under the finger. One touch too many must not change that line.
    const stopSecondTouch = (next: MouseEvent) =>
      isSecondTouch(next, SLOW_TOUCH_MS) && next.stopPropagation();
    // The capture phase runs on the list before the click reaches a button in a row. With `once`,
    // the next click uses the listener up, whether it is stopped or not.
    findById('deliveryCart')?.addEventListener('click', stopSecondTouch, { capture: true, once: true });
  }
}

/**
 * Later lines move up by one, so the rows must be drawn again to get handlers with the new
 * indexes.
 */
export function removeFromDeliveryCart(index: number): void {
  orderDraft.lines.splice(index, 1);
  _renderDeliveryCart();
}

/**
 * Takes the text as typed: "1 500,50" sets 1500.5, and a text without digits sets 0.
 */
export function setDeliveryCost(text: string): void {
  orderDraft.cost = parseCost(text);
  _renderDeliveryCart();
}

/**
 * An amount of 0 empties the field instead of writing "0" into it. The cost and the total are then
 * updated through the same path as typed text.
 */
export function setDeliveryCostPreset(amount: number): void {
  setFieldText('deliveryCostInput', amount ? String(amount) : '');
  setNumberOrigin('deliveryCostInput');
  setDeliveryCost(String(amount));
}

/**
 * Must run after every change of the lines or the cost, since rows, totals and tile badges are all
 * derived from them here. Two pieces at 450 with a delivery cost of 500 give a subtotal of 900 and
 * a total of 1400.
 */
function _renderDeliveryCart(): void {
  const { lines, cost } = orderDraft;
  const goods = lines.reduce((sum, line) => sum + lineTotal(line), 0);
  const emptyNote = makeElement(
    'p',
    { className: 'area-note' },
    'Добавьте товары',
    makeElement('small', {}, 'кликни по плитке слева'),
  );
  findById('deliveryCart')?.replaceChildren(...(lines.length ? lines.map(cartRow) : [emptyNote]));
  // Without a delivery cost the subtotal would only repeat the total, and without lines it would
  // be 0.
  setShown('dlvCartSubtotalRow', cost > 0 && lines.length > 0);
  setText('dlvCartSubtotal', formatTenge(goods));
  setShown('dlvCartDeliveryCostRow', cost > 0);
  setText('dlvCartDeliveryCost', formatTenge(cost));
  setAmount('deliveryCartTotal', goods + cost);
  const emptyCartText = cost > 0 ? `только доставка · ${formatTenge(cost)}` : '—';
  setText(
    'dlvCartMeta',
    lines.length ? `${lines.length} поз. · ${formatTenge(goods + cost)}` : emptyCartText,
  );
  // Compares numbers, so a typed cost of 500 matches the chip for 500 just as a touch on it does.
  markActive('.dlv-cost-chip', (chip) => Number(chip.dataset.cost) === cost);
  _refreshDeliveryTileBadges();
}

/**
 * The buttons hold the index from the time of drawing, so a row is valid only until the lines
 * change.
 */
function cartRow(line: DeliveryCartLine, index: number): HTMLElement {
  const { name, price, quantity, unit, chosen_components } = line;
  return makeElement(
    'div',
    { className: 'slip-row' },
    makeElement('b', { className: 'slip-name' }, name),
    ...(chosen_components ? [chosenComponentsLine(chosen_components)] : []),
    makeElement(
      'small',
      {},
      `${formatTenge(price)} × ${quantity} ${unit} `,
      makeElement('b', {}, `= ${formatTenge(lineTotal(line))}`),
    ),
    makeIconButton('minus', 'Уменьшить', () => updateDeliveryCartQty(index, -1)),
    makeElement('b', { className: 'slip-count' }, String(quantity)),
    makeIconButton('plus', 'Увеличить', () => updateDeliveryCartQty(index, 1)),
    makeIconButton('x', 'Удалить', () => removeFromDeliveryCart(index)),
  );
}

/**
 * Two pieces of A and a bonus B read "2× A, B (подарок)", with a gift icon before B. A quantity of
 * 1 is not written.
 */
function chosenComponentsLine(components: ChosenComponent[]): HTMLElement {
  const parts = components.flatMap(({ name = '', quantity, bonus }, at) => [
    at ? ', ' : ' ',
    ...(bonus ? [icon('gift'), ' '] : []),
    `${quantity > 1 ? `${quantity}× ` : ''}${name}${bonus ? ' (подарок)' : ''}`,
  ]);
  return makeElement('small', { className: 'slip-choices' }, icon('package'), ...parts);
}
