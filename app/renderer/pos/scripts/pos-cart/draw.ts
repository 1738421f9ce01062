import { make } from '../../../lib/elements.ts';
import { tenge, tengeNodes } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { find } from '../../lib/dom.ts';
import { promoPercent } from '../../lib/line.ts';
import { icon } from '../../lib/parts.ts';
import { fitRow } from './fit.ts';
import { drawChange } from './last-sale.ts';
import { drawRow, rowOf } from './row.ts';
import { withComma } from './row-notes.ts';
import { updateScrollButtons } from './scroll.ts';
import { getServiceFeeAmount, getServiceFeeName, getServiceFeePercent } from './sums.ts';

export const NO_PRICE_HINT =
  'В корзине есть товары без цены — поставьте цену через «Изменить цену» или удалите их';

/** What each drawn row shows, so that a scan draws its own line and leaves the others alone. */
const drawn = new WeakMap<Element, string>();

/** Shows the receipt as `cart` has it now. Whoever changes a line, a discount or the selection calls it. */
export function renderCart(): void {
  if (cart.length === 0) {
    // An empty receipt is a new one, for the server, the card terminal and a held receipt that was put back.
    window.forgetOperation?.();
    window.terminalCartChanged?.();
    window.resetRestoredPendingLink?.();
  }
  const rows = cart.map(rowOf);
  const discount = rows.reduce((sum, row) => sum + row.discount, 0);
  const fee = getServiceFeeAmount();
  const total = rows.reduce((sum, row) => sum + row.sum, fee) - discount;
  const unpriced = rows.some((row) => row.problem);

  const list = find('cartItems');
  list?.classList.toggle('many', rows.length >= 10);
  const fresh: HTMLElement[] = [];
  if (list && rows.length === 0) list.replaceChildren(emptyCart());
  else if (list) {
    for (const [index, row] of rows.entries()) {
      const content = JSON.stringify(row);
      const present = list.children[index];
      if (present && drawn.get(present) === content) continue;
      const own = drawRow(row);
      drawn.set(own, content);
      fresh.push(own);
      if (present) present.replaceWith(own);
      else list.append(own);
    }
    while (list.children.length > rows.length) list.lastElementChild?.remove();
  }

  const sum = find('totalAmount');
  sum?.replaceChildren(...(rows.length > 0 ? tengeNodes(total) : ['0']));
  sum?.classList.toggle('long', total >= 1_000_000);
  drawChange();
  showFee(fee);
  showDiscount(discount);
  const pay = find<HTMLButtonElement>('payBtn');
  if (pay) {
    pay.disabled = rows.length === 0 || unpriced;
    pay.title = unpriced ? NO_PRICE_HINT : '';
  }
  updateDiscountButton();
  window._loyRenderCartRow?.();
  window.updatePendingModalState?.();
  // Last, for it measures the page.
  fresh.forEach(fitRow);
  requestAnimationFrame(updateScrollButtons);
}

function emptyCart(): HTMLElement {
  return make(
    'div',
    { className: 'cart-empty' },
    make('div', { className: 'cart-empty-picture' }, icon('shopping-cart')),
    'Корзина пуста',
  );
}

function showFee(fee: number): void {
  const row = find('cartServiceFeeRow');
  if (!row) return;
  row.hidden = fee <= 0;
  if (fee <= 0) return;
  row.replaceChildren(
    make('span', {}, `${getServiceFeeName()} ${withComma(getServiceFeePercent())}%`),
    make('span', {}, `+${tenge(fee)}`),
  );
}

function showDiscount(discount: number): void {
  const row = find('cartDiscountRow');
  if (!row) return;
  // Given before the first product it has no amount yet, and would come as a surprise.
  const isAhead = cart.length === 0 && cartDiscountPercent > 0;
  row.hidden = discount <= 0 && !isAhead;
  const label = cartDiscountPercent > 0 ? `Скидка ${cartDiscountPercent}%` : 'Скидка';
  row.textContent = isAhead ? label : `${label}: −${tenge(discount)}`;
}

/** A discount on the whole receipt never joins one on a product. */
function updateDiscountButton(): void {
  const button = find<HTMLButtonElement>('discountBtn');
  if (!button || !shopRules().pos_allow_discount) return;
  const promo = cart.some((line) => promoPercent(line) > 0);
  const byProduct = Object.keys(itemDiscounts).length > 0;
  button.disabled = promo || byProduct;
  button.title = promo ? 'В чеке есть акционные товары' : byProduct ? 'Есть скидки на отдельные товары' : '';
}
