/**
 * Handing in the shift, as one window: first nothing of the shift may wait on this computer or lie held, then
 * come the salary, the counted cash, or only a confirmation.
 */

import { make } from '../../../../lib/elements.ts';
import { cashier } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatDateTime } from '../../../lib/format.ts';
import { mayLeavePage } from '../../../lib/way-out.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { askBeforeLosingReceipt } from '../../pos-sync/index.ts';
import { isRefusedWithoutServer } from '../gates.ts';
import { askForShift, isAnothersShift, type ShiftAnswer } from '../server.ts';
import { clearAllBills, countedNumber, setClosingCash, toNextBills } from './count.ts';
import { openPendBlockModal } from './held-block.ts';
import { _applySalaryTakenUI, findTakenSalary, resetSalary, salaryNumber } from './salary.ts';
import {
  _isAutoClosingCash,
  _isSkipSalaryStep,
  goToShiftStep,
  markUsedShift,
  showEmptyShift,
} from './steps.ts';
import { _flushPendingBeforeClose, isEverythingSent } from './unsent.ts';

const EMPTY_PROBE_TIMEOUT_MS = 5000;

let preparing = false;

defineWindow('shiftPrepOverlay', { close: _hideShiftPrepOverlay });

// Escape only hides it: a closing under way must still know that the shift is empty. No key hands in a shift.
defineWindow('closeShiftModal', {
  get number() {
    return salaryNumber() ?? countedNumber();
  },
  scan: 'ignored',
  serial: 'ignored',
  enter: toNextBills,
  tab: toNextBills,
});

/** The receipt stays as it is until the shift is closed, and is lost then: so the page asks first. */
export async function showCloseShiftModal(): Promise<void> {
  // The money of a sale under way belongs to this shift.
  if (!(await mayLeavePage())) return;
  const losesReceipt = cart.length > 0 && currentShift && !preparing && !isOpen('closeShiftModal');
  if (!losesReceipt) return prepareClose();
  if (await isRefusedWithoutServer('closeWindow')) return;
  // Held receipts keep a shift open, so holding is no way out here.
  askBeforeLosingReceipt(
    { title: 'Закрыть смену?', after: '', go: 'Закрыть смену', mayHold: false },
    prepareClose,
  );
}

export async function prepareClose(): Promise<void> {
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

async function isAnythingHeld(): Promise<boolean> {
  await _flushPendingBeforeClose();
  const held = window.pendingReceipts?.length ?? 0;
  if (held > 0) openPendBlockModal(held, false);
  return held > 0;
}

async function openWizard(): Promise<void> {
  const answer = await askForShift(EMPTY_PROBE_TIMEOUT_MS);
  if (isAnothersShift(answer)) return;
  showWhoseShift();
  resetSalary();
  setClosingCash('');
  clearAllBills();
  const auto = _isAutoClosingCash();
  if (isShiftEmpty(answer)) showEmptyShift();
  else {
    markUsedShift();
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
function isShiftEmpty(answer: ShiftAnswer): boolean {
  return answer.says === 'shift' && answer.shift.id === currentShift?.id && answer.shift.is_empty === true;
}

/** Covers the page while the way is cleared: on a weak link that takes seconds. */
function _showShiftPrepOverlay(text: string): void {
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

function _hideShiftPrepOverlay(): void {
  showWindow('shiftPrepOverlay', false);
  dropFocus();
}
