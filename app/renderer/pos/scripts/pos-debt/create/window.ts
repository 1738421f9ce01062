/**
 * The window that creates a new customer on the server. It opens from the list for a sale on debt and from
 * the list for a repayment.
 */

import { findById } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { changeIdempotently } from '../../../lib/idempotent-change.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { createTokenKeeper } from '../../../lib/unanswered-requests.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { debtorList, openDebtPaymentModal } from '../repay/window.ts';
import { buyerList } from '../sale/buyer-window.ts';
import { syncLocalCustomers } from '../server-access.ts';
import {
  closeCustomerDupWarn,
  type Duplicates,
  isExistingCustomer,
  openCustomerDupWarn,
  scheduleDuplicateHint,
} from './duplicates.ts';
import { handleNameKey, resetNameKeyboard, typedName } from './name-keyboard.ts';

let ccSource: 'sale' | 'debt' = 'sale';
/**
 * The answer may come after the window was closed. Then it must not change the next name that is typed there.
 */
const nextSubmit = createLatestTracker();
const tokens = createTokenKeeper(() => posClientToken());

defineWindow('createCustomerModal', {
  close: closeCreateCustomerModal,
  keys: handleNameKey,
  scan: 'ignored',
  serial: 'ignored',
});

export function openCreateCustomerModal(source?: string): void {
  ccSource = source === 'debt' ? 'debt' : 'sale';
  (ccSource === 'debt' ? debtorList : buyerList).endSearch();
  resetNameKeyboard();
  setSubmitBusy(false);
  setWindowOpen('createCustomerModal');
}

export function closeCreateCustomerModal(): void {
  nextSubmit();
  scheduleDuplicateHint('');
  closeCustomerDupWarn();
  setWindowOpen('createCustomerModal', false);
}

function setSubmitBusy(isBusy: boolean): void {
  findById<HTMLButtonElement>('ccSubmitBtn')!.disabled = isBusy;
}

export async function submitCreateCustomer(force = false): Promise<void> {
  dropFocus();
  const name = typedName();
  if (!name) {
    showToast('Введите имя клиента', 'error');
    return;
  }
  const isStillOpen = nextSubmit();
  setSubmitBusy(true);
  const body = { name, ...(force && { force }) };
  const createCustomer = () =>
    askServer<Duplicates & { code: string }>('/api/customers/create', {
      body: { ...body, client_token: tokens.tokenFor(body) },
      timeoutMs: NO_TIMEOUT,
    });
  const { answer, failure } = await (force
    ? createCustomer()
    : changeIdempotently(() => isExistingCustomer(name), createCustomer));
  if (isStillOpen()) setSubmitBusy(false);
  if (answer.success) {
    tokens.forget();
    showToast(`Клиент «${name}» создан`);
    syncLocalCustomers();
    if (!isStillOpen()) return;
    closeCreateCustomerModal();
    await (ccSource === 'debt' ? openDebtPaymentModal() : buyerList.loadPage(1));
  } else if (answer.code !== 'duplicate_name') {
    showToast(failure ? 'Ошибка соединения с сервером' : answer.error || 'Ошибка создания клиента', 'error');
  } else if (isStillOpen()) openCustomerDupWarn(answer);
  else showToast('Клиент с таким именем уже существует', 'error');
}

/**
 * Creates the customer although the name exists. If the answer gets lost, the cashier presses "СОЗДАТЬ"
 * again. That request is not forced, so it shows the new customer and creates no other one.
 */
export function forceCreateCustomer(): Promise<void> {
  closeCustomerDupWarn();
  return submitCreateCustomer(true);
}

export function pickExistingCustomer(id: number, name: string): void {
  closeCreateCustomerModal();
  if (ccSource === 'debt') openDebtPaymentModal({ id, name });
  else buyerList.openList({ id, name });
}
