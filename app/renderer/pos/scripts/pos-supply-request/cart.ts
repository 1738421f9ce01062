/** The list beside the goods: the ordered goods, and below them the goods that go back in exchange. */
import { makeElement } from '../../../lib/elements.ts';
import { findById, setShown, setText, withTengeSign } from '../../lib/dom.ts';
import { icon, makeIconButton, showAreaNote } from '../../lib/small-elements.ts';
import { exchangeLines, lineAmount, orderLines, orderTotal, type SupplyCartEntry, state } from './state.ts';
import { _formatMoney, formatTengeAndTiyn, quantityText } from './texts.ts';
import { drawWizardFrame } from './wizard-frame.ts';

/** Long sums need smaller digits. Sums in millions with tiyn need the smallest. */
const sizeClassOf = ({ length }: string) => (length > 10 ? ' longer' : length > 7 ? ' long' : '');

/**
 * Draws the counts, the rows and the total anew from the state, so it must run after each change
 * of the cart. The main count covers ordered goods only; goods for exchange are counted in their
 * own chip.
 */
export function _renderCart(): void {
  const [order, exchange] = [orderLines(), exchangeLines()];
  setText('csrCartCount', order.length);
  setShown('csrCartExchChip', exchange.length > 0);
  findById('csrCartExchChip')?.replaceChildren(icon('arrow-left-right'), `${exchange.length} на обмен`);
  // Asks for the size of the whole cart, not of the order: a cart with nothing but exchange goods
  // must still list them.
  if (state.cart.size) findById('csrCartList')?.replaceChildren(...[...order, ...exchange].map(cartRow));
  else showAreaNote('csrCartList', 'Тапните по товару слева');
  const total = _formatMoney(orderTotal());
  // The size depends on the length of the text without the tenge sign: 9 characters get "long", 11
  // get "longer".
  const sum = makeElement('div', { className: `sum${sizeClassOf(total)}` }, ...withTengeSign(total));
  findById('csrCartTotal')?.replaceChildren(makeElement('b', {}, 'Итого: '), sum);
}

/**
 * A line for exchange shows a word in place of its amount. Both buttons find the line again by the
 * product id.
 */
function cartRow(line: SupplyCartEntry): HTMLElement {
  const { product, isExchange } = line;
  const title = isExchange ? 'Убрать из обмена' : 'Отметить «на обмен»';
  const exchangeButton = makeIconButton('arrow-left-right', title, () => csrToggleExchange(product.id));
  exchangeButton.classList.toggle('active', isExchange);
  const amount = isExchange ? [icon('arrow-left-right'), ' обмен'] : [formatTengeAndTiyn(lineAmount(line))];
  return makeElement(
    'div',
    { className: `slip-row csr-row${isExchange ? ' exchange' : ''}` },
    makeElement('b', { className: 'slip-name' }, product.name),
    makeElement('small', {}, `${quantityText(line)} `, makeElement('b', {}, ...amount)),
    exchangeButton,
    makeIconButton('x', 'Удалить', () => window.csrRemoveFromCart?.(product.id)),
  );
}

/**
 * Changes the line in place, so its quantity stays. The frame is drawn too, because the number of
 * ordered lines has changed. An id that is not in the cart does nothing.
 */
export function csrToggleExchange(id: number): void {
  const line = state.cart.get(id);
  if (!line) return;
  line.isExchange = !line.isExchange;
  _renderCart();
  drawWizardFrame();
}
