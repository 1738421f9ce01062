/** The salary's form in the closing window. */

import { find, isVisible, setShown } from '../../../lib/dom.ts';
import { formatNumber } from '../../../lib/format.ts';
import type { NumberField } from '../../../lib/window-rules.ts';
import { fetchOperations } from '../server.ts';
import { amountField, groupDigits, typeInto } from '../typed-amount.ts';

/** How a salary is known among the other money taken out. */
export const SALARY = 'Заработная плата';
/** Above this it looks like the money of the whole drawer. */
const BIG_SALARY = 30_000;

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
  showSalary(typeInto('salaryAmountInput', key));
}

/** Nobody else may get these digits: as a barcode, a typed salary becomes a new product. */
export function salaryNumber(): NumberField | undefined {
  return isVisible(find('salaryNumpad')) ? amountField('salaryAmountInput', salaryNumpadPress) : undefined;
}

export function selectSalaryInput(): void {
  find('salaryAmountInput')?.classList.add('active-input');
}

function _updateSalaryBigWarn(raw: string): void {
  setShown('salaryBigWarn', Number(raw.replace(/\s/g, '')) > BIG_SALARY);
}
