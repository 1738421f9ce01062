/** The steps of the window that closes the shift: the salary, the counted cash and the confirmation. */

import { shopRules } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { switchShiftTab } from './count-cash.ts';

/** True while the closing window is open for a shift without any operation. */
let _closeShiftEmpty = false;

/** There is no cash to count, so the cashier only has to confirm. */
export function showEmptyShiftStep(): void {
  _closeShiftEmpty = true;
  _setShiftConfirmTexts(true);
  for (const name of ['empty', 'skip-salary', 'auto-mode']) setWizardFlag(name, true);
  goToShiftStep('confirm');
}

/** For a shift with operations, the shop's settings decide which steps there are. */
export function prepareStepsForOperations(): void {
  _closeShiftEmpty = false;
  _setShiftConfirmTexts(false);
  setWizardFlag('empty', false);
  setWizardFlag('skip-salary', _isSkipSalaryStep());
  setWizardFlag('auto-mode', _isAutoClosingCash());
}

export function isClosedAsEmpty(): boolean {
  return _closeShiftEmpty;
}

/** Sets an attribute that tells the styles which steps the window has. */
function setWizardFlag(name: string, on: boolean): void {
  const modal = findById('closeShiftModal');
  if (on) modal?.setAttribute(`data-${name}`, '1');
  else modal?.removeAttribute(`data-${name}`);
}

function _setShiftConfirmTexts(empty: boolean): void {
  setText('shiftConfirmTitle', empty ? 'В смене не было ни одной операции' : 'Смена будет закрыта');
  setText(
    'shiftConfirmDetails',
    empty
      ? 'Пересчитывать деньги не нужно — в кассе столько же, сколько было при открытии смены'
      : 'Наличные — по авторасчёту смены, пересчёт не требуется',
  );
}

const stepPanels = { 1: 'shiftStep-salary', 2: 'shiftStep-count', confirm: 'shiftStep-confirm' };

export function goToShiftStep(step: keyof typeof stepPanels): void {
  for (const stepMark of document.querySelectorAll<HTMLElement>('.shift-step')) {
    const stepNumber = Number(stepMark.dataset.step);
    stepMark.classList.toggle('active', stepNumber === step);
    stepMark.classList.toggle('completed', typeof step === 'number' && stepNumber < step);
  }
  for (const id of Object.values(stepPanels))
    findById(id)?.classList.toggle('active', id === stepPanels[step]);
  setShown('shiftButtonsCount', step !== 1);
  if (step === 1) return;
  setShown('shiftButtonsSalary', false);
  setShown('shiftButtonsSalaryTaken', false);
  if (step === 2) switchShiftTab('amount');
  else findById('closeShiftBtn')?.classList.remove('btn-inactive');
}

export function closeCloseShiftModal(): void {
  dropFocus();
  _closeShiftEmpty = false;
  setWindowOpen('closeShiftModal', false);
}

/**
 * True when the cashier does not count the cash. Then the server takes the sum that should be in the drawer.
 */
export function _isAutoClosingCash(): boolean {
  return Boolean(shopRules().pos_auto_closing_cash);
}

export function _isSkipSalaryStep(): boolean {
  return Boolean(shopRules().pos_skip_salary_step);
}
