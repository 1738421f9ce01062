/**
 * Closes the shift. The server also reports to the fiscal operator before it answers, so the answer may come
 * late or get lost. Then only the server can say whether the shift is closed.
 */

import { isDesktop } from '../../../lib/context.ts';
import { findById } from '../../../lib/dom.ts';
import { refuseToLeavePage } from '../../../lib/leave-page.ts';
import { askServer, isTimedOut } from '../../../lib/server.ts';
import { isWindowOpen } from '../../../lib/windows.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { closeProgress } from '../close-progress.ts';
import { lockPOS, unlockPOS } from '../lock.ts';
import { _scheduleShiftRecheck } from '../recheck.ts';
import { refuseWithoutServer } from '../refuse-without-server.ts';
import { askCurrentShift, refuseOtherCashiersShift } from '../shift-requests.ts';
import { countedCash, isCashCounted } from './count-cash.ts';
import {
  type CloseAnswer,
  type CloseRequest,
  finishClose,
  finishCloseWithoutSummary,
} from './finish-close.ts';
import { openPendBlockModal, type ParkedOnServer } from './parked-receipts-window.ts';
import { _flushPendingBeforeClose, countUnsentRecords, warnOfUnsentRecords } from './unsent-records.ts';
import { prepareAndOpenCloseWizard } from './wizard.ts';
import {
  _isAutoClosingCash,
  closeCloseShiftModal,
  isClosedAsEmpty,
  showEmptyShiftStep,
} from './wizard-steps.ts';

/** Long, because the fiscal operator needs time. */
const CLOSE_TIMEOUT_MS = 30_000;

let _closingShift = false;
/**
 * True after the server has refused because of parked receipts and the till has deleted the outdated ones
 * there. The till does this once, and then the cashier decides.
 */
let _closeRetriedForPending = false;
/** True if outdated parked receipts were deleted. Then the till tries once more to close the shift. */
let _retryCloseAfterPending = false;

export async function closeShift(): Promise<void> {
  if (_closingShift) return;
  _closeRetriedForPending = false;
  await attemptClose();
}

async function attemptClose(): Promise<void> {
  if (_closingShift) return;
  _closingShift = true;
  try {
    await checkAndClose();
  } finally {
    _closingShift = false;
    _restoreShiftBtn('closeShiftBtn');
    if (_retryCloseAfterPending) {
      _retryCloseAfterPending = false;
      setTimeout(attemptClose);
    }
  }
}

async function checkAndClose(): Promise<void> {
  const wasWizardOpen = isWindowOpen('closeShiftModal');
  if (await refuseWithoutServer('close')) return;
  // While the cash was counted, another cashier may have signed in, in another tab of the browser.
  if (!isDesktop() && refuseOtherCashiersShift(await askCurrentShift())) return;
  const unsent = await countUnsentRecords();
  if (unsent.sales + unsent.refunds > 0 && !unsent.refusal) {
    showToast('Есть несинхронизированные продажи/возвраты. Дождитесь синхронизации.', 'warning');
    return;
  }
  if (warnOfUnsentRecords(unsent)) return;
  await _flushPendingBeforeClose();
  // This may have taken seconds. If the cashier has left the window meanwhile, there may be new sales, and
  // the counted cash is no longer right.
  if ((wasWizardOpen && !isWindowOpen('closeShiftModal')) || refuseToLeavePage()) return;
  const parkedCount = window.pendingReceipts?.length ?? 0;
  if (parkedCount > 0) {
    openPendBlockModal(parkedCount, true);
    return;
  }
  const isComputed = isClosedAsEmpty() || _isAutoClosingCash();
  const cash = isComputed ? { closing_cash: 0, bill_counts: {} } : countedCash();
  if (!isComputed && !isCashCounted()) {
    showToast('Введите фактическую сумму наличных в кассе', 'warning');
    return;
  }
  _setShiftBtnBusy('closeShiftBtn', 'Закрытие смены...');
  await runWithSalesLocked(() =>
    sendClose({
      closing_cash: cash.closing_cash,
      comment: findById<HTMLTextAreaElement>('closingComment')?.value ?? '',
      bill_counts: cash.bill_counts,
      expect_empty: isClosedAsEmpty(),
    }),
  );
}

/**
 * Nothing can be sold during the request. The cashier can leave the closing window, and a sale made then
 * would belong to no shift.
 */
async function runWithSalesLocked(work: () => Promise<void>): Promise<void> {
  const wasLocked = _shiftLockActive;
  if (!wasLocked) lockPOS('Закрытие смены...', { subtitle: '' });
  closeProgress.isUnderWay = true;
  try {
    await work();
  } finally {
    closeProgress.isUnderWay = false;
    if (!wasLocked && closeProgress.stage !== 'done') unlockPOS();
  }
}

async function sendClose(request: CloseRequest): Promise<void> {
  // A background check may just have found the shift closed.
  const stageBefore = closeProgress.stage;
  if (stageBefore === 'done') return;
  closeProgress.stage = 'asked';
  const reply = await askServer<CloseAnswer>('/api/shift/close', {
    body: { ...request, client_token: posClientToken() },
    timeoutMs: CLOSE_TIMEOUT_MS,
  });
  if (reply.signedOut) {
    // The server did not look at the shift. An earlier request may still have closed it.
    closeProgress.stage = stageBefore;
    const text =
      'Сессия кассира истекла — смена не закрыта. Перезайдите: Доп. функции, Выход — и закройте смену заново';
    showToast(text, 'error', 12_000);
    return;
  }
  if (reply.failure) {
    const isLate = isTimedOut(reply);
    if (isLate) showToast('Сервер долго отвечает, проверяем статус смены...', 'warning');
    return finishIfShiftClosed(isLate ? 'Время ожидания истекло. Попробуйте ещё раз.' : 'Ошибка сервера');
  }
  return reply.answer.success ? finishClose(request, reply.answer) : handleRefusedClose(reply.answer);
}

async function handleRefusedClose({ code, error, pending }: CloseAnswer): Promise<void> {
  const isKnownRefusal =
    code === 'SHIFT_NOT_EMPTY' || code === 'SHIFT_EMPTY' || (code === 'PENDING_RECEIPTS' && pending);
  // Perhaps there is no open shift, because an earlier request has closed it and its answer was lost.
  if (!isKnownRefusal) return finishIfShiftClosed(error || 'Ошибка закрытия смены');
  closeProgress.stage = 'none';
  if (pending) await handleReceiptsParkedOnServer(pending);
  else if (code === 'SHIFT_EMPTY') {
    showEmptyShiftStep();
    showToast(error || 'В смене не было ни одной операции — пересчитывать не нужно', 'warning', 6000);
  } else {
    closeCloseShiftModal();
    showToast(error || 'В смене появились операции — пересчитайте наличные', 'warning', 6000);
    setTimeout(prepareAndOpenCloseWizard);
  }
}

async function handleReceiptsParkedOnServer(pending: ParkedOnServer[]): Promise<void> {
  if (!_closeRetriedForPending && isDesktop() && window.flushPendingTombstones) {
    _closeRetriedForPending = true;
    const { deleted } = await window.flushPendingTombstones('close_shift_400');
    _retryCloseAfterPending = deleted > 0;
  }
  if (!_retryCloseAfterPending) openPendBlockModal(pending.length, true, pending);
}

async function finishIfShiftClosed(message: string): Promise<void> {
  const { says } = await askCurrentShift();
  if (says === 'none') return finishCloseWithoutSummary();
  // The server may still be closing the shift. A later check will show it.
  closeProgress.stage = 'lost';
  _scheduleShiftRecheck();
  showToast(message, 'error');
}
