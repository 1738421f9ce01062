/** The slip beside the goods: what is ordered, and under it what goes back in exchange. */
import { make } from '../../../lib/elements.ts';
import { find, setShown, setText, withTenge } from '../../lib/dom.ts';
import { icon, sayIn, signKey } from '../../lib/parts.ts';
import { drawFrame } from './frame.ts';
import { exchangeLines, lineAmount, orderLines, orderTotal, type SupplyCartEntry, state } from './state.ts';
import { _formatMoney, money, quantityText } from './texts.ts';

/** A longer sum fits the slip only in smaller figures, and one in millions with tiyn in the smallest. */
const sizeOf = ({ length }: string) => (length > 10 ? ' longer' : length > 7 ? ' long' : '');

export function _renderCart(): void {
  const [order, exchange] = [orderLines(), exchangeLines()];
  setText('csrCartCount', order.length);
  setShown('csrCartExchChip', exchange.length > 0);
  find('csrCartExchChip')?.replaceChildren(icon('arrow-left-right'), `${exchange.length} на обмен`);
  if (state.cart.size) find('csrCartList')?.replaceChildren(...[...order, ...exchange].map(row));
  else sayIn('csrCartList', 'Тапните по товару слева');
  const total = _formatMoney(orderTotal());
  const sum = make('div', { className: `sum${sizeOf(total)}` }, ...withTenge(total));
  find('csrCartTotal')?.replaceChildren(make('b', {}, 'Итого: '), sum);
}

function row(line: SupplyCartEntry): HTMLElement {
  const { product, isExchange } = line;
  const title = isExchange ? 'Убрать из обмена' : 'Отметить «на обмен»';
  const toggle = signKey('arrow-left-right', title, () => csrToggleExchange(product.id));
  toggle.classList.toggle('active', isExchange);
  const amount = isExchange ? [icon('arrow-left-right'), ' обмен'] : [money(lineAmount(line))];
  return make(
    'div',
    { className: `slip-row csr-row${isExchange ? ' exchange' : ''}` },
    make('b', { className: 'slip-name' }, product.name),
    make('small', {}, `${quantityText(line)} `, make('b', {}, ...amount)),
    toggle,
    signKey('x', 'Удалить', () => window.csrRemoveFromCart?.(product.id)),
  );
}

export function csrToggleExchange(id: number): void {
  const line = state.cart.get(id);
  if (!line) return;
  line.isExchange = !line.isExchange;
  _renderCart();
  drawFrame();
}
