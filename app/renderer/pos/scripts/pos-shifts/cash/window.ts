/** Money put into the drawer or taken out of it during the shift. */

import { make } from '../../../../lib/elements.ts';
import { tenge } from '../../../lib/amounts.ts';
import { find, isVisible, setText } from '../../../lib/dom.ts';
import { fieldText } from '../../../lib/fields.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatTime } from '../../../lib/format.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { askServer } from '../../../lib/server.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { checkCurrentShift } from '../check.ts';
import { isRefusedWithoutServer } from '../gates.ts';
import { fetchOperations, type ShiftOperation } from '../server.ts';
import { amountField, amountIn, groupDigits, typeAmount } from '../typed-amount.ts';
import { chosenPurpose, loadPaymentPurposes, populatePurposeSelect } from './purposes.ts';

const CASH_TIMEOUT_MS = 15_000;

let _cashOpsMode: 'in' | 'out' = 'in';
let _submittingCashOps = false;
/** A late answer must not close the window that was opened since. */
const nextOpening = latestOnly();

export const isCashMoving = () => _submittingCashOps;

// No key moves cash: Enter has no meaning here.
defineWindow('cashOpsModal', {
  close: closeCashOpsModal,
  number: amountField('cashOpsAmount', cashOpsNumpad),
  scan: 'ignored',
});

async function isRefused(): Promise<boolean> {
  if (await isRefusedWithoutServer('cash')) return true;
  if (!currentShift) showToast('Откройте смену', 'warning');
  return !currentShift;
}

export async function openCashOpsModal(): Promise<void> {
  if (!find('cashOpsModal') || (await isRefused())) return;
  window.closeExtraFunctionsModal?.();
  setField('cashOpsAmount', '');
  setField('cashOpsComment', '');
  setCashOpsMode('in');
  _updateCashOpsDrawer();
  showWindow('cashOpsModal');
  nextOpening();
  if (paymentPurposes.length === 0) await loadPaymentPurposes();
  populatePurposeSelect('cashOpsPurpose');
  await showDrawer();
}

/** What the shop has by now: the sum and the list, also after an answer that was lost. */
async function showDrawer(): Promise<void> {
  await checkCurrentShift();
  if (!isOpen('cashOpsModal')) return;
  _updateCashOpsDrawer();
  await loadShiftOperationsHistory();
}

export function closeCashOpsModal(): void {
  dropFocus();
  if (isVisible(find('virtualKeyboard'))) window.closeVirtualKeyboard?.();
  showWindow('cashOpsModal', false);
}

function setField(id: string, text: string): void {
  const field = find<HTMLInputElement>(id);
  if (field) field.value = text;
}

function _updateCashOpsDrawer(): void {
  setText('cashOpsDrawer', tenge(currentShift?.expected_cash));
}

export function setCashOpsMode(mode: 'in' | 'out'): void {
  _cashOpsMode = mode === 'out' ? 'out' : 'in';
  const modal = find('cashOpsModal');
  if (modal) modal.dataset.mode = _cashOpsMode;
  find('cashOpsModeIn')?.classList.toggle('active', _cashOpsMode === 'in');
  find('cashOpsModeOut')?.classList.toggle('active', _cashOpsMode === 'out');
  if (!_submittingCashOps) labelSubmit();
  dropFocus();
}

function labelSubmit(): void {
  setText('cashOpsSubmitBtn', _cashOpsMode === 'in' ? 'Внести' : 'Изъять');
}

export function cashOpsNumpad(key: string): void {
  const digits = typeAmount(fieldText('cashOpsAmount'), key);
  setField('cashOpsAmount', Number(digits) ? groupDigits(digits) : '');
}

function _cashOpsAmountValue(): number {
  return amountIn('cashOpsAmount');
}

export async function submitCashOps(): Promise<void> {
  if (_submittingCashOps || (await isRefused())) return;
  const amount = _cashOpsAmountValue();
  const drawer = Math.floor(currentShift?.expected_cash || 0);
  if (amount === 0) {
    showToast('Введите сумму', 'warning');
    return;
  }
  if (_cashOpsMode === 'out' && amount > drawer) {
    const text = `В кассе по расчёту ${tenge(drawer)} — изъять ${tenge(amount)} нельзя`;
    showToast(text, 'warning', 5000);
    return;
  }
  _submittingCashOps = true;
  forgetLastSale();
  _setShiftBtnBusy('cashOpsSubmitBtn', 'Подождите…');
  try {
    await send(_cashOpsMode, amount);
  } finally {
    _submittingCashOps = false;
    _restoreShiftBtn('cashOpsSubmitBtn');
    // The other way may have been chosen meanwhile.
    labelSubmit();
  }
}

async function send(mode: 'in' | 'out', amount: number): Promise<void> {
  const purpose = chosenPurpose();
  // The server reads the purpose from the beginning of the comment.
  const comment = [purpose?.name, find<HTMLInputElement>('cashOpsComment')?.value.trim()]
    .filter(Boolean)
    .join(': ');
  const isSameWindow = nextOpening();
  const { answer, failure } = await askServer<{ duplicate: boolean; payment_number: string | number }>(
    `/api/shift/cash-${mode}`,
    { body: { amount, comment, purpose_id: purpose?.id ?? null }, timeoutMs: CASH_TIMEOUT_MS },
  );
  if (answer.success && isSameWindow()) closeCashOpsModal();
  showDrawer();
  if (failure) showToast('Ошибка сервера', 'error');
  else if (!answer.success) showToast(answer.error || 'Ошибка', 'error', 6000);
  else if (answer.duplicate) showToast('Эта операция уже была проведена');
  else {
    const number = answer.payment_number ? ` · ${answer.payment_number}` : '';
    const done = mode === 'out' ? 'Изъято' : 'Внесено';
    showToast(`${done} ${tenge(amount)}${number}`, 'success', 4000);
  }
}

async function loadShiftOperationsHistory(): Promise<void> {
  const list = find('shiftOperationsHistory');
  if (!list || !currentShift) return;
  const operations = await fetchOperations();
  if (operations?.length) list.replaceChildren(...operations.map(operationRow));
  else list.replaceChildren(operations ? 'Нет операций за смену' : 'Ошибка загрузки');
}

function operationRow({ type, comment, amount, created_at }: ShiftOperation): HTMLElement {
  const isIn = type === 'cash_in';
  return make(
    'div',
    { className: `cash-op ${isIn ? 'cash_in' : 'cash_out'}` },
    make('b', {}, isIn ? 'Внесение' : 'Изъятие'),
    make('span', { className: 'cash-op-comment' }, comment ?? ''),
    make('time', {}, formatTime(created_at)),
    make('b', { className: 'cash-op-amount' }, `${isIn ? '+' : '-'}${tenge(amount)}`),
  );
}
