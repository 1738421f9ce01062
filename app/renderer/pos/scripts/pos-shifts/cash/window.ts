/** Money put into the drawer or taken out of it during the shift. */

import { make } from '../../../../lib/elements.ts';
import { tenge } from '../../../lib/amounts.ts';
import { find, isVisible, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatTime } from '../../../lib/format.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { markOwn } from '../../../lib/own-number.ts';
import { askServer } from '../../../lib/server.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { _terminalConfirm, endToasts, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { checkCurrentShift } from '../check.ts';
import { sendMoney } from '../close/unsent.ts';
import { isRefusedWithoutServer } from '../gates.ts';
import { fetchOperations, type ShiftOperation } from '../server.ts';
import { amountField, amountIn, groupDigits, typeInto } from '../typed-amount.ts';
import { chosenPurpose, loadPaymentPurposes, populatePurposeSelect } from './purposes.ts';

const CASH_TIMEOUT_MS = 15_000;
const LIST_TIMEOUT_MS = 5000;
/** By a shop that writes comments in its own way, or while its list was missing. */
const UNCLEAR = 'Такая операция уже записана. Посмотрите в списке; если нужна ещё одна, измените комментарий';

let _cashOpsMode: 'in' | 'out' = 'in';
let _submittingCashOps = false;
/** Without the shop's answer the sum may be as old as the page. */
let isDrawerKnown = false;
/** Where a new list doesn't come, the one before still tells which comments are taken. */
let known: { shift?: number; operations: ShiftOperation[] | null } = { operations: null };
/** A late answer must not close the window that was opened since. */
const nextOpening = latestOnly();
const nextList = latestOnly();

export const isCashMoving = () => _submittingCashOps;

// No key moves cash: Enter has no meaning here.
defineWindow('cashOpsModal', {
  close: closeCashOpsModal,
  number: amountField('cashOpsAmount', cashOpsNumpad),
  scan: 'ignored',
  tab() {
    markOwn('cashOpsAmount', 'short');
    find('cashOpsComment')?.focus();
  },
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
  forgetDrawer();
  showWindow('cashOpsModal');
  nextOpening();
  if (paymentPurposes.length === 0) await loadPaymentPurposes();
  populatePurposeSelect('cashOpsPurpose');
  await sendMoney();
  await showDrawer();
}

/** What the shop has by now: the sum and the list, also after an answer that was lost. */
async function showDrawer(): Promise<void> {
  forgetDrawer();
  const before = currentShift;
  await checkCurrentShift();
  if (!isOpen('cashOpsModal')) return;
  isDrawerKnown = currentShift !== before;
  _updateCashOpsDrawer();
  await loadShiftOperationsHistory();
}

/** What stood there before lacks the newest movement. */
function forgetDrawer(): void {
  isDrawerKnown = false;
  _updateCashOpsDrawer();
  find('shiftOperationsHistory')?.replaceChildren('Загрузка…');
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
  setText('cashOpsDrawer', isDrawerKnown ? tenge(currentShift?.expected_cash) : '—');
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
  const digits = typeInto('cashOpsAmount', key);
  setField('cashOpsAmount', Number(digits) ? groupDigits(digits) : '');
}

function _cashOpsAmountValue(): number {
  return amountIn('cashOpsAmount');
}

export async function submitCashOps(): Promise<void> {
  if (_submittingCashOps || (await isRefused())) return;
  const amount = _cashOpsAmountValue();
  if (amount === 0) {
    showToast('Введите сумму', 'warning');
    return;
  }
  _submittingCashOps = true;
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

function isTooMuch(amount: number): boolean {
  const drawer = Math.floor(currentShift?.expected_cash || 0);
  if (amount <= drawer) return false;
  const text = isDrawerKnown
    ? `В кассе по расчёту ${tenge(drawer)} — изъять ${tenge(amount)} нельзя`
    : 'Сколько сейчас в кассе, пока неизвестно. Повторите чуть позже';
  showToast(text, 'warning', 5000);
  if (!isDrawerKnown) showDrawer();
  return true;
}

const nameOf = (mode: 'in' | 'out', amount: number) =>
  `${mode === 'in' ? 'Внесение' : 'Изъятие'} ${tenge(amount)}`;

/** Only she can tell whether an equal one is another, and whether a list that didn't come would have it. */
async function mayBook(mode: 'in' | 'out', amount: number, earlier: string[], isFresh: boolean) {
  const movement = nameOf(mode, amount);
  const again = `${movement} уже записано: ${earlier.join(', ')}. Записать ещё одно?`;
  if (earlier.length > 0 && !(await _terminalConfirm(again, 'Записать ещё одно'))) return false;
  // Only now: a try without an answer may have emptied the drawer.
  if (mode === 'out' && isTooMuch(amount)) return false;
  const blind = `Список операций не загрузился: не видно, записано ли это уже. ${movement} — записать сейчас?`;
  return isFresh || earlier.length > 0 || _terminalConfirm(blind, 'Записать');
}

async function send(mode: 'in' | 'out', amount: number): Promise<void> {
  // What it says of the try before would be taken for this one.
  endToasts('cash');
  forgetLastSale();
  const purpose = chosenPurpose();
  const own = find<HTMLInputElement>('cashOpsComment')?.value.trim();
  // The server reads the purpose from the beginning of the comment.
  const numbered = (number: number) =>
    joined(': ', purpose?.name, joined(' ', own, number > 1 && `(${number})`));
  const isSameWindow = nextOpening();
  const isFresh = await loadShiftOperationsHistory();
  const operations = knownOperations();
  const { equal, comment } = findEqual(operations, amount, numbered);
  const same = equal.filter(({ type }) => type === `cash_${mode}`);
  const earlier = same.map(({ created_at }) => formatTime(created_at));
  if (!(await mayBook(mode, amount, earlier, isFresh))) return;
  const reply = await askServer<{ duplicate: boolean; payment_number: string | number }>(
    `/api/shift/cash-${mode}`,
    { body: { amount, comment, purpose_id: purpose?.id ?? null }, timeoutMs: CASH_TIMEOUT_MS },
  );
  const { answer } = reply;
  // The connection may have sent it twice by itself: then the list has now what it lacked before.
  if (answer.duplicate) await loadShiftOperationsHistory();
  const isNew = isFresh && findEqual(knownOperations(), amount, numbered).comment !== comment;
  const isUnclear = answer.duplicate && !isNew;
  if (answer.success && !isUnclear && isSameWindow()) closeCashOpsModal();
  showDrawer();
  const unknown = `${answer.error || 'Ответа нет'}, но ${nameOf(mode, amount)} могло записаться. Повторите, ничего не меняя: касса сначала проверит`;
  // A server that has failed may have booked it before that.
  if (reply.failure || reply.status >= 500) showToast(unknown, 'error', 8000, 'cash');
  else if (!answer.success) showToast(answer.error || 'Ошибка', 'error', 6000);
  else if (isUnclear) showToast(UNCLEAR, 'warning', 8000, 'cash');
  else {
    const number = answer.payment_number ? ` · ${answer.payment_number}` : '';
    const done = mode === 'out' ? 'Изъято' : 'Внесено';
    showToast(`${done} ${tenge(amount)}${number}`, 'success', 4000);
  }
}

const joined = (by: string, ...parts: unknown[]) => parts.filter(Boolean).join(by);

/**
 * The shop takes an equal movement of the last minutes for a repeat, perhaps also one that went the other way: so each
 * gets the first comment that is free.
 */
function findEqual(list: ShiftOperation[] | null, amount: number, numbered: (number: number) => string) {
  const equal: ShiftOperation[] = [];
  for (let number = 1; ; number++) {
    const comment = numbered(number);
    const found = list?.filter((one) => Number(one.amount) === amount && (one.comment ?? '') === comment);
    if (!found?.length) return { equal, comment };
    equal.push(...found);
  }
}

const knownOperations = () => (known.shift === currentShift?.id ? known.operations : null);

/** Answers whether the list has come. */
async function loadShiftOperationsHistory(): Promise<boolean> {
  const isLatest = nextList();
  const operations = await fetchOperations(LIST_TIMEOUT_MS);
  if (operations) known = { shift: currentShift?.id, operations };
  // The newest is in sight, wherever the shop has it.
  const rows = operations
    ?.toSorted((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))
    .map(operationRow);
  const text = rows ? 'Нет операций за смену' : 'Ошибка загрузки';
  if (isLatest()) find('shiftOperationsHistory')?.replaceChildren(...(rows?.length ? rows : [text]));
  return operations !== null;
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
