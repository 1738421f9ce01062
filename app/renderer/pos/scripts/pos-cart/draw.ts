import { makeElement } from '../../../lib/elements.ts';
import { formatTenge, tengeNodes } from '../../lib/amounts.ts';
import { shopRules } from '../../lib/context.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { promoPercent } from '../../lib/line.ts';
import { icon } from '../../lib/small-elements.ts';
import { fitRow } from './fit-row.ts';
import { drawChangeDue } from './last-sale.ts';
import { drawRow, rowContent } from './row.ts';
import { withDecimalComma } from './row-notes.ts';
import { updateScrollButtons } from './scroll.ts';
import { getServiceFeeAmount, getServiceFeeName, getServiceFeePercent } from './sums.ts';

export const NO_PRICE_HINT =
  'В корзине есть товары без цены — поставьте цену через «Изменить цену» или удалите их';

/** What each row on the screen shows, as JSON. So a scan draws only its own line, not all others. */
const drawnContent = new WeakMap<Element, string>();

/** Draws the receipt from `cart`. Call this after every change of a line, a discount or the selection. */
export function renderCart(): void {
  if (cart.length === 0) {
    // An empty cart ends the receipt. The next receipt gets its own operation id, is a new one for the card
    // terminals, and has no link to a parked receipt.
    window.forgetOperation?.();
    window.terminalCartChanged?.();
    window.resetRestoredPendingLink?.();
  }
  const rows = cart.map(rowContent);
  const discount = rows.reduce((sum, row) => sum + row.discount, 0);
  const fee = getServiceFeeAmount();
  const total = rows.reduce((sum, row) => sum + row.sum, fee) - discount;
  const hasUnpricedLine = rows.some((row) => row.lacksPrice);

  const list = findById('cartItems');
  list?.classList.toggle('many', rows.length >= 10);
  const newElements: HTMLElement[] = [];
  if (list && rows.length === 0) list.replaceChildren(emptyCartNote());
  else if (list) {
    for (const [index, row] of rows.entries()) {
      const content = JSON.stringify(row);
      const oldElement = list.children[index];
      if (oldElement && drawnContent.get(oldElement) === content) continue;
      const newElement = drawRow(row);
      drawnContent.set(newElement, content);
      newElements.push(newElement);
      if (oldElement) oldElement.replaceWith(newElement);
      else list.append(newElement);
    }
    while (list.children.length > rows.length) list.lastElementChild?.remove();
  }

  const sum = findById('totalAmount');
  sum?.replaceChildren(...(rows.length > 0 ? tengeNodes(total) : ['0']));
  sum?.classList.toggle('long', total >= 1_000_000);
  drawChangeDue();
  showServiceFee(fee);
  showTotalDiscount(discount);
  const payButton = findById<HTMLButtonElement>('payBtn');
  if (payButton) {
    payButton.disabled = rows.length === 0 || hasUnpricedLine;
    payButton.title = hasUnpricedLine ? NO_PRICE_HINT : '';
  }
  updateDiscountButton();
  window._loyRenderCartRow?.();
  window.updatePendingModalState?.();
  // This comes last, because it measures the page.
  newElements.forEach(fitRow);
  requestAnimationFrame(updateScrollButtons);
}

function emptyCartNote(): HTMLElement {
  return makeElement(
    'div',
    { className: 'cart-empty' },
    makeElement('div', { className: 'cart-empty-picture' }, icon('shopping-cart')),
    'Корзина пуста',
  );
}

function showServiceFee(fee: number): void {
  const row = findById('cartServiceFeeRow');
  if (!row) return;
  setShown('cartServiceFeeRow', fee > 0);
  if (fee <= 0) return;
  row.replaceChildren(
    makeElement('span', {}, `${getServiceFeeName()} ${withDecimalComma(getServiceFeePercent())}%`),
    makeElement('span', {}, `+${formatTenge(fee)}`),
  );
}

function showTotalDiscount(discount: number): void {
  const row = findById('cartDiscountRow');
  if (!row) return;
  // A discount that was given before the first product has no amount yet. Show it now, so that it surprises
  // nobody.
  const isBeforeGoods = cart.length === 0 && cartDiscountPercent > 0;
  setShown('cartDiscountRow', discount > 0 || isBeforeGoods);
  const label = cartDiscountPercent > 0 ? `Скидка ${cartDiscountPercent}%` : 'Скидка';
  row.textContent = isBeforeGoods ? label : `${label}: −${formatTenge(discount)}`;
}

/** The whole receipt can't get a discount while one of its products has a promotion or its own discount. */
function updateDiscountButton(): void {
  const button = findById<HTMLButtonElement>('discountBtn');
  if (!button || !shopRules().pos_allow_discount) return;
  const hasPromo = cart.some((line) => promoPercent(line) > 0);
  const hasItemDiscounts = Object.keys(itemDiscounts).length > 0;
  button.disabled = hasPromo || hasItemDiscounts;
  button.title = hasPromo
    ? 'В чеке есть акционные товары'
    : hasItemDiscounts
      ? 'Есть скидки на отдельные товары'
      : '';
}
