/**
 * Hands the shift in. The server closes it within the request and reports to the fiscal operator, so its answer
 * may come late or get lost: whether the shift is closed, only the server can say then.
 */

import { isDesktop } from '../../../lib/context.ts';
import { find } from '../../../lib/dom.ts';
import { askServer, isTimedOut } from '../../../lib/server.ts';
import { refusedToLeave } from '../../../lib/way-out.ts';
import { isOpen } from '../../../lib/windows.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { _restoreShiftBtn, _setShiftBtnBusy } from '../busy-button.ts';
import { isRefusedWithoutServer } from '../gates.ts';
import { handover } from '../handover.ts';
import { lockPOS, unlockPOS } from '../lock.ts';
import { _scheduleShiftRecheck } from '../recheck.ts';
import { askForShift, isAnothersShift } from '../server.ts';
import { countedCash, isCounted } from './count.ts';
import { type CloseAnswer, finishClose, finishLostClose } from './end.ts';
import { type HeldEntry, openPendBlockModal } from './held-block.ts';
import { _isAutoClosingCash, closeCloseShiftModal, isClosedAsEmpty, showEmptyShift } from './steps.ts';
import { _flushPendingBeforeClose, countUnsent, warnedOfUnsent } from './unsent.ts';
import { prepareClose } from './wizard.ts';

/** The fiscal operator takes his time. */
const CLOSE_TIMEOUT_MS = 30_000;

let _closingShift = false;
/** A refusal for held receipts repeats the close by itself once, then the cashier decides. */
let _closeRetriedForPending = false;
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
    await checkAndSend();
  } finally {
    _closingShift = false;
    _restoreShiftBtn('closeShiftBtn');
    if (_retryCloseAfterPending) {
      _retryCloseAfterPending = false;
      setTimeout(attemptClose);
    }
  }
}

async function checkAndSend(): Promise<void> {
  const wasOpen = isOpen('closeShiftModal');
  if (await isRefusedWithoutServer('close')) return;
  // Counting takes minutes.
  if (!isDesktop() && isAnothersShift(await askForShift())) return;
  const unsent = await countUnsent();
  if (unsent.sales + unsent.refunds > 0 && !unsent.refusal) {
    showToast('Есть несинхронизированные продажи/возвраты. Дождитесь синхронизации.', 'warning');
    return;
  }
  if (warnedOfUnsent(unsent)) return;
  await _flushPendingBeforeClose();
  // That may take seconds. Who has left meanwhile may be selling again, and what was counted holds no more.
  if ((wasOpen && !isOpen('closeShiftModal')) || refusedToLeave()) return;
  const held = window.pendingReceipts?.length ?? 0;
  if (held > 0) {
    openPendBlockModal(held, true);
    return;
  }
  const computed = isClosedAsEmpty() || _isAutoClosingCash();
  const counted = computed ? { closing_cash: 0, bill_counts: {} } : countedCash();
  if (!computed && !isCounted()) {
    showToast('Введите фактическую сумму наличных в кассе', 'warning');
    return;
  }
  _setShiftBtnBusy('closeShiftBtn', 'Закрытие смены...');
  await whileNothingIsSold(() =>
    send({
      closing_cash: counted.closing_cash,
      comment: find<HTMLTextAreaElement>('closingComment')?.value ?? '',
      bill_counts: counted.bill_counts,
      expect_empty: isClosedAsEmpty(),
    }),
  );
}

/** The wizard can be left during the request, and a sale made then would belong to no shift. */
async function whileNothingIsSold(work: () => Promise<void>): Promise<void> {
  const wasLocked = _shiftLockActive;
  if (!wasLocked) lockPOS('Закрытие смены...', { subtitle: '' });
  handover.isUnderWay = true;
  try {
    await work();
  } finally {
    handover.isUnderWay = false;
    if (!wasLocked && handover.stage !== 'done') unlockPOS();
  }
}

async function send(request: { closing_cash: number } & Record<string, unknown>): Promise<void> {
  // A background check may just have found the shift closed.
  const before = handover.stage;
  if (before === 'done') return;
  handover.stage = 'asked';
  const reply = await askServer<CloseAnswer>('/api/shift/close', {
    body: { ...request, client_token: posClientToken() },
    timeoutMs: CLOSE_TIMEOUT_MS,
  });
  if (reply.signedOut) {
    // Nobody looked at the shift: an earlier close may still have got through.
    handover.stage = before;
    const text =
      'Сессия кассира истекла — смена не закрыта. Перезайдите: Доп. функции, Выход — и закройте смену заново';
    showToast(text, 'error', 12_000);
    return;
  }
  if (reply.failure) {
    const late = isTimedOut(reply);
    if (late) showToast('Сервер долго отвечает, проверяем статус смены...', 'warning');
    return checkWhetherClosed(late ? 'Время ожидания истекло. Попробуйте ещё раз.' : 'Ошибка сервера');
  }
  return reply.answer.success ? finishClose(request.closing_cash, reply.answer) : refused(reply.answer);
}

async function refused({ code, error, pending }: CloseAnswer): Promise<void> {
  const known =
    code === 'SHIFT_NOT_EMPTY' || code === 'SHIFT_EMPTY' || (code === 'PENDING_RECEIPTS' && pending);
  // "No open shift" may be the refusal: an earlier close got through, and its answer was lost.
  if (!known) return checkWhetherClosed(error || 'Ошибка закрытия смены');
  handover.stage = 'none';
  if (pending) await heldOnServer(pending);
  else if (code === 'SHIFT_EMPTY') {
    showEmptyShift();
    showToast(error || 'В смене не было ни одной операции — пересчитывать не нужно', 'warning', 6000);
  } else {
    closeCloseShiftModal();
    showToast(error || 'В смене появились операции — пересчитайте наличные', 'warning', 6000);
    setTimeout(prepareClose);
  }
}

async function heldOnServer(pending: HeldEntry[]): Promise<void> {
  if (!_closeRetriedForPending && isDesktop() && window.flushPendingTombstones) {
    _closeRetriedForPending = true;
    const { deleted } = await window.flushPendingTombstones('close_shift_400');
    _retryCloseAfterPending = deleted > 0;
  }
  if (!_retryCloseAfterPending) openPendBlockModal(pending.length, true, pending);
}

async function checkWhetherClosed(message: string): Promise<void> {
  const { says } = await askForShift();
  if (says === 'none') return finishLostClose();
  // The server may still be at it: a later check will tell.
  handover.stage = 'lost';
  _scheduleShiftRecheck();
  showToast(message, 'error');
}
