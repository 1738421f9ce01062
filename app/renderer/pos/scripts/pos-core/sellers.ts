import { make } from '../../../lib/elements.ts';
import { cashier, shopRules } from '../../lib/context.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { icon, markActive } from '../../lib/parts.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';

interface Seller {
  id: number;
  name: string;
}

/** Shops with several cashiers at one till choose who sells. Without the server's list there is no choice. */
export async function initSellerSelector(): Promise<void> {
  if (!shopRules().multi_cashier_enabled || !find('sellerSelectorWrap')) return;
  if (typeof cashiersList !== 'undefined' && cashiersList?.length) return;
  const { ok, answer } = await askServer<{ multi_cashier_enabled: boolean; cashiers: Seller[] }>(
    '/api/pos/cashiers',
    { timeoutMs: NO_TIMEOUT },
  );
  const list = find('sellerDropdown');
  if (!ok || answer.multi_cashier_enabled !== true || !answer.cashiers?.length || !list) return;
  list.replaceChildren(...answer.cashiers.map(sellerItem));
  setShown('sellerSelectorWrap', true);
}

function sellerItem({ id, name }: Seller): HTMLElement {
  const own = id === cashier()?.id;
  if (own) setText('sellerText', name);
  const item = make(
    'button',
    { type: 'button', className: `seller-dropdown-item${own ? ' active' : ''}` },
    make('span', {}, name),
    icon('check'),
  );
  item.dataset.id = String(id);
  item.dataset.name = name;
  item.onclick = (event) => selectSeller(item, event);
  return item;
}

export function toggleSellerDropdown(event: Event): void {
  if (event.target instanceof Element && event.target.closest('.seller-dropdown-item')) return;
  find('sellerSelectorWrap')?.classList.toggle('open');
}

/** From now on sales carry this seller; the signed-in cashier sells in their own name. */
export function selectSeller(item: HTMLElement, event: Event): void {
  event.stopPropagation();
  const id = Number(item.dataset.id);
  const name = item.dataset.name ?? '';
  markActive('.seller-dropdown-item', (other) => other === item);
  setText('sellerText', name);
  const own = id === cashier()?.id;
  currentSellerId = own ? null : id;
  currentSellerName = own ? null : name;
  find('sellerSelectorWrap')?.classList.remove('open');
}
