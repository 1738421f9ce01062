/** The window in which the cashier puts money into the drawer or takes money out during the shift. */

import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { shopRules } from '../../../lib/context.ts';
import { findById, isVisible, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatTime } from '../../../lib/format.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { setNumberOrigin } from '../../../lib/number-origin.ts';
import { SIGNED_OUT } from '../../../lib/reply.ts';
import { askServer } from '../../../lib/server.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { _terminalConfirm, endToasts, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { checkCurrentShift } from '../check-shift.ts';
import { uploadMoneyRecords } from '../close/unsent-records.ts';
import { refuseWithoutServer } from '../refuse-without-server.ts';
import { fetchShiftOperations, type ShiftOperation } from '../shift-requests.ts';
import { amountInField, amountNumberField, applyKeyToField, groupDigits } from '../typed-amount.ts';
import { chosenPurpose, loadPaymentPurposes, populatePurposeSelect } from './purposes.ts';

const CASH_TIMEOUT_MS = 15_000;
/**
 * Shown when the server calls the operation a repeat, and the list of operations does not prove that it is
 * new. Either the list did not load, or the server writes comments differently.
 */
const ALREADY_BOOKED_TEXT =
  'Такая операция уже записана. Посмотрите в списке; если нужна ещё одна, измените комментарий';

let _cashOpsMode: 'in' | 'out' = 'in';
let _submittingCashOps = false;
/** True when the server has just sent the sum in the drawer. Otherwise the sum may be as old as the page. */
let isDrawerKnown = false;
/**
 * The last list of operations that has loaded. If a newer one does not load, this list still shows which
 * comments are used.
 */
let lastList: { shift?: number; operations: ShiftOperation[] | null } = { operations: null };
/** A late answer must not close the window after it was opened again. */
const nextOpening = createLatestTracker();
const nextListLoad = createLatestTracker();

export const isCashMoving = () => _submittingCashOps;

// There is no `enter` here, because no key of the keyboard may move cash.
defineWindow('cashOpsModal', {
  close: closeCashOpsModal,
  number: amountNumberField('cashOpsAmount', cashOpsNumpad),
  scan: 'ignored',
  tab() {
    setNumberOrigin('cashOpsAmount', 'short');
    findById('cashOpsComment')?.focus();
  },
});

/** The server's own page calls this to decide whether it shows the button of this window. */
export function _isCashOpsAllowed(): boolean {
  return Boolean(shopRules().pos_allow_cash_operations);
}

async function refuseCashOperation(): Promise<boolean> {
  if (await refuseWithoutServer('cash')) return true;
  if (!currentShift) showToast('Откройте смену', 'warning');
  return !currentShift;
}

export async function openCashOpsModal(): Promise<void> {
  if (!findById('cashOpsModal') || (await refuseCashOperation())) return;
  window.closeExtraFunctionsModal?.();
  setInputText('cashOpsAmount', '');
  setInputText('cashOpsComment', '');
  setCashOpsMode('in');
  showDrawerLoading();
  setWindowOpen('cashOpsModal');
  nextOpening();
  if (paymentPurposes.length === 0) await loadPaymentPurposes();
  populatePurposeSelect('cashOpsPurpose');
  await uploadMoneyRecords();
  await refreshDrawer();
}

/**
 * Reads the sum in the drawer and the list of operations from the server. This also shows the result of a
 * request whose answer was lost.
 */
async function refreshDrawer(): Promise<void> {
  showDrawerLoading();
  const shiftBefore = currentShift;
  await checkCurrentShift();
  if (!isWindowOpen('cashOpsModal')) return;
  isDrawerKnown = currentShift !== shiftBefore;
  _updateCashOpsDrawer();
  await loadShiftOperationsHistory();
}

/** Hides the old sum and the old list, because they lack the newest operation. */
function showDrawerLoading(): void {
  isDrawerKnown = false;
  _updateCashOpsDrawer();
  findById('shiftOperationsHistory')?.replaceChildren('Загрузка…');
}

export function closeCashOpsModal(): void {
  dropFocus();
  if (isVisible(findById('virtualKeyboard'))) window.closeVirtualKeyboard?.();
  setWindowOpen('cashOpsModal', false);
}

function setInputText(id: string, text: string): void {
  const field = findById<HTMLInputElement>(id);
  if (field) field.value = text;
}

function _updateCashOpsDrawer(): void {
  setText('cashOpsDrawer', isDrawerKnown ? formatTenge(currentShift?.expected_cash) : '—');
}

export function setCashOpsMode(mode: 'in' | 'out'): void {
  _cashOpsMode = mode === 'out' ? 'out' : 'in';
  const modal = findById('cashOpsModal');
  if (modal) modal.dataset.mode = _cashOpsMode;
  findById('cashOpsModeIn')?.classList.toggle('active', _cashOpsMode === 'in');
  findById('cashOpsModeOut')?.classList.toggle('active', _cashOpsMode === 'out');
  if (!_submittingCashOps) updateSubmitLabel();
  dropFocus();
}

function updateSubmitLabel(): void {
  setText('cashOpsSubmitBtn', _cashOpsMode === 'in' ? 'Внести' : 'Изъять');
}

export function cashOpsNumpad(key: string): void {
  const digits = applyKeyToField('cashOpsAmount', key);
  setInputText('cashOpsAmount', Number(digits) ? groupDigits(digits) : '');
}

function _cashOpsAmountValue(): number {
  return amountInField('cashOpsAmount');
}

export async function submitCashOps(): Promise<void> {
  if (_submittingCashOps || (await refuseCashOperation())) return;
  const amount = _cashOpsAmountValue();
  if (amount === 0) {
    showToast('Введите сумму', 'warning');
    return;
  }
  _submittingCashOps = true;
  _setShiftBtnBusy('cashOpsSubmitBtn', 'Подождите…');
  try {
    await sendCashOperation(_cashOpsMode, amount);
  } finally {
    _submittingCashOps = false;
    _restoreShiftBtn('cashOpsSubmitBtn');
    // The cashier may have switched between "Внести" and "Изъять" meanwhile.
    updateSubmitLabel();
  }
}

function refuseTooLargeWithdrawal(amount: number): boolean {
  const drawerCash = Math.floor(currentShift?.expected_cash || 0);
  if (amount <= drawerCash) return false;
  const text = isDrawerKnown
    ? `В кассе по расчёту ${formatTenge(drawerCash)} — изъять ${formatTenge(amount)} нельзя`
    : 'Сколько сейчас в кассе, пока неизвестно. Повторите чуть позже';
  showToast(text, 'warning', 5000);
  if (!isDrawerKnown) refreshDrawer();
  return true;
}

const operationText = (mode: 'in' | 'out', amount: number) =>
  `${mode === 'in' ? 'Внесение' : 'Изъятие'} ${formatTenge(amount)}`;

/**
 * If the shift already has an equal operation, or if the list of operations did not load, the till asks
 * before it books this one. Only the cashier knows whether it is a new operation.
 */
async function confirmCashOperation(
  mode: 'in' | 'out',
  amount: number,
  earlierTimes: string[],
  isListLoaded: boolean,
) {
  const operationName = operationText(mode, amount);
  const repeatQuestion = `${operationName} уже записано: ${earlierTimes.join(', ')}. Записать ещё одно?`;
  if (earlierTimes.length > 0 && !(await _terminalConfirm(repeatQuestion, 'Записать ещё одно'))) return false;
  // Check the drawer only after the question. An earlier attempt without an answer may have emptied it, and
  // the cashier must learn that first.
  if (mode === 'out' && refuseTooLargeWithdrawal(amount)) return false;
  const unknownListQuestion = `Список операций не загрузился: не видно, записано ли это уже. ${operationName} — записать сейчас?`;
  return isListLoaded || earlierTimes.length > 0 || _terminalConfirm(unknownListQuestion, 'Записать');
}

async function sendCashOperation(mode: 'in' | 'out', amount: number): Promise<void> {
  // Remove the notice about the last attempt. Otherwise the cashier would think that it is about this one.
  endToasts('cash');
  forgetLastSale();
  const purpose = chosenPurpose();
  const typedComment = findById<HTMLInputElement>('cashOpsComment')?.value.trim();
  // The server reads the purpose from the beginning of the comment.
  const commentWithNumber = (number: number) =>
    joinNonEmpty(': ', purpose?.name, joinNonEmpty(' ', typedComment, number > 1 && `(${number})`));
  const isSameWindow = nextOpening();
  const isListLoaded = await loadShiftOperationsHistory();
  const operations = lastKnownOperations();
  const { equal, comment } = findRepeatsAndFreeComment(operations, amount, commentWithNumber);
  const sameOperations = equal.filter(({ type }) => type === `cash_${mode}`);
  const earlierTimes = sameOperations.map(({ created_at }) => formatTime(created_at));
  if (!(await confirmCashOperation(mode, amount, earlierTimes, isListLoaded))) return;
  const reply = await askServer<{ duplicate: boolean; payment_number: string | number }>(
    `/api/shift/cash-${mode}`,
    { body: { amount, comment, purpose_id: purpose?.id ?? null }, timeoutMs: CASH_TIMEOUT_MS },
  );
  const { answer } = reply;
  // `duplicate` may only mean that the browser has sent the request twice by itself. Then the operation is
  // new: the reloaded list contains it, and the earlier list did not.
  if (answer.duplicate) await loadShiftOperationsHistory();
  const isNew =
    isListLoaded &&
    findRepeatsAndFreeComment(lastKnownOperations(), amount, commentWithNumber).comment !== comment;
  const isUnclear = answer.duplicate && !isNew;
  if (answer.success && !isUnclear && isSameWindow()) closeCashOpsModal();
  refreshDrawer();
  const noAnswerText = `${answer.error || 'Ответа нет'}, но ${operationText(mode, amount)} могло записаться. Повторите, ничего не меняя: касса сначала проверит`;
  if (reply.signedOut) showToast(SIGNED_OUT, 'error', 8000, 'cash');
  // A server that reports an error of its own may have booked the operation before that.
  else if (reply.failure || reply.status >= 500) showToast(noAnswerText, 'error', 8000, 'cash');
  else if (!answer.success) showToast(answer.error || 'Ошибка', 'error', 6000);
  else if (isUnclear) showToast(ALREADY_BOOKED_TEXT, 'warning', 8000, 'cash');
  else {
    const number = answer.payment_number ? ` · ${answer.payment_number}` : '';
    const done = mode === 'out' ? 'Изъято' : 'Внесено';
    showToast(`${done} ${formatTenge(amount)}${number}`, 'success', 4000);
  }
}

const joinNonEmpty = (by: string, ...parts: unknown[]) => parts.filter(Boolean).join(by);

/**
 * Finds the operations with this amount and comment, and a numbered comment that none of them has. For some
 * minutes, the server takes an operation with the same amount and comment for a repeat, perhaps even if one
 * put money in and the other took it out.
 */
function findRepeatsAndFreeComment(
  list: ShiftOperation[] | null,
  amount: number,
  commentWithNumber: (number: number) => string,
) {
  const equal: ShiftOperation[] = [];
  for (let number = 1; ; number++) {
    const comment = commentWithNumber(number);
    const found = list?.filter(
      (operation) => Number(operation.amount) === amount && (operation.comment ?? '') === comment,
    );
    if (!found?.length) return { equal, comment };
    equal.push(...found);
  }
}

const lastKnownOperations = () => (lastList.shift === currentShift?.id ? lastList.operations : null);

/** Shows the list of operations. Returns whether it has loaded. */
async function loadShiftOperationsHistory(): Promise<boolean> {
  const isLatest = nextListLoad();
  const operations = await fetchShiftOperations();
  if (operations) lastList = { shift: currentShift?.id, operations };
  // Show the newest operation first, whatever order the server uses.
  const rows = operations
    ?.toSorted((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))
    .map(operationRow);
  const text = rows ? 'Нет операций за смену' : 'Ошибка загрузки';
  if (isLatest()) findById('shiftOperationsHistory')?.replaceChildren(...(rows?.length ? rows : [text]));
  return operations !== null;
}

function operationRow({ type, comment, amount, created_at }: ShiftOperation): HTMLElement {
  const isIn = type === 'cash_in';
  return makeElement(
    'div',
    { className: `cash-op ${isIn ? 'cash_in' : 'cash_out'}` },
    makeElement('b', {}, isIn ? 'Внесение' : 'Изъятие'),
    makeElement('span', { className: 'cash-op-comment' }, comment ?? ''),
    makeElement('time', {}, formatTime(created_at)),
    makeElement('b', { className: 'cash-op-amount' }, `${isIn ? '+' : '-'}${formatTenge(amount)}`),
  );
}
