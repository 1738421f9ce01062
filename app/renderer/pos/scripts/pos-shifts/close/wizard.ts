/**
 * Handing in the shift, as one window: first nothing of the shift may wait on this computer or lie held, then
 * come the salary, the counted cash, or only a confirmation.
 */
import { make } from '../../../../lib/elements.ts';
import { cashier, shopRules } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatDateTime } from '../../../lib/format.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { isRefusedWithoutServer } from '../gates.ts';
import { askForShift } from '../server.ts';
import { _flushPendingBeforeClose } from './close.ts';
import { clearAllBills, setClosingCash, switchShiftTab } from './count.ts';
import { openPendBlockModal } from './held-block.ts';
import { _applySalaryTakenUI, findTakenSalary, resetSalary } from './salary.ts';

const EMPTY_PROBE_TIMEOUT_MS = 5000;

/** The open wizard belongs to a shift without a single operation. */
let _closeShiftEmpty = false;
let preparing = false;

export async function showCloseShiftModal(): Promise<void> {
  // Opening it once more would wipe a count.
  if (isOpen('closeShiftModal')) return;
  if (preparing) {
    showWindow('shiftPrepOverlay');
    return;
  }
  if (!currentShift) {
    showToast('Нет открытой смены', 'warning');
    return;
  }
  preparing = true;
  try {
    if (await isRefusedWithoutServer('closeWindow')) return;
    _showShiftPrepOverlay('Отправляю продажи на сервер...');
    if (!(await isEverythingSent()) || (await isAnythingHeld()) || isLeft()) return;
    _showShiftPrepOverlay('Готовлю данные смены...');
    if (find('closeShiftModal')) await openWizard();
  } finally {
    preparing = false;
    if (!isLeft()) _hideShiftPrepOverlay();
  }
}

/** The cashier pressed Escape: the wizard must not come up in the middle of the next sale. */
function isLeft(): boolean {
  return !isOpen('shiftPrepOverlay');
}

async function isEverythingSent(): Promise<boolean> {
  const host = window.DesktopBridge;
  try {
    await host?.forceSyncAll?.();
  } catch (error) {
    console.error('Отправка перед закрытием смены:', error);
  }
  const { sales, refunds } = await countUnsent();
  if (sales + refunds === 0) return true;
  const parts = [sales && `продаж: ${sales}`, refunds && `возвратов: ${refunds}`].filter(Boolean);
  const text = `Есть несинхронизированные данные: ${parts.join(', ')}. Дождитесь синхронизации.`;
  showToast(text, 'warning', 6000);
  return false;
}

/** Only sales and refunds change the sums of a shift. When they can't be counted, the server is the last guard. */
export async function countUnsent(): Promise<{ sales: number; refunds: number }> {
  try {
    const counts = await window.DesktopBridge?.getAllUnsyncedCounts?.();
    return { sales: counts?.sales || 0, refunds: counts?.refunds || 0 };
  } catch (error) {
    console.error('Неотправленные записи не сосчитаны:', error);
    return { sales: 0, refunds: 0 };
  }
}

async function isAnythingHeld(): Promise<boolean> {
  await _flushPendingBeforeClose();
  const held = window.pendingReceipts?.length ?? 0;
  if (held > 0) openPendBlockModal(held, false);
  return held > 0;
}

async function openWizard(): Promise<void> {
  showWhoseShift();
  resetSalary();
  setClosingCash('');
  clearAllBills();
  const auto = _isAutoClosingCash();
  if (await _fetchShiftIsEmpty()) showEmptyShift();
  else {
    _closeShiftEmpty = false;
    _setShiftConfirmTexts(false);
    mark('empty', false);
    mark('skip-salary', _isSkipSalaryStep());
    mark('auto-mode', auto);
    if (_isSkipSalaryStep()) goToShiftStep(auto ? 'confirm' : 2);
    else {
      const salary = await findTakenSalary();
      _applySalaryTakenUI(salary !== null, salary ?? 0);
      for (const button of document.querySelectorAll('#closeShiftModal .modal-btn-ok')) {
        button.textContent = auto ? 'Сдать смену' : 'Далее →';
      }
      goToShiftStep(1);
    }
  }
  if (!isLeft()) showWindow('closeShiftModal');
}

function showWhoseShift(): void {
  const user = cashier();
  const name = user?.display_name || user?.full_name || user?.username;
  const since = currentShift?.opened_at;
  setShown('shiftHdrChip', Boolean(name));
  setText('shiftHdrChip', since ? `${name} · смена с ${formatDateTime(new Date(since))}` : (name ?? ''));
  setText('salaryCashierName', user?.full_name || user?.username || '—');
}

/** In doubt the shift is not empty: counting is safer than closing sales on a computed sum. */
export async function _fetchShiftIsEmpty(): Promise<boolean> {
  const answer = await askForShift(EMPTY_PROBE_TIMEOUT_MS);
  return answer.says === 'shift' && answer.shift.id === currentShift?.id && answer.shift.is_empty === true;
}

/** Nothing to count: only a confirmation is left. */
export function showEmptyShift(): void {
  _closeShiftEmpty = true;
  _setShiftConfirmTexts(true);
  for (const name of ['empty', 'skip-salary', 'auto-mode']) mark(name, true);
  goToShiftStep('confirm');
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

export function _setShiftConfirmTexts(empty: boolean): void {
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

/** Covers the page while the way is cleared: on a weak link that takes seconds. */
export function _showShiftPrepOverlay(text: string): void {
  if (!find('shiftPrepOverlay')) {
    document.body.append(
      make(
        'div',
        { id: 'shiftPrepOverlay', className: 'modal-overlay' },
        make(
          'div',
          { className: 'modal shift-prep' },
          make('span', { className: 'spinner' }),
          make('span', { id: 'shiftPrepText' }),
        ),
      ),
    );
  }
  setText('shiftPrepText', text);
  showWindow('shiftPrepOverlay');
}

export function _hideShiftPrepOverlay(): void {
  showWindow('shiftPrepOverlay', false);
  dropFocus();
}
