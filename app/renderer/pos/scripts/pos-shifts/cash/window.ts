/** Money put into the drawer or taken out of it during the shift. */

import { make } from '../../../../lib/elements.ts';
import { tenge } from '../../../lib/amounts.ts';
import { find, isVisible, setText } from '../../../lib/dom.ts';
import { fieldText } from '../../../lib/fields.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatTime } from '../../../lib/format.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { isUnanswered } from '../../../lib/reply.ts';
import { askServer } from '../../../lib/server.ts';
import { readJson, writeJson } from '../../../lib/storage.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { _terminalConfirm, endToasts, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { checkCurrentShift } from '../check.ts';
import { sendMoney } from '../close/unsent.ts';
import { isRefusedWithoutServer } from '../gates.ts';
import { fetchOperations, type ShiftOperation } from '../server.ts';
import { amountField, amountIn, groupDigits, typeAmount } from '../typed-amount.ts';
import { chosenPurpose, loadPaymentPurposes, populatePurposeSelect } from './purposes.ts';

const CASH_TIMEOUT_MS = 15_000;
const LIST_TIMEOUT_MS = 5000;
const MOST_ALIKE = 9;
const REPEATED = 'Эта операция уже была проведена. Если это другая, оформите её ещё раз';
/** The connection may have sent it twice by itself: who then pressed again would book it once more. */
const UNCLEAR = 'Такая операция уже записана. Посмотрите в списке, прежде чем оформлять ещё одну';
const UNANSWERED =
  'Ответа нет, но операция могла записаться. Нажмите ещё раз, ничего не меняя: касса сначала проверит';

let _cashOpsMode: 'in' | 'out' = 'in';
let _submittingCashOps = false;
/** Without the shop's answer the sum may be as old as the page. */
let isDrawerKnown = false;
let operations: ShiftOperation[] | null = null;
/**
 * Movements without an answer, also of the page before: each may be booked, and the shop takes the same for a repeat
 * during two minutes only. With how many were alike before, where that was known: two may both be meant.
 */
const IN_DOUBT = 'posCashInDoubt';
const inDoubt: Record<string, number | null> = readJson(IN_DOUBT) ?? {};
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
  isDrawerKnown = false;
  operations = null;
  _updateCashOpsDrawer();
  showWindow('cashOpsModal');
  nextOpening();
  if (paymentPurposes.length === 0) await loadPaymentPurposes();
  populatePurposeSelect('cashOpsPurpose');
  await sendMoney();
  await showDrawer();
}

/** What the shop has by now: the sum and the list, also after an answer that was lost. */
async function showDrawer(): Promise<void> {
  const before = currentShift;
  await checkCurrentShift();
  if (!isOpen('cashOpsModal')) return;
  isDrawerKnown = currentShift !== before;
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
  const digits = typeAmount(fieldText('cashOpsAmount'), key);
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

async function send(mode: 'in' | 'out', amount: number): Promise<void> {
  // Who did as it says once more would book another one.
  endToasts('cash');
  const purpose = chosenPurpose();
  const own = find<HTMLInputElement>('cashOpsComment')?.value.trim();
  const alike = Array.from({ length: MOST_ALIKE }, (_, at) => {
    const numbered = [own, at > 0 && `(${at + 1})`].filter(Boolean).join(' ');
    // The server reads the purpose from the beginning of the comment.
    return { type: `cash_${mode}`, amount, comment: [purpose?.name, numbered].filter(Boolean).join(': ') };
  });
  const isSameWindow = nextOpening();
  // It goes first, whatever its number: under another one the same money would be booked once more.
  const doubted = alike.find((one) => nameOf(one) in inDoubt);
  if (doubted && !(await maySendAgain(nameOf(doubted), () => isSameWindow() && isOpen('cashOpsModal'))))
    return;
  // Only now: the first try may have emptied the drawer.
  if (mode === 'out' && isTooMuch(amount)) return;
  forgetLastSale();
  const known = operations;
  if (!doubted) await loadShiftOperationsHistory();
  operations ??= known;
  const rest = alike.slice(doubted ? alike.indexOf(doubted) : 0);
  let reply = await book(rest.shift()!, purpose?.id);
  while (reply.isBooked === false && rest.length > 0) reply = await book(rest.shift()!, purpose?.id);
  const { answer, isBooked } = reply;
  if (answer.success && isSameWindow()) closeCashOpsModal();
  showDrawer();
  if (isUnanswered(reply)) showToast(UNANSWERED, 'error', 8000, 'cash');
  else if (!answer.success) showToast(answer.error || 'Ошибка', 'error', 6000);
  else if (answer.duplicate && !isBooked) showToast(UNCLEAR, 'warning', 6000);
  else {
    const number = answer.payment_number ? ` · ${answer.payment_number}` : '';
    const done = mode === 'out' ? 'Изъято' : 'Внесено';
    showToast(`${done} ${tenge(amount)}${number}`, 'success', 4000);
  }
}

/**
 * The shop books no movement that equals one of the last minutes. Whether that was this very one, sent twice, only its list
 * can tell: another one is not booked yet, and goes under the next number.
 */
async function book({ type, amount, comment }: ShiftOperation, purpose_id: number | null = null) {
  const movement = nameOf({ type, amount, comment });
  const isRepeat = movement in inDoubt;
  if (!isRepeat) inDoubt[movement] = countAlike(movement) ?? null;
  const before = inDoubt[movement];
  writeJson(IN_DOUBT, inDoubt);
  const reply = await askServer<{ duplicate: boolean; payment_number: string | number }>(
    `/api/shift/${type.replace('_', '-')}`,
    { body: { amount, comment, purpose_id }, timeoutMs: CASH_TIMEOUT_MS },
  );
  const { success, duplicate } = reply.answer;
  // A no to the repeat tells nothing of the first try.
  if (success || (!isRepeat && !isUnanswered(reply))) settle(movement);
  if (duplicate) await loadShiftOperationsHistory();
  // It may take what goes out for what came in. What it writes in its own way is in no list, which tells nothing then.
  const isListed = operations?.some((one) => nameOf({ ...one, type }) === movement);
  const isKnown = duplicate && isListed && before !== null;
  return { ...reply, isBooked: isKnown ? countAlike(movement) !== before : undefined };
}

const nameOf = ({ type, amount, comment }: ShiftOperation) =>
  [currentShift?.id, type, amount, comment].join('|');

const countAlike = (movement: string) => operations?.filter((one) => nameOf(one) === movement).length;

function settle(movement: string): void {
  delete inDoubt[movement];
  writeJson(IN_DOUBT, inDoubt);
}

/** Never once she has closed the window. Where the list can't tell, she decides. */
async function maySendAgain(movement: string, isWanted: () => boolean): Promise<boolean> {
  await loadShiftOperationsHistory();
  const alike = countAlike(movement);
  const before = inDoubt[movement];
  if (!isWanted() || alike === 0 || alike === before) return isWanted();
  if (alike !== undefined && before !== null) {
    settle(movement);
    closeCashOpsModal();
    showToast(REPEATED, 'warning', 6000);
    return false;
  }
  const text = operations
    ? 'Такая операция за смену уже есть — возможно, это она. Записать ещё одну?'
    : 'Сервер не отвечает, а эта операция могла уже записаться. Лучше повторить её позже';
  return (await _terminalConfirm(text, 'Записать ещё раз')) && isWanted();
}

async function loadShiftOperationsHistory(): Promise<void> {
  const list = find('shiftOperationsHistory');
  if (!list || !currentShift) return;
  operations = await fetchOperations(LIST_TIMEOUT_MS);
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
