/** Which step the closing window shows. */

import { shopRules } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { showWindow } from '../../../lib/windows.ts';
import { switchShiftTab } from './count-cash.ts';

/** The open wizard belongs to a shift without a single operation. */
let _closeShiftEmpty = false;

/** Nothing to count: only a confirmation is left. */
export function showEmptyShiftStep(): void {
  _closeShiftEmpty = true;
  _setShiftConfirmTexts(true);
  for (const name of ['empty', 'skip-salary', 'auto-mode']) setWizardFlag(name, true);
  goToShiftStep('confirm');
}

/** A shift with operations takes the way that the shop has chosen. */
export function markShiftWithOperations(): void {
  _closeShiftEmpty = false;
  _setShiftConfirmTexts(false);
  setWizardFlag('empty', false);
  setWizardFlag('skip-salary', _isSkipSalaryStep());
  setWizardFlag('auto-mode', _isAutoClosingCash());
}

export function isClosedAsEmpty(): boolean {
  return _closeShiftEmpty;
}

/** The marks tell the styles which way the wizard takes. */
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
  showWindow('closeShiftModal', false);
}

/** The cashier does not count: the server takes the sum that the shift should have. */
export function _isAutoClosingCash(): boolean {
  return Boolean(shopRules().pos_auto_closing_cash);
}

export function _isSkipSalaryStep(): boolean {
  return Boolean(shopRules().pos_skip_salary_step);
}
