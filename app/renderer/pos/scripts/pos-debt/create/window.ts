/** A customer whom the shop does not know yet is created on the server, from either of the two lists. */
import { changeOnce } from '../../../lib/change-once.ts';
import { find } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { tokenKeeper } from '../../../lib/unanswered.ts';
import { showWindow } from '../../../lib/windows.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { refreshOwnList } from '../link.ts';
import { debtors, openDebtPaymentModal } from '../repay/window.ts';
import { buyers } from '../sale/picker.ts';
import {
  closeCustomerDupWarn,
  type Duplicates,
  isKnown,
  openCustomerDupWarn,
  scheduleHint,
} from './duplicates.ts';
import { startName, typedName, typeName } from './name.ts';

let ccSource: 'sale' | 'debt' = 'sale';
/** A request may outlive its window, and must leave the next name alone. */
const ask = latestOnly();
const tokens = tokenKeeper(() => posClientToken());

defineWindow('createCustomerModal', {
  close: closeCreateCustomerModal,
  keys: typeName,
  scan: 'ignored',
  serial: 'ignored',
});

export function openCreateCustomerModal(source?: string): void {
  ccSource = source === 'debt' ? 'debt' : 'sale';
  (ccSource === 'debt' ? debtors : buyers).leave();
  startName();
  showBusy(false);
  showWindow('createCustomerModal');
}

export function closeCreateCustomerModal(): void {
  ask();
  scheduleHint('');
  closeCustomerDupWarn();
  showWindow('createCustomerModal', false);
}

function showBusy(isBusy: boolean): void {
  find<HTMLButtonElement>('ccSubmitBtn')!.disabled = isBusy;
}

export async function submitCreateCustomer(force = false): Promise<void> {
  dropFocus();
  const name = typedName();
  if (!name) {
    showToast('Введите имя клиента', 'error');
    return;
  }
  const isShown = ask();
  showBusy(true);
  const body = { name, ...(force && { force }) };
  const create = () =>
    askServer<Duplicates & { code: string }>('/api/customers/create', {
      body: { ...body, client_token: tokens.tokenFor(body) },
      timeoutMs: NO_TIMEOUT,
    });
  const { answer, failure } = await (force ? create() : changeOnce(() => isKnown(name), create));
  if (isShown()) showBusy(false);
  if (answer.success) {
    tokens.forget();
    showToast(`Клиент «${name}» создан`);
    refreshOwnList();
    if (!isShown()) return;
    closeCreateCustomerModal();
    await (ccSource === 'debt' ? openDebtPaymentModal() : buyers.load(1));
  } else if (answer.code !== 'duplicate_name') {
    showToast(failure ? 'Ошибка соединения с сервером' : answer.error || 'Ошибка создания клиента', 'error');
  } else if (isShown()) openCustomerDupWarn(answer);
  else showToast('Клиент с таким именем уже существует', 'error');
}

/** Forces this one request only: after a lost answer "СОЗДАТЬ" first hears of the customer that it made. */
export function forceCreateCustomer(): Promise<void> {
  closeCustomerDupWarn();
  return submitCreateCustomer(true);
}

export function pickExistingCustomer(id: number, name: string): void {
  closeCreateCustomerModal();
  if (ccSource === 'debt') openDebtPaymentModal({ id, name });
  else buyers.start({ id, name });
}
