/** The cashier takes the salary out of the drawer before the cash is counted, once in a shift. */

import { formatTenge } from '../../../lib/amounts.ts';
import { currentCashier } from '../../../lib/context.ts';
import { isUnanswered, SIGNED_OUT } from '../../../lib/reply.ts';
import { askServer } from '../../../lib/server.ts';
import { isWindowOpen } from '../../../lib/windows.ts';
import { forgetLastSale } from '../../pos-cart/index.ts';
import { showToast } from '../../pos-core/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { checkCurrentShift } from '../check-shift.ts';
import { amountInField } from '../typed-amount.ts';
import { closeShift } from './close-shift.ts';
import { _applySalaryTakenUI, SALARY_COMMENT } from './salary-form.ts';
import { _isAutoClosingCash, goToShiftStep } from './wizard-steps.ts';

const SALARY_TIMEOUT_MS = 15_000;
const UNANSWERED_TEXT = 'Ответа нет, но зарплата могла записаться. Нажмите ещё раз: дважды она не запишется';

let _submittingSalary = false;

/** Does nothing while a salary is being booked, because the shift must not close before that. */
export function skipSalaryStep(): void {
  if (!_submittingSalary) goToNextStepOrCloseShift();
}

function goToNextStepOrCloseShift(): void {
  if (!_isAutoClosingCash()) {
    goToShiftStep(2);
    return;
  }
  // This step shows the cashier that the shift is being closed. If that fails, the cashier can try again here
  // without taking a second salary.
  goToShiftStep('confirm');
  closeShift();
}

export async function submitSalaryAndNext(): Promise<void> {
  if (_submittingSalary) return;
  const amount = amountInField('salaryAmountInput');
  if (amount <= 0) {
    goToNextStepOrCloseShift();
    return;
  }
  _submittingSalary = true;
  forgetLastSale();
  _setShiftBtnBusy('salaryNextBtn', 'Подождите…');
  try {
    await sendSalary(amount);
  } finally {
    _submittingSalary = false;
    _restoreShiftBtn('salaryNextBtn');
  }
}

async function sendSalary(amount: number): Promise<void> {
  const user = currentCashier();
  const comment = `${SALARY_COMMENT}: ЗП ${user?.full_name || user?.username || ''}`;
  const reply = await askServer<{
    duplicate: boolean;
    salary_already_taken: boolean;
    existing_amount: number;
  }>('/api/shift/cash-out', { body: { amount, comment, salary_step: true }, timeoutMs: SALARY_TIMEOUT_MS });
  const { answer } = reply;
  if (reply.signedOut) showToast(SIGNED_OUT, 'error', 8000);
  else if (isUnanswered(reply)) showToast(UNANSWERED_TEXT, 'error', 8000);
  else if (answer.success) {
    showToast(answer.duplicate ? 'Зарплата уже была проведена' : `Зарплата ${formatTenge(amount)} изъята`);
    checkCurrentShift();
    // If the cashier has left the closing window meanwhile, don't close the shift.
    if (isWindowOpen('closeShiftModal')) goToNextStepOrCloseShift();
  } else if (answer.salary_already_taken) {
    _applySalaryTakenUI(true, answer.existing_amount ?? 0);
    showToast(answer.error || 'Зарплата уже изъята в этой смене', 'warning');
  } else showToast(answer.error || 'Ошибка изъятия', 'error');
}
