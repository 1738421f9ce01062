import type { ChosenComponent } from '../../../../records/product.ts';
import { make } from '../../../lib/elements.ts';
import type { CartLine } from '../../globals.ts';
import { tenge, tengeNodes } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { withTenge } from '../../lib/dom.ts';
import { formatNumber, formatWeight, isWeightUnit } from '../../lib/format.ts';
import { discountIdOf, promoPercent } from '../../lib/line.ts';
import { icon, smallIcon } from '../../lib/parts.ts';
import { posTimeRestrictionUntil } from './bans.ts';
import { rowNotes } from './row-notes.ts';
import {
  getItemDiscountAmount,
  getServiceFeeName,
  getServiceFeePercent,
  grossSum,
  isProblemLine,
} from './sums.ts';

/** Everything that a row shows. Equal records make equal rows, so only a changed one is drawn again. */
export interface Row {
  number: number;
  name: string;
  selected: boolean;
  ticked: boolean;
  problem: boolean;
  bannedUntil: string | null;
  promo: { name: string; percent: number } | null;
  fee: { name: string; percent: number } | null;
  components: ChosenComponent[];
  mark: Pick<CartLine, 'mark_code' | 'mark_unreadable'>;
  price: string;
  repriceable: boolean;
  manualDiscount: 'unavailable' | 'none' | 'given' | 'blocked';
  quantity: string;
  sum: number;
  discount: number;
}

export function rowOf(line: CartLine, index: number): Row {
  const rules = shopRules();
  const promo = promoPercent(line);
  const fee = line.service_fee === true ? getServiceFeePercent() : 0;
  return {
    number: index + 1,
    name: line.name,
    selected: index === selectedIndex,
    ticked: line.selected === true,
    problem: isProblemLine(line),
    bannedUntil: posTimeRestrictionUntil(line),
    promo: promo > 0 ? { name: line.promo?.name ?? '', percent: promo } : null,
    fee: fee > 0 ? { name: getServiceFeeName(), percent: fee } : null,
    components: line.chosen_components ?? [],
    mark: { mark_code: line.mark_code, mark_unreadable: line.mark_unreadable },
    price: formatNumber(line.price || 0),
    repriceable: Boolean(line.quick_added || rules.pos_allow_price_edit),
    manualDiscount: rules.pos_allow_discount && promo === 0 ? manualDiscount(line) : 'unavailable',
    quantity: `${isWeightUnit(line.unit) ? formatWeight(line.quantity) : line.quantity} ${line.unit || ''}`,
    sum: grossSum(line),
    discount: getItemDiscountAmount(line),
  };
}

function manualDiscount(line: CartLine): Row['manualDiscount'] {
  if (cartDiscountPercent > 0) return 'blocked';
  return (itemDiscounts[discountIdOf(line)] ?? 0) > 0 ? 'given' : 'none';
}

/** `data-do` names what a touch there does (clicks.ts); elsewhere it selects the row. */
export function drawRow(row: Row): HTMLElement {
  const notes = rowNotes(row);
  const states = {
    selected: row.selected,
    problem: row.problem,
    banned: row.bannedUntil,
    marked: notes.length > 0,
  };
  const classes = Object.entries(states).filter(([, on]) => on);
  return make(
    'div',
    { className: ['cart-row', ...classes.map(([name]) => name)].join(' ') },
    doing('tick', make('input', { type: 'checkbox', className: 'check', checked: row.ticked })),
    make('span', {}, String(row.number)),
    make('div', {}, make('div', { className: 'cart-name' }, row.name), ...notes),
    make('div', { className: 'cart-price' }, ...discountKey(row), ...price(row)),
    doing('quantity', key('cart-quantity', icon('pencil'), row.quantity)),
    make('div', { className: 'cart-sum' }, ...sum(row)),
  );
}

/** In the middle of every row it would be hit by whoever only wants to select one. */
function discountKey({ manualDiscount, selected }: Row): HTMLElement[] {
  if (manualDiscount === 'unavailable' || !(selected || manualDiscount === 'given')) return [];
  const button = doing('discount', key(`cart-discount ${manualDiscount}`, smallIcon('percent')));
  button.title = manualDiscount === 'blocked' ? 'Снимите скидку на чек' : 'Скидка на товар';
  return [button];
}

function price({ price, repriceable }: Row): (Node | string)[] {
  const text = withTenge(price);
  return repriceable ? [doing('price', key('cart-reprice', icon('pencil'), ...text))] : text;
}

function sum({ sum, discount }: Row): (Node | string)[] {
  const paid = tengeNodes(sum - discount);
  return discount > 0 ? [make('s', { className: 'cart-old-sum' }, tenge(sum)), ...paid] : paid;
}

function key(className: string, ...content: (Node | string)[]): HTMLButtonElement {
  return make('button', { type: 'button', className }, ...content);
}

function doing<Kind extends HTMLElement>(action: string, element: Kind): Kind {
  element.dataset.do = action;
  return element;
}
