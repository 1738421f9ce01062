/*
 * Fills a drop-down with the cashiers the server names and keeps the chosen seller in the shared
 * variables `currentSellerId` and `currentSellerName`. The list is requested once the shop's rules
 * allow several cashiers, and it stays hidden unless the answer is usable. A click on an entry
 * marks it, shows its name and updates both variables together.
 */
import { makeElement } from '../../../lib/elements.ts';
import { currentCashier, shopRules } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { icon, markActive } from '../../lib/small-elements.ts';

interface Seller {
  id: number;
  name: string;
}

/** Cashiers who share a till can choose who sells. Without the server's list there is no choice. */
export async function initSellerSelector(): Promise<void> {
  if (!shopRules().multi_cashier_enabled || !findById('sellerSelectorWrap')) return;
  // `typeof` keeps this from throwing when no script has declared the variable. A filled list
  // means there is nothing to request.
  if (typeof cashiersList !== 'undefined' && cashiersList?.length) return;
  const { ok, answer } = await askServer<{ multi_cashier_enabled: boolean; cashiers: Seller[] }>(
    '/api/pos/cashiers',
    { timeoutMs: NO_TIMEOUT },
  );
  const list = findById('sellerDropdown');
  if (!ok || answer.multi_cashier_enabled !== true || !answer.cashiers?.length || !list) return;
  list.replaceChildren(...answer.cashiers.map(sellerItem));
  setShown('sellerSelectorWrap', true);
}

function sellerItem({ id, name }: Seller): HTMLElement {
  const isCurrentCashier = id === currentCashier()?.id;
  if (isCurrentCashier) setText('sellerText', name);
  const item = makeElement(
    'button',
    { type: 'button', className: `seller-dropdown-item${isCurrentCashier ? ' active' : ''}` },
    makeElement('span', {}, name),
    icon('check'),
  );
  item.dataset.id = String(id);
  item.dataset.name = name;
  item.onclick = (event) => selectSeller(item, event);
  return item;
}

export function toggleSellerDropdown(event: Event): void {
  // A click on an entry belongs to `selectSeller`, which closes the list itself.
  if (event.target instanceof Element && event.target.closest('.seller-dropdown-item')) return;
  findById('sellerSelectorWrap')?.classList.toggle('open');
}

/** New sales are recorded for this seller. For the signed-in cashier no seller is set. */
export function selectSeller(item: HTMLElement, event: Event): void {
  event.stopPropagation();
  // Data attributes hold text, so "7" must become 7 again or the strict comparison with the
  // cashier's id would fail.
  const id = Number(item.dataset.id);
  const name = item.dataset.name ?? '';
  markActive('.seller-dropdown-item', (other) => other === item);
  setText('sellerText', name);
  const isCurrentCashier = id === currentCashier()?.id;
  currentSellerId = isCurrentCashier ? null : id;
  currentSellerName = isCurrentCashier ? null : name;
  findById('sellerSelectorWrap')?.classList.remove('open');
}
