/**
 * Sells on debt. The cashier chooses the customer in a list above the payment window, and confirms the sale.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge, tengeNodes } from '../../../lib/amounts.ts';
import { findById, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { smallIcon } from '../../../lib/small-elements.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { getCartTotal } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';
import { selectPaymentMethod, updatePaymentDisplay } from '../../pos-payment/index.ts';
import { completeSale } from '../../pos-sale/index.ts';
import { createCustomerList } from '../customer-list.ts';
import { addUnsentSales, type Buyer, paginateCustomers, toBuyer } from '../customers.ts';
import { nameElement, phoneElements, showAmount } from '../debt-elements.ts';

let _debtConfirmCustomer: Buyer | null = null;
/**
 * The bonuses that the customer wanted to spend. A sale on debt can't use them, but they come back when the
 * cashier chooses no customer.
 */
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
  // Bonuses can't pay for a sale on debt. Remove them now, so that the customer's limit is compared with the
  // total that will be recorded.
  bonusesBeforeDebt = loyaltyBonusSpend;
  const totalWithBonuses = getCartTotal();
  window.loyaltyOnPaymentClose?.();
  if (getCartTotal() !== totalWithBonuses) updatePaymentDisplay();
  showAmount('customerSelectTotal', getCartTotal());
  dropFocus();
  setWindowOpen('customerSelectModal');
  buyerList.openList();
}

export function closeCustomerSelectModal(): void {
  buyerList.endSearch();
  dropFocus();
  setWindowOpen('customerSelectModal', false);
  // Without a customer there is no sale on debt. Go back to cash, because the tab "В долг" has no buttons.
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
      // This list appears under the finger that has touched "В долг", so ignore a double touch.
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
  setWindowOpen('debtConfirmModal');
}

export function closeDebtConfirm(): void {
  _debtConfirmCustomer = null;
  dropFocus();
  setWindowOpen('debtConfirmModal', false);
}

/** For a button of the server's own page. The till's windows need no such button. */
export function confirmDebtSale(): void {
  if (selectedCustomerForDebt) selectCustomerTile(selectedCustomerForDebt as Buyer);
  else showToast('Выберите клиента', 'error');
}

/**
 * The payment window stays open while the sale is recorded, as for cash. Goods that are scanned meanwhile are
 * kept for the next customer.
 */
export async function debtConfirmGo(click?: MouseEvent): Promise<void> {
  // This button may appear where the customer's tile was. A double touch must not press it.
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
