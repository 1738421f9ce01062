/*
 * Draws a receipt row in two steps. First the line, the shop's rules and the shared state of the
 * receipt (selected index, discounts) are gathered into a plain content object; then the elements
 * are built from that object alone. Whatever a row shows must therefore pass through the content
 * object, or a change to it would not cause a redraw. Clicks are not handled here: elements only
 * carry the name of their action.
 */
import type { ChosenComponent } from '../../../../records/product.ts';
import { makeElement } from '../../../lib/elements.ts';
import type { CartLine } from '../../globals.ts';
import { formatTenge, tengeNodes } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { withTengeSign } from '../../lib/dom.ts';
import { formatNumber, formatWeight, isWeightUnit } from '../../lib/format.ts';
import { discountIdOf, promoPercent } from '../../lib/line.ts';
import { icon, smallIcon } from '../../lib/small-elements.ts';
import { posTimeRestrictionUntil } from './bans.ts';
import { rowNotes } from './row-notes.ts';
import {
  getItemDiscountAmount,
  getServiceFeeName,
  getServiceFeePercent,
  grossSum,
  isUnpricedLine,
} from './sums.ts';

/** Everything that a row shows. The row is drawn again only if something here has changed. */
export interface RowContent {
  number: number;
  name: string;
  /**
   * The current row, found by `selectedIndex`. The checkbox is separate: `ticked` comes from the
   * line's own `selected` field.
   */
  selected: boolean;
  ticked: boolean;
  lacksPrice: boolean;
  bannedUntil: string | null;
  promo: { name: string; percent: number } | null;
  fee: { name: string; percent: number } | null;
  components: ChosenComponent[];
  mark: Pick<CartLine, 'mark_code' | 'mark_unreadable'>;
  price: string;
  repriceable: boolean;
  /**
   * "blocked" means that a discount on the whole receipt is in force; "given" means that this line
   * has its own.
   */
  manualDiscount: 'unavailable' | 'none' | 'given' | 'blocked';
  quantity: string;
  /**
   * The sum before the discount. It stays a number, unlike `price`, because the discount is
   * subtracted from it when the cell is drawn.
   */
  sum: number;
  discount: number;
}

/**
 * Takes a position that counts from 0 and shows it counted from 1. A promotion above 0% makes the
 * manual discount unavailable, even if the shop allows discounts.
 */
export function rowContent(line: CartLine, index: number): RowContent {
  const rules = shopRules();
  const promo = promoPercent(line);
  const fee = line.service_fee === true ? getServiceFeePercent() : 0;
  return {
    number: index + 1,
    name: line.name,
    selected: index === selectedIndex,
    ticked: line.selected === true,
    lacksPrice: isUnpricedLine(line),
    bannedUntil: posTimeRestrictionUntil(line),
    promo: promo > 0 ? { name: line.promo?.name ?? '', percent: promo } : null,
    fee: fee > 0 ? { name: getServiceFeeName(), percent: fee } : null,
    components: line.chosen_components ?? [],
    mark: { mark_code: line.mark_code, mark_unreadable: line.mark_unreadable },
    price: formatNumber(line.price || 0),
    repriceable: Boolean(line.quick_added || rules.pos_allow_price_edit),
    manualDiscount: rules.pos_allow_discount && promo === 0 ? manualDiscountState(line) : 'unavailable',
    quantity: `${isWeightUnit(line.unit) ? formatWeight(line.quantity) : line.quantity} ${line.unit || ''}`,
    sum: grossSum(line),
    discount: getItemDiscountAmount(line),
  };
}

function manualDiscountState(line: CartLine): RowContent['manualDiscount'] {
  // This check comes first, so under a receipt discount even a line with its own discount is
  // "blocked", and its button appears only while the row is selected.
  if (cartDiscountPercent > 0) return 'blocked';
  return (itemDiscounts[discountIdOf(line)] ?? 0) > 0 ? 'given' : 'none';
}

/**
 * A touch on an element with `data-do` starts the action of this name (row-clicks.ts). Any other touch
 * selects the row.
 */
export function drawRow(row: RowContent): HTMLElement {
  const notes = rowNotes(row);
  // The keys become class names if their values are truthy: a selected row without a price gets
  // "cart-row selected problem". `marked` stands for any note, not just a marking code.
  const states = {
    selected: row.selected,
    problem: row.lacksPrice,
    banned: row.bannedUntil,
    marked: notes.length > 0,
  };
  const classes = Object.entries(states).filter(([, on]) => on);
  return makeElement(
    'div',
    { className: ['cart-row', ...classes.map(([name]) => name)].join(' ') },
    withAction('tick', makeElement('input', { type: 'checkbox', className: 'check', checked: row.ticked })),
    makeElement('span', {}, String(row.number)),
    makeElement('div', {}, makeElement('div', { className: 'cart-name' }, row.name), ...notes),
    makeElement('div', { className: 'cart-price' }, ...discountButton(row), ...priceCell(row)),
    withAction('quantity', createButton('cart-quantity', icon('pencil'), row.quantity)),
    makeElement('div', { className: 'cart-sum' }, ...sumCell(row)),
  );
}

/**
 * Only the selected row and rows with a discount have this button. If every row had it, cashiers would press
 * it by mistake, because it is in the middle of the row.
 */
function discountButton({ manualDiscount, selected }: RowContent): HTMLElement[] {
  // "blocked" and "none" need a selected row; "given" shows the button on every row that has it.
  if (manualDiscount === 'unavailable' || !(selected || manualDiscount === 'given')) return [];
  const button = withAction(
    'discount',
    createButton(`cart-discount ${manualDiscount}`, smallIcon('percent')),
  );
  button.title = manualDiscount === 'blocked' ? 'Снимите скидку на чек' : 'Скидка на товар';
  return [button];
}

/**
 * Without permission to reprice, the price is plain text with no action, so touching it selects
 * the row.
 */
function priceCell({ price, repriceable }: RowContent): (Node | string)[] {
  const text = withTengeSign(price);
  return repriceable ? [withAction('price', createButton('cart-reprice', icon('pencil'), ...text))] : text;
}

/**
 * With a sum of 1000 and a discount of 150, the cell shows 1000 struck through, then 850.
 */
function sumCell({ sum, discount }: RowContent): (Node | string)[] {
  const paid = tengeNodes(sum - discount);
  return discount > 0 ? [makeElement('s', { className: 'cart-old-sum' }, formatTenge(sum)), ...paid] : paid;
}

function createButton(className: string, ...content: (Node | string)[]): HTMLButtonElement {
  return makeElement('button', { type: 'button', className }, ...content);
}

/**
 * The name must be a key of `rowActions`, or a touch just selects the row. The click listener
 * searches upwards from the touched element, so an icon inside a button works, too.
 */
function withAction<Kind extends HTMLElement>(action: string, element: Kind): Kind {
  element.dataset.do = action;
  return element;
}
