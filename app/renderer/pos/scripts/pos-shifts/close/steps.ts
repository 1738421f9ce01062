/** Which step the closing window shows. */

import { shopRules } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { showWindow } from '../../../lib/windows.ts';
import { switchShiftTab } from './count.ts';

/** The open wizard belongs to a shift without a single operation. */
let _closeShiftEmpty = false;

/** Nothing to count: only a confirmation is left. */
export function showEmptyShift(): void {
  _closeShiftEmpty = true;
  _setShiftConfirmTexts(true);
  for (const name of ['empty', 'skip-salary', 'auto-mode']) mark(name, true);
  goToShiftStep('confirm');
}

/** A shift with operations takes the way that the shop has chosen. */
export function markUsedShift(): void {
  _closeShiftEmpty = false;
  _setShiftConfirmTexts(false);
  mark('empty', false);
  mark('skip-salary', _isSkipSalaryStep());
  mark('auto-mode', _isAutoClosingCash());
}

export function isClosedAsEmpty(): boolean {
  return _closeShiftEmpty;
}

/** The marks tell the styles which way the wizard takes. */
function mark(name: string, on: boolean): void {
  const modal = find('closeShiftModal');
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

const panels = { 1: 'shiftStep-salary', 2: 'shiftStep-count', confirm: 'shiftStep-confirm' };

export function goToShiftStep(step: keyof typeof panels): void {
  for (const mark of document.querySelectorAll<HTMLElement>('.shift-step')) {
    const own = Number(mark.dataset.step);
    mark.classList.toggle('active', own === step);
    mark.classList.toggle('completed', typeof step === 'number' && own < step);
  }
  for (const id of Object.values(panels)) find(id)?.classList.toggle('active', id === panels[step]);
  setShown('shiftButtonsCount', step !== 1);
  if (step === 1) return;
  setShown('shiftButtonsSalary', false);
  setShown('shiftButtonsSalaryTaken', false);
  if (step === 2) switchShiftTab('amount');
  else find('closeShiftBtn')?.classList.remove('btn-inactive');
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
