/** Whose debt the receipt becomes: the list over the payment window, and the question that follows a touch. */
import { make } from '../../../../lib/elements.ts';
import { tenge, tengeNodes } from '../../../lib/amounts.ts';
import { find, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { smallIcon } from '../../../lib/parts.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { getCartTotal } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';
import { selectPaymentMethod, updatePaymentDisplay } from '../../pos-payment/index.ts';
import { completeSale } from '../../pos-sale/index.ts';
import { asBuyer, type Buyer, pageOf, withUnsentSales } from '../customers.ts';
import { nameOf, phoneOf, showMoney } from '../parts.ts';
import { createSheet } from '../sheet.ts';

let _debtConfirmCustomer: Buyer | null = null;
/** What he wanted to pay with bonuses, before a debt that took them back. */
let bonuses = 0;

defineWindow('customerSelectModal', { close: closeCustomerSelectModal, scan: 'ignored', serial: 'ignored' });
defineWindow('debtConfirmModal', { close: closeDebtConfirm, scan: 'ignored', serial: 'ignored' });

export const buyers = createSheet<Buyer>({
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
  fromLocal: (rows, page) => pageOf(rows.map(asBuyer), page),
  readUnsent: async () => (await window.DesktopBridge?.getUnsyncedSales?.())?.sales,
  withUnsent: withUnsentSales,
  tile,
});

export const loadCustomerTiles = buyers.load;
export const onCustomerSearch = buyers.onInput;
export const onCustomerSearchKeydown = buyers.onKeydown;
export const clearCustomerSearch = buyers.clear;

export function openCustomerSelectModal(): void {
  selectedCustomerForDebt = null;
  // Bonuses pay no part of a debt, and the limit must be held against the sum that will be recorded.
  bonuses = loyaltyBonusSpend;
  const withBonuses = getCartTotal();
  window.loyaltyOnPaymentClose?.();
  if (getCartTotal() !== withBonuses) updatePaymentDisplay();
  showMoney('customerSelectTotal', getCartTotal());
  dropFocus();
  showWindow('customerSelectModal');
  buyers.start();
}

export function closeCustomerSelectModal(): void {
  buyers.leave();
  dropFocus();
  showWindow('customerSelectModal', false);
  // Without a customer there is no debt, and its tab has nothing to touch.
  if (selectedCustomerForDebt || paymentMethod !== 'debt' || !isOpen('paymentModal')) return;
  selectPaymentMethod('cash');
  if (bonuses > 0) window.loyaltySetBonusSpend?.(bonuses);
}

function tile(customer: Buyer): HTMLElement {
  const lacks = getCartTotal() - customer.available;
  const [state, ...status] = customer.debt_blocked
    ? ['blocked', smallIcon('lock'), 'Долг заблокирован']
    : lacks > 0
      ? ['insufficient', `Не хватает ${tenge(Math.ceil(lacks))}`]
      : ['fine', 'Доступен'];
  return make(
    'button',
    {
      type: 'button',
      className: `customer-tile ${state}`,
      disabled: state !== 'fine',
      // The list comes up under the finger that touched "В долг".
      onclick: (click: MouseEvent) => isSecondTouch(click) || selectCustomerTile(customer),
    },
    nameOf(customer),
    make(
      'span',
      { className: 'customer-sum' },
      'Доступно: ',
      make('b', {}, ...tengeNodes(customer.available)),
    ),
    make('small', {}, make('span', { className: 'customer-status' }, ...status), ...phoneOf(customer)),
    make('small', { className: 'customer-sum' }, 'Долг: ', ...tengeNodes(customer.total_debt)),
  );
}

function refused({ debt_blocked, available }: Buyer): boolean {
  if (debt_blocked) showToast('Долг этого клиента заблокирован', 'error');
  else if (available < getCartTotal())
    showToast(`Недостаточно лимита. Доступно: ${tenge(available)}`, 'error');
  else return false;
  return true;
}

export function selectCustomerTile(customer: Buyer): void {
  if (refused(customer)) return;
  _debtConfirmCustomer = customer;
  const total = getCartTotal();
  setText('debtConfirmSubtitle', `${tenge(total)} на клиента ${customer.name}`);
  setText('debtConfirmName', customer.name || '—');
  setText('debtConfirmPhone', customer.phone ?? '');
  find('debtConfirmTotal')?.replaceChildren(...tengeNodes(total));
  find('debtConfirmDebt')?.replaceChildren(...tengeNodes(customer.total_debt));
  showMoney('debtConfirmAfter', customer.total_debt + total);
  buyers.leave();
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
  if (!customer || refused(customer)) return;
  selectedCustomerForDebt = customer;
  setText('paymentDebtor', customer.name);
  closeCustomerSelectModal();
  paymentMethod = 'debt';
  await completeSale();
}
