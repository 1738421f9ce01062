/** The repayment window in its two steps: the list of debtors, and the form of one. */
import { make } from '../../../../lib/elements.ts';
import { tengeNodes } from '../../../lib/amounts.ts';
import { find, setShown } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { markOwn, ownOf, SHORTEST_BARCODE } from '../../../lib/own-number.ts';
import { sayWhy } from '../../../lib/say-why.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { showReceiptTotal } from '../../pos-cart/index.ts';
import { defineWindow, isSecondTouch, resetPaymentScanGuard, tellIgnored } from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../../pos-sync/index.ts';
import { type Debtor, lessUnsentRepayments } from '../customers.ts';
import { nameOf, phoneOf } from '../parts.ts';
import { createSheet, type Picked } from '../sheet.ts';
import { amountField, fillForm, readForm } from './form.ts';

export const WAIT_TEXT = 'Погашение записывается — дождитесь ответа';
const WINDOW = 'debtPaymentModal';
const AMOUNT = 'debtPaymentAmount';
const step = latestOnly();
/** The customers whose repayment is being recorded, and whether from the form. It stops nobody else's. */
const recording = new Map<number, boolean>();
/** What she sees must stay what she has sent: the notice speaks of it. */
const isFormSent = () => recording.get(readForm()?.id ?? 0) === true;

defineWindow(WINDOW, {
  close: closeDebtPaymentModal,
  enter() {
    if (readForm()) window.confirmDebtPayment?.();
  },
  get number() {
    return readForm() && !isFormSent() ? amountField : undefined;
  },
  get scan() {
    return wayOfCodes();
  },
  get serial() {
    return wayOfCodes();
  },
});

/** Also for what a hand types then. */
const wayOfCodes = () => (isFormSent() ? tellWhileSent : 'ignored');

function tellWhileSent(code: string): void {
  if (code.length < SHORTEST_BARCODE) sayWhy(WAIT_TEXT);
  else tellIgnored(code);
}

export const debtors = createSheet<Debtor>({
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
  withUnsent: lessUnsentRepayments,
  tile: (debtor) =>
    make(
      'button',
      {
        type: 'button',
        className: 'customer-tile debtor',
        onclick: (click: MouseEvent) => touchDebtor(debtor, click),
      },
      make('span', {}, nameOf(debtor), make('small', {}, ...phoneOf(debtor))),
      make(
        'span',
        { className: 'customer-sum' },
        'Долг: ',
        make('b', {}, ...tengeNodes(debtor.current_debt)),
      ),
    ),
});

export const loadDebtPaymentCustomers = debtors.load;
export const onDebtCustomerSearch = debtors.onInput;
export const onDebtCustomerSearchKeydown = debtors.onKeydown;
export const clearDebtCustomerSearch = debtors.clear;

export async function openDebtPaymentModal(picked?: Picked): Promise<void> {
  closeExtraFunctionsModal();
  showStep(null);
  showWindow(WINDOW);
  await debtors.start(picked);
}

export function closeDebtPaymentModal(): void {
  window.tellRepaymentSent?.();
  debtors.leave();
  if (readForm()) showReceiptTotal();
  showStep(null);
  showWindow(WINDOW, false);
}

/** A double touch must neither choose who comes up under the finger, nor press a key of his form. */
function touchDebtor(debtor: Debtor, click: MouseEvent): void {
  if (isSecondTouch(click)) return;
  selectDebtCustomer(debtor);
  const swallow = (next: MouseEvent) => isSecondTouch(next) && next.stopPropagation();
  find(WINDOW)?.addEventListener('click', swallow, { capture: true, once: true });
}

export function selectDebtCustomer(customer: Debtor): void {
  debtors.leave();
  resetPaymentScanGuard();
  showStep(customer);
}

export function backToCustomerSelect(): void {
  window.tellRepaymentSent?.();
  showStep(null);
}

function showStep(debtor: Debtor | null): void {
  step();
  dropFocus();
  fillForm(debtor);
  setShown('debtPaymentList', !debtor);
  setShown('debtPaymentForm', Boolean(debtor));
  find(WINDOW)?.classList.toggle('sheet', !debtor);
  find(WINDOW)?.classList.toggle('docked', Boolean(debtor));
  drawBusy();
}

export const isRecording = (id: number) => recording.has(id);

export async function whileRecording<Result>(
  id: number,
  record: () => Promise<Result>,
  isFromForm = true,
): Promise<Result> {
  recording.set(id, isFromForm);
  drawBusy();
  try {
    return await record();
  } finally {
    // Refused, it is typed anew: 500, then 300, is no 500 300.
    if (isFormSent() && !ownOf(AMOUNT)) markOwn(AMOUNT);
    recording.delete(id);
    drawBusy();
  }
}

function drawBusy(): void {
  const form = readForm();
  const button = find<HTMLButtonElement>('debtPaymentConfirmBtn')!;
  button.disabled = form !== null && recording.has(form.id);
  button.title = button.disabled ? WAIT_TEXT : '';
  for (const part of document.querySelectorAll<HTMLElement>('.repay-choice')) part.inert = isFormSent();
}

/** This customer's debt has changed under the open window: the sum that it shows must not be paid once more. */
export async function renewDebt(id: number): Promise<void> {
  if (!isOpen(WINDOW)) return;
  const isHis = readForm()?.id === id;
  if (isHis) showStep(null);
  const isUntouched = step();
  const debtor = (await debtors.reload())?.find((row) => row.id === id);
  if (isHis && debtor && isUntouched()) selectDebtCustomer(debtor);
}
