/** Whose debt the receipt becomes: the list over the payment window, and the question that follows a touch. */
import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge, tengeNodes } from '../../../lib/amounts.ts';
import { findById, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { smallIcon } from '../../../lib/small-elements.ts';
import { isWindowOpen, showWindow } from '../../../lib/windows.ts';
import { getCartTotal } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';
import { selectPaymentMethod, updatePaymentDisplay } from '../../pos-payment/index.ts';
import { completeSale } from '../../pos-sale/index.ts';
import { createCustomerList } from '../customer-list.ts';
import { addUnsentSales, type Buyer, paginateCustomers, toBuyer } from '../customers.ts';
import { nameElement, phoneElements, showAmount } from '../debt-elements.ts';

let _debtConfirmCustomer: Buyer | null = null;
/** What he wanted to pay with bonuses, before a debt that took them back. */
let bonusesBeforeDebt = 0;

defineWindow('customerSelectModal', { close: closeCustomerSelectModal, scan: 'ignored', serial: 'ignored' });
defineWindow('debtConfirmModal', { close: closeDebtConfirm, scan: 'ignored', serial: 'ignored' });

export const buyerList = createCustomerList<Buyer>({
  ids: {
    field: 'customerSearchInput',
    clear: 'customerSearchClear',
    tiles: 'customerTiles',
    pages: 'customerTilesPagination',
    create: 'customerCreateBtn',
  },
  path: '/api/pos/customers/search',
  loading: 'Загрузка клиентов...',
  fallback: 'Нет связи — клиенты из локальной базы',
  empty: (query) => (query ? 'Клиент не найден' : 'Нет клиентов.\nДобавьте клиентов в разделе "Клиенты"'),
  readLocal: () => window.DesktopBridge?.getCustomersOffline?.(),
  fromLocal: (rows, page) => paginateCustomers(rows.map(toBuyer), page),
  readUnsent: async () => (await window.DesktopBridge?.getUnsyncedSales?.())?.sales,
  withUnsent: addUnsentSales,
  tile: buyerTile,
});

export const loadCustomerTiles = buyerList.loadPage;
export const onCustomerSearch = buyerList.onInput;
export const onCustomerSearchKeydown = buyerList.onKeydown;
export const clearCustomerSearch = buyerList.clear;

export function openCustomerSelectModal(): void {
  selectedCustomerForDebt = null;
  // Bonuses pay no part of a debt, and the limit must be held against the sum that will be recorded.
  bonusesBeforeDebt = loyaltyBonusSpend;
  const totalWithBonuses = getCartTotal();
  window.loyaltyOnPaymentClose?.();
  if (getCartTotal() !== totalWithBonuses) updatePaymentDisplay();
  showAmount('customerSelectTotal', getCartTotal());
  dropFocus();
  showWindow('customerSelectModal');
  buyerList.openList();
}

export function closeCustomerSelectModal(): void {
  buyerList.endSearch();
  dropFocus();
  showWindow('customerSelectModal', false);
  // Without a customer there is no debt, and its tab has nothing to touch.
  if (selectedCustomerForDebt || paymentMethod !== 'debt' || !isWindowOpen('paymentModal')) return;
  selectPaymentMethod('cash');
  if (bonusesBeforeDebt > 0) window.loyaltySetBonusSpend?.(bonusesBeforeDebt);
}

function buyerTile(customer: Buyer): HTMLElement {
  const missingLimit = getCartTotal() - customer.available;
  const [state, ...status] = customer.debt_blocked
    ? ['blocked', smallIcon('lock'), 'Долг заблокирован']
    : missingLimit > 0
      ? ['insufficient', `Не хватает ${formatTenge(Math.ceil(missingLimit))}`]
      : ['fine', 'Доступен'];
  return makeElement(
    'button',
    {
      type: 'button',
      className: `customer-tile ${state}`,
      disabled: state !== 'fine',
      // The list comes up under the finger that touched "В долг".
      onclick: (click: MouseEvent) => isSecondTouch(click) || selectCustomerTile(customer),
    },
    nameElement(customer),
    makeElement(
      'span',
      { className: 'customer-sum' },
      'Доступно: ',
      makeElement('b', {}, ...tengeNodes(customer.available)),
    ),
    makeElement(
      'small',
      {},
      makeElement('span', { className: 'customer-status' }, ...status),
      ...phoneElements(customer),
    ),
    makeElement('small', { className: 'customer-sum' }, 'Долг: ', ...tengeNodes(customer.total_debt)),
  );
}

function refuseBuyer({ debt_blocked, available }: Buyer): boolean {
  if (debt_blocked) showToast('Долг этого клиента заблокирован', 'error');
  else if (available < getCartTotal())
    showToast(`Недостаточно лимита. Доступно: ${formatTenge(available)}`, 'error');
  else return false;
  return true;
}

export function selectCustomerTile(customer: Buyer): void {
  if (refuseBuyer(customer)) return;
  _debtConfirmCustomer = customer;
  const total = getCartTotal();
  setText('debtConfirmSubtitle', `${formatTenge(total)} на клиента ${customer.name}`);
  setText('debtConfirmName', customer.name || '—');
  setText('debtConfirmPhone', customer.phone ?? '');
  findById('debtConfirmTotal')?.replaceChildren(...tengeNodes(total));
  findById('debtConfirmDebt')?.replaceChildren(...tengeNodes(customer.total_debt));
  showAmount('debtConfirmAfter', customer.total_debt + total);
  buyerList.endSearch();
  dropFocus();
  showWindow('debtConfirmModal');
}

export function closeDebtConfirm(): void {
  _debtConfirmCustomer = null;
  dropFocus();
  showWindow('debtConfirmModal', false);
}

/** The payment window stays under the sale, as for cash: what is scanned meanwhile is the next customer's. */
export async function debtConfirmGo(click?: MouseEvent): Promise<void> {
  // Its key may lie where the customer's tile did.
  if (isSecondTouch(click)) return;
  const customer = _debtConfirmCustomer;
  closeDebtConfirm();
  if (!customer || refuseBuyer(customer)) return;
  selectedCustomerForDebt = customer;
  setText('paymentDebtor', customer.name);
  closeCustomerSelectModal();
  paymentMethod = 'debt';
  await completeSale();
}
