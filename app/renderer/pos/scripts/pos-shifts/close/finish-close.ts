/**
 * Ends a shift that the server has closed: locks the till, frees the register for the next cashier, and shows
 * and prints the figures.
 */
import { pause } from '../../../../lib/pause.ts';
import type { CurrentShift } from '../../../globals.ts';
import { amountOrZero, formatTenge } from '../../../lib/amounts.ts';
import { findById } from '../../../lib/dom.ts';
import type { Answer } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { closeProgress } from '../close-progress.ts';
import { renderOfdShiftBadge } from '../fiscal-timer.ts';
import { runHostStep } from '../host-step.ts';
import { _leavePosToCashiers } from '../leave-pos.ts';
import { lockPOS } from '../lock.ts';
import { _stopShiftRecheck } from '../recheck.ts';
import { addTimeZone } from '../server-times.ts';
import { showShiftReceipt } from './closed-shift-window.ts';
import type { ParkedOnServer } from './parked-receipts-window.ts';
import { printShiftReceipt } from './print-receipt.ts';
import type { ShiftCloseSummary } from './summary.ts';
import { _isAutoClosingCash, closeCloseShiftModal } from './wizard-steps.ts';

export interface CloseRequest {
  closing_cash: number;
  comment: string;
  bill_counts: Record<string, number>;
  expect_empty: boolean;
}

export type CloseAnswer = Answer<{
  shift_summary: Partial<ShiftCloseSummary>;
  ofd_zreport_error: string;
  ofd_zreport_info: string;
  code: string;
  pending: ParkedOnServer[];
}>;

/** The shift is closed, but its figures did not arrive. */
export async function finishCloseWithoutSummary(): Promise<void> {
  if (closeProgress.stage === 'done') return;
  endShiftAndLockTill();
  showToast('Смена успешно закрыта');
  await Promise.all([releaseRegister(), pause(2000)]);
  await _leavePosToCashiers();
}

export async function finishClose(
  { closing_cash, expect_empty }: CloseRequest,
  answer: CloseAnswer,
): Promise<void> {
  const summary: ShiftCloseSummary = {
    ...(currentShift as CurrentShift),
    closing_cash,
    closed_at: new Date().toISOString(),
    ...answer.shift_summary,
    ofd_zreport_error: answer.ofd_zreport_error || null,
    ofd_zreport_info: answer.ofd_zreport_info || null,
  };
  summary.opened_at = addTimeZone(summary.opened_at);
  summary.closed_at = addTimeZone(summary.closed_at);
  endShiftAndLockTill();
  await releaseRegister();
  showShiftReceipt(summary);
  printShiftReceipt(summary);
  // The till also sends 0 if nobody has counted the cash. So if the cashier has counted 0, a server may still
  // enter the expected sum. Then the report does not show that money is missing.
  const isCounted = !expect_empty && !_isAutoClosingCash();
  const bookedCash = amountOrZero(summary.closing_cash);
  if (isCounted && bookedCash !== closing_cash) {
    const text = `Вы сдали ${formatTenge(closing_cash)}, но сервер записал ${formatTenge(bookedCash)}. Сообщите администратору`;
    showToast(text, 'warning', 15_000);
  }
}

function endShiftAndLockTill(): void {
  closeProgress.stage = 'done';
  lockPOS('Смена успешно закрыта', { subtitle: '' });
  _stopShiftRecheck();
  currentShift = null;
  findById('shiftInfo')?.replaceChildren();
  renderOfdShiftBadge();
  closeCloseShiftModal();
  window.cdClear?.();
}

/**
 * Clears what the till has stored about this shift and its cashier. Then any cashier can sign in, even if the
 * next day begins without the server.
 */
async function releaseRegister(): Promise<void> {
  closeProgress.isUnderWay = true;
  for (const step of ['clearSyncedSales', 'clearLastOnlineCashier', 'closeLocalShift'] as const) {
    await runHostStep(step);
  }
  closeProgress.isUnderWay = false;
}
