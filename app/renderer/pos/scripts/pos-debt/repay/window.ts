/** The repayment window has two steps: the list of customers with debts, and the form for one of them. */
import { makeElement } from '../../../../lib/elements.ts';
import { tengeNodes } from '../../../lib/amounts.ts';
import { findById, setShown } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { MIN_BARCODE_LENGTH, numberOriginOf, setNumberOrigin } from '../../../lib/number-origin.ts';
import { showReason } from '../../../lib/show-reason.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { showReceiptTotalToCustomer } from '../../pos-cart/index.ts';
import {
  defineWindow,
  isSecondTouch,
  resetPaymentScanGuard,
  showIgnoredScanNotice,
} from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../../pos-sync/index.ts';
import { createCustomerList, type PickedCustomer } from '../customer-list.ts';
import { type Debtor, subtractUnsentRepayments } from '../customers.ts';
import { nameElement, phoneElements } from '../debt-elements.ts';
import { fillRepaymentForm, readRepaymentForm, repaymentNumberField } from './repayment-form.ts';

export const WAIT_TEXT = 'Погашение записывается — дождитесь ответа';
const WINDOW_ID = 'debtPaymentModal';
const AMOUNT_FIELD = 'debtPaymentAmount';
const nextStep = createLatestTracker();
/**
 * The customers whose repayment is being recorded now, by id. The value is true when the cashier has sent it
 * from the form, and false when the till repeats it by itself. Other customers can repay meanwhile.
 */
const recordingFromForm = new Map<number, boolean>();
/** While this is true, the form stays as it was sent, because the notice about the result refers to it. */
const isFormBeingRecorded = () => recordingFromForm.get(readRepaymentForm()?.id ?? 0) === true;

defineWindow(WINDOW_ID, {
  close: closeDebtPaymentModal,
  enter() {
    if (readRepaymentForm()) window.confirmDebtPayment?.();
  },
  get number() {
    return readRepaymentForm() && !isFormBeingRecorded() ? repaymentNumberField : undefined;
  },
  get scan() {
    return scanTarget();
  },
  get serial() {
    return scanTarget();
  },
});

/**
 * This window ignores scans. While the repayment is being recorded, typed digits come here, too, and a notice
 * tells the cashier to wait.
 */
const scanTarget = () => (isFormBeingRecorded() ? explainIgnoredScan : 'ignored');

function explainIgnoredScan(code: string): void {
  if (code.length < MIN_BARCODE_LENGTH) showReason(WAIT_TEXT);
  else showIgnoredScanNotice(code);
}

export const debtorList = createCustomerList<Debtor>({
  ids: {
    field: 'debtCustomerSearchInput',
    clear: 'debtCustomerSearchClear',
    tiles: 'debtPaymentCustomers',
    pages: 'debtPaymentPagination',
    create: 'debtPaymentCreateSection',
  },
  path: '/api/customers/with-debt',
  loading: 'Загрузка клиентов с долгом...',
  fallback: 'Нет связи — должники из локальной базы',
  empty: (query) => (query ? 'Должник не найден' : 'Нет клиентов с долгом'),
  refusal: ({ success, error }) =>
    success ? undefined : `Ошибка загрузки: ${error || 'Неизвестная ошибка'}`,
  readLocal: () => window.DesktopBridge?.getCustomersWithDebtOffline?.(),
  fromLocal: (customers) => ({ customers, page: 1, total_pages: 1 }),
  readUnsent: async () => (await window.DesktopBridge?.getUnsyncedDebtPayments?.())?.payments,
  withUnsent: subtractUnsentRepayments,
  tile: (debtor) =>
    makeElement(
      'button',
      {
        type: 'button',
        className: 'customer-tile debtor',
        onclick: (click: MouseEvent) => handleDebtorTouch(debtor, click),
      },
      makeElement('span', {}, nameElement(debtor), makeElement('small', {}, ...phoneElements(debtor))),
      makeElement(
        'span',
        { className: 'customer-sum' },
        'Долг: ',
        makeElement('b', {}, ...tengeNodes(debtor.current_debt)),
      ),
    ),
});

export const loadDebtPaymentCustomers = debtorList.loadPage;
export const onDebtCustomerSearch = debtorList.onInput;
export const onDebtCustomerSearchKeydown = debtorList.onKeydown;
export const clearDebtCustomerSearch = debtorList.clear;

export async function openDebtPaymentModal(picked?: PickedCustomer): Promise<void> {
  closeExtraFunctionsModal();
  showRepaymentStep(null);
  setWindowOpen(WINDOW_ID);
  await debtorList.openList(picked);
}

export function closeDebtPaymentModal(): void {
  window.tellRepaymentSent?.();
  debtorList.endSearch();
  if (readRepaymentForm()) showReceiptTotalToCustomer();
  showRepaymentStep(null);
  setWindowOpen(WINDOW_ID, false);
}

/**
 * After a touch on the list, the customer's form appears under the finger. So a second touch right after it
 * must neither choose another customer nor press a button of the form.
 */
function handleDebtorTouch(debtor: Debtor, click: MouseEvent): void {
  if (isSecondTouch(click)) return;
  selectDebtCustomer(debtor);
  const stopSecondTouch = (next: MouseEvent) => isSecondTouch(next) && next.stopPropagation();
  findById(WINDOW_ID)?.addEventListener('click', stopSecondTouch, { capture: true, once: true });
}

export function selectDebtCustomer(customer: Debtor): void {
  debtorList.endSearch();
  resetPaymentScanGuard();
  showRepaymentStep(customer);
}

export function backToCustomerSelect(): void {
  window.tellRepaymentSent?.();
  showRepaymentStep(null);
}

function showRepaymentStep(debtor: Debtor | null): void {
  nextStep();
  dropFocus();
  fillRepaymentForm(debtor);
  setShown('debtPaymentList', !debtor);
  setShown('debtPaymentForm', Boolean(debtor));
  findById(WINDOW_ID)?.classList.toggle('sheet', !debtor);
  findById(WINDOW_ID)?.classList.toggle('docked', Boolean(debtor));
  updateBusyState();
}

export const isRepaymentBeingRecorded = (id: number) => recordingFromForm.has(id);

export async function runRecording<Result>(
  id: number,
  record: () => Promise<Result>,
  isFromForm = true,
): Promise<Result> {
  recordingFromForm.set(id, isFromForm);
  updateBusyState();
  try {
    return await record();
  } finally {
    // After a refusal the next digit starts a new amount. Otherwise 500 and then 300 would become 500 300.
    if (isFormBeingRecorded() && !numberOriginOf(AMOUNT_FIELD)) setNumberOrigin(AMOUNT_FIELD);
    recordingFromForm.delete(id);
    updateBusyState();
  }
}

function updateBusyState(): void {
  const form = readRepaymentForm();
  const button = findById<HTMLButtonElement>('debtPaymentConfirmBtn')!;
  button.disabled = form !== null && recordingFromForm.has(form.id);
  button.title = button.disabled ? WAIT_TEXT : '';
  for (const part of document.querySelectorAll<HTMLElement>('.repay-choice'))
    part.inert = isFormBeingRecorded();
}

/** This customer's debt has changed. Load it again, because the old amount must not be paid once more. */
export async function refreshDebt(id: number): Promise<void> {
  if (!isWindowOpen(WINDOW_ID)) return;
  const isInForm = readRepaymentForm()?.id === id;
  if (isInForm) showRepaymentStep(null);
  const isUntouched = nextStep();
  const debtor = (await debtorList.reload())?.find((row) => row.id === id);
  if (isInForm && debtor && isUntouched()) selectDebtCustomer(debtor);
}
