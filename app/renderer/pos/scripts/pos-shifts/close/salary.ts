/** The salary leaves the drawer before it is counted; once a shift. */

import { cashier } from '../../../lib/context.ts';
import { find, isVisible, setShown } from '../../../lib/dom.ts';
import { formatNumber } from '../../../lib/format.ts';
import { take } from '../../../lib/keys.ts';
import { askServer } from '../../../lib/server.ts';
import { isOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { checkCurrentShift } from '../check.ts';
import { fetchOperations } from '../server.ts';
import { amountIn, groupDigits, mayTakeKey, numpadKey, typeAmount } from '../typed-amount.ts';
import { closeShift } from './close.ts';
import { _isAutoClosingCash, goToShiftStep } from './wizard.ts';

/** How a salary is known among the other money taken out. */
const SALARY = 'Заработная плата';
/** Above this it looks like the money of the whole drawer. */
const BIG_SALARY = 30_000;
const SALARY_TIMEOUT_MS = 15_000;

let _submittingSalary = false;

/** The amount of an earlier salary of this shift. If the list fails, the server refuses a second one. */
export async function findTakenSalary(): Promise<number | null> {
  const operations = await fetchOperations();
  const taken = operations?.find(({ type, comment }) => type === 'cash_out' && comment?.includes(SALARY));
  return taken ? taken.amount : null;
}

export function _applySalaryTakenUI(taken: boolean, amount: number): void {
  for (const id of ['salaryAlreadyTakenWarning', 'shiftButtonsSalaryTaken']) setShown(id, taken);
  for (const id of ['salaryInputForm', 'salaryNumpad', 'shiftButtonsSalary']) setShown(id, !taken);
  setShown('shiftButtonsCount', false);
  const shown = document.querySelector('.salary-taken-amount');
  if (shown) shown.textContent = formatNumber(amount || 0);
}

function showSalary(digits: string): void {
  const field = find<HTMLInputElement>('salaryAmountInput');
  if (field) field.value = groupDigits(digits);
  _updateSalaryBigWarn(digits);
}

export function resetSalary(): void {
  showSalary('');
  selectSalaryInput();
}

export function salaryNumpadPress(key: string): void {
  showSalary(typeAmount(find<HTMLInputElement>('salaryAmountInput')?.value ?? '', key));
}

/** Nobody else may get these digits: as a barcode, a typed salary becomes a new product. */
export function watchSalaryKeys(): void {
  document.addEventListener('keydown', salaryKey, { capture: true });
}

function salaryKey(event: KeyboardEvent): void {
  const key = numpadKey(event.key);
  if (!key || !mayTakeKey(event, 'closeShiftModal') || !isVisible(find('salaryNumpad'))) return;
  take(event);
  salaryNumpadPress(key);
}

export function selectSalaryInput(): void {
  find('salaryAmountInput')?.classList.add('active-input');
}

export function _updateSalaryBigWarn(raw: string): void {
  setShown('salaryBigWarn', Number(raw.replace(/\s/g, '')) > BIG_SALARY);
}

/** Not while a salary is being booked: the shift must not close ahead of it. */
export function skipSalaryStep(): void {
  if (!_submittingSalary) goOn();
}

function goOn(): void {
  if (!_isAutoClosingCash()) {
    goToShiftStep(2);
    return;
  }
  // Here the cashier sees the close at work, and can repeat it without a second salary.
  goToShiftStep('confirm');
  closeShift();
}

export async function submitSalaryAndNext(): Promise<void> {
  if (_submittingSalary) return;
  const amount = amountIn('salaryAmountInput');
  if (amount <= 0) {
    goOn();
    return;
  }
  _submittingSalary = true;
  _setShiftBtnBusy('salaryNextBtn', 'Подождите…');
  try {
    await takeSalary(amount);
  } finally {
    _submittingSalary = false;
    _restoreShiftBtn('salaryNextBtn');
  }
}

async function takeSalary(amount: number): Promise<void> {
  const user = cashier();
  const comment = `${SALARY}: ЗП ${user?.full_name || user?.username || ''}`;
  const { answer, failure } = await askServer<{
    duplicate: boolean;
    salary_already_taken: boolean;
    existing_amount: number;
  }>('/api/shift/cash-out', { body: { amount, comment, salary_step: true }, timeoutMs: SALARY_TIMEOUT_MS });
  if (failure) showToast('Ошибка сервера', 'error');
  else if (answer.success) {
    showToast(answer.duplicate ? 'Зарплата уже была проведена' : `Зарплата ${formatNumber(amount)} ₸ изъята`);
    checkCurrentShift();
    // Who left the wizard meanwhile does not hand in the shift.
    if (isOpen('closeShiftModal')) goOn();
  } else if (answer.salary_already_taken) {
    _applySalaryTakenUI(true, answer.existing_amount ?? 0);
    showToast(answer.error || 'Зарплата уже изъята в этой смене', 'warning');
  } else showToast(answer.error || 'Ошибка изъятия', 'error');
}
