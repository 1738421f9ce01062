/**
 * The window that closes the shift. First the till sends the unsent records and checks that no receipt is
 * parked. Then the cashier takes the salary and counts the cash, or only confirms.
 */

import { makeElement } from '../../../../lib/elements.ts';
import { currentCashier } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatDateTime } from '../../../lib/format.ts';
import { mayLeavePage } from '../../../lib/leave-page.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { askBeforeLosingReceipt } from '../../pos-sync/index.ts';
import { refuseWithoutServer } from '../refuse-without-server.ts';
import { askCurrentShift, refuseOtherCashiersShift, type ShiftAnswer } from '../shift-requests.ts';
import { cashCountNumberField, clearAllBills, selectNextBillRow, setClosingCash } from './count-cash.ts';
import { openPendBlockModal } from './parked-receipts-window.ts';
import { _applySalaryTakenUI, findTakenSalary, resetSalaryField, salaryNumberField } from './salary-form.ts';
import { _flushPendingBeforeClose, uploadEverything } from './unsent-records.ts';
import {
  _isAutoClosingCash,
  _isSkipSalaryStep,
  goToShiftStep,
  prepareStepsForOperations,
  showEmptyShiftStep,
} from './wizard-steps.ts';

const EMPTY_PROBE_TIMEOUT_MS = 5000;

let isPreparing = false;

defineWindow('shiftPrepOverlay', { close: _hideShiftPrepOverlay });

// Escape only hides this window: `closeCloseShiftModal` would forget that the shift is empty, but the till
// may still repeat a running request. Enter only selects the next banknote or coin, because no key may close
// a shift.
defineWindow('closeShiftModal', {
  get number() {
    return salaryNumberField() ?? cashCountNumberField();
  },
  scan: 'ignored',
  serial: 'ignored',
  enter: selectNextBillRow,
  tab: selectNextBillRow,
});

/** The receipt stays until the shift is closed, but is lost then. So the page asks first. */
export async function showCloseShiftModal(): Promise<void> {
  // Wait for a running sale, because its money belongs to this shift.
  if (!(await mayLeavePage())) return;
  const losesReceipt = cart.length > 0 && currentShift && !isPreparing && !isWindowOpen('closeShiftModal');
  if (!losesReceipt) return prepareAndOpenCloseWizard();
  if (await refuseWithoutServer('closeWindow')) return;
  // Parking the receipt is not offered, because a shift with parked receipts can't be closed.
  askBeforeLosingReceipt(
    { title: 'Закрыть смену?', consequence: '', confirmText: 'Закрыть смену', mayHold: false },
    prepareAndOpenCloseWizard,
  );
}

export async function prepareAndOpenCloseWizard(): Promise<void> {
  // Opening the window again would delete the counted cash.
  if (isWindowOpen('closeShiftModal')) return;
  if (isPreparing) {
    setWindowOpen('shiftPrepOverlay');
    return;
  }
  if (!currentShift) {
    showToast('Нет открытой смены', 'warning');
    return;
  }
  isPreparing = true;
  try {
    if (await refuseWithoutServer('closeWindow')) return;
    _showShiftPrepOverlay('Отправляю продажи на сервер...');
    if (!(await uploadEverything()) || (await refuseWithParkedReceipts()) || isPreparationCancelled()) return;
    _showShiftPrepOverlay('Готовлю данные смены...');
    if (findById('closeShiftModal')) await openCloseWizard();
  } finally {
    isPreparing = false;
    if (!isPreparationCancelled()) _hideShiftPrepOverlay();
  }
}

/** After Escape the closing window must not appear in the middle of the next sale. */
function isPreparationCancelled(): boolean {
  return !isWindowOpen('shiftPrepOverlay');
}

async function refuseWithParkedReceipts(): Promise<boolean> {
  await _flushPendingBeforeClose();
  const parkedCount = window.pendingReceipts?.length ?? 0;
  if (parkedCount > 0) openPendBlockModal(parkedCount, false);
  return parkedCount > 0;
}

async function openCloseWizard(): Promise<void> {
  const answer = await askCurrentShift(EMPTY_PROBE_TIMEOUT_MS);
  if (refuseOtherCashiersShift(answer)) return;
  fillShiftOwner();
  resetSalaryField();
  setClosingCash('');
  clearAllBills();
  const isAutoClosing = _isAutoClosingCash();
  if (isShiftEmpty(answer)) showEmptyShiftStep();
  else {
    prepareStepsForOperations();
    if (_isSkipSalaryStep()) goToShiftStep(isAutoClosing ? 'confirm' : 2);
    else {
      const salary = await findTakenSalary();
      _applySalaryTakenUI(salary !== null, salary ?? 0);
      for (const button of document.querySelectorAll('#closeShiftModal .modal-btn-ok')) {
        button.textContent = isAutoClosing ? 'Сдать смену' : 'Далее →';
      }
      goToShiftStep(1);
    }
  }
  if (!isPreparationCancelled()) setWindowOpen('closeShiftModal');
}

function fillShiftOwner(): void {
  const user = currentCashier();
  const name = user?.display_name || user?.full_name || user?.username;
  const openedAt = currentShift?.opened_at;
  setShown('shiftHdrChip', Boolean(name));
  setText(
    'shiftHdrChip',
    openedAt ? `${name} · смена с ${formatDateTime(new Date(openedAt))}` : (name ?? ''),
  );
  setText('salaryCashierName', user?.full_name || user?.username || '—');
}

/** True only if the server says so. In doubt, counting is safer than using a calculated sum. */
function isShiftEmpty(answer: ShiftAnswer): boolean {
  return answer.says === 'shift' && answer.shift.id === currentShift?.id && answer.shift.is_empty === true;
}

/** Covers the page while the till prepares the closing, which takes seconds on a slow connection. */
function _showShiftPrepOverlay(text: string): void {
  if (!findById('shiftPrepOverlay')) {
    document.body.append(
      makeElement(
        'div',
        { id: 'shiftPrepOverlay', className: 'modal-overlay' },
        makeElement(
          'div',
          { className: 'modal shift-prep' },
          makeElement('span', { className: 'spinner' }),
          makeElement('span', { id: 'shiftPrepText' }),
        ),
      ),
    );
  }
  setText('shiftPrepText', text);
  setWindowOpen('shiftPrepOverlay');
}

function _hideShiftPrepOverlay(): void {
  setWindowOpen('shiftPrepOverlay', false);
  dropFocus();
}
