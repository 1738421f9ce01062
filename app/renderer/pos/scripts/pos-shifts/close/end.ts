/** The server has closed the shift: the page and the register follow. */
import { pause } from '../../../../lib/pause.ts';
import type { CurrentShift } from '../../../globals.ts';
import { find } from '../../../lib/dom.ts';
import type { Answer } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { renderOfdShiftBadge } from '../fiscal-timer.ts';
import { handover } from '../handover.ts';
import { askHost } from '../host-step.ts';
import { _leavePosToCashiers } from '../leaving.ts';
import { lockPOS } from '../lock.ts';
import { _stopShiftRecheck } from '../recheck.ts';
import type { HeldEntry } from './held-block.ts';
import { printShiftReceipt } from './receipt.ts';
import { showShiftReceipt } from './screen.ts';
import { closeCloseShiftModal } from './steps.ts';
import type { ShiftCloseSummary } from './summary.ts';

/**
 * The summary may lack fields, so finishClose lays it over the data of the shift that the page
 * already holds.
 */
export type CloseAnswer = Answer<{
  shift_summary: Partial<ShiftCloseSummary>;
  ofd_zreport_error: string;
  ofd_zreport_info: string;
  code: string;
  pending: HeldEntry[];
}>;

/** The shift is closed, but its figures did not arrive. */
export async function finishLostClose(): Promise<void> {
  // If the shift has already been ended here, a second call must not lock the page and leave it
  // again.
  if (handover.stage === 'done') return;
  endShift();
  showToast('Смена успешно закрыта');
  // Both run at once and the longer one decides: the message stays for at least two seconds, and a
  // slower register is still waited for.
  await Promise.all([freeRegister(), pause(2000)]);
  await _leavePosToCashiers();
}

export async function finishClose(closing_cash: number, answer: CloseAnswer): Promise<void> {
  // Later entries win: if 41 500 was counted and the server's summary says 41 000, the summary
  // keeps 41 000. It has to be built before endShift, which sets currentShift to null. Empty
  // Z-report texts become null.
  const summary: ShiftCloseSummary = {
    ...(currentShift as CurrentShift),
    closing_cash,
    closed_at: new Date().toISOString(),
    ...answer.shift_summary,
    ofd_zreport_error: answer.ofd_zreport_error || null,
    ofd_zreport_info: answer.ofd_zreport_info || null,
  };
  endShift();
  await freeRegister();
  showShiftReceipt(summary);
  printShiftReceipt(summary);
}

/**
 * Whoever needs data of the shift must read it before this call. It does not wait for the
 * register; both callers start freeRegister afterwards.
 */
function endShift(): void {
  handover.stage = 'done';
  lockPOS('Смена успешно закрыта', { subtitle: '' });
  _stopShiftRecheck();
  currentShift = null;
  find('shiftInfo')?.replaceChildren();
  renderOfdShiftBadge();
  closeCloseShiftModal();
  window.cdClear?.();
}

/** Any cashier may sign in here now, also when the next day begins without the server. */
async function freeRegister(): Promise<void> {
  // The flag covers all three steps, which run one after another, each waiting for the one before.
  handover.isUnderWay = true;
  for (const step of ['clearSyncedSales', 'clearLastOnlineCashier', 'closeLocalShift'] as const) {
    await askHost(step);
  }
  handover.isUnderWay = false;
}
