/** The form for the cashier's salary in the closing window. */

import { findById, isVisible, setShown } from '../../../lib/dom.ts';
import { formatNumber } from '../../../lib/format.ts';
import type { NumberField } from '../../../lib/window-rules.ts';
import { fetchShiftOperations } from '../shift-requests.ts';
import { amountNumberField, applyKeyToField, groupDigits } from '../typed-amount.ts';

/** By this comment the till recognises a salary among the other money that was taken out. */
export const SALARY_COMMENT = 'Заработная плата';
/** A larger amount looks like all the money in the drawer, so the window shows a warning. */
const BIG_SALARY = 30_000;

/**
 * The salary that was already taken in this shift, or null. If the list of cash operations does not load, the
 * result is null, too, but the server refuses a second salary.
 */
export async function findTakenSalary(): Promise<number | null> {
  const operations = await fetchShiftOperations();
  const taken = operations?.find(
    ({ type, comment }) => type === 'cash_out' && comment?.includes(SALARY_COMMENT),
  );
  return taken ? taken.amount : null;
}

export function _applySalaryTakenUI(taken: boolean, amount: number): void {
  for (const id of ['salaryAlreadyTakenWarning', 'shiftButtonsSalaryTaken']) setShown(id, taken);
  for (const id of ['salaryInputForm', 'salaryNumpad', 'shiftButtonsSalary']) setShown(id, !taken);
  setShown('shiftButtonsCount', false);
  const element = document.querySelector('.salary-taken-amount');
  if (element) element.textContent = formatNumber(amount || 0);
}

function setSalaryText(digits: string): void {
  const field = findById<HTMLInputElement>('salaryAmountInput');
  if (field) field.value = groupDigits(digits);
  _updateSalaryBigWarn(digits);
}

export function resetSalaryField(): void {
  setSalaryText('');
  selectSalaryInput();
}

export function salaryNumpadPress(key: string): void {
  setSalaryText(applyKeyToField('salaryAmountInput', key));
}

/** While this form is visible, it must get the typed digits. Otherwise they would be ignored like a scan. */
export function salaryNumberField(): NumberField | undefined {
  return isVisible(findById('salaryNumpad'))
    ? amountNumberField('salaryAmountInput', salaryNumpadPress)
    : undefined;
}

export function selectSalaryInput(): void {
  findById('salaryAmountInput')?.classList.add('active-input');
}

function _updateSalaryBigWarn(raw: string): void {
  setShown('salaryBigWarn', Number(raw.replace(/\s/g, '')) > BIG_SALARY);
}
