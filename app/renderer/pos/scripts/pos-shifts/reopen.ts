/**
 * A cashier who has just closed a shift is asked before a new one opens, because the working day may be over.
 */
import { findById, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { _minutesAgoText } from './duration-texts.ts';
import { _canExitApp, _leavePosToCashiers, cashiersButtonText, exitPosAfterShift } from './leave-pos.ts';
import { lockPOS } from './lock.ts';
import { autoOpenShift } from './open-shift.ts';
import type { RecentClose } from './shift-requests.ts';

let _reopenChoiceBusy = false;

// Escape must not close this window. Without an answer the till would stay locked.
defineWindow('reopenShiftModal', { escape: 'never', scan: 'ignored', serial: 'ignored' });

/** Returns false on a page that does not have this window. */
export function _askBeforeReopen({ closed_at, minutes_ago }: RecentClose): boolean {
  if (!findById('reopenShiftModal')) return false;
  const closedAtText = `${closed_at || '—'} (${_minutesAgoText(minutes_ago)})`;
  setText('reopenShiftText', `Вы сдали смену на этой кассе в ${closedAtText}. Начать новую смену?`);
  setShown('reopenExitBtn', _canExitApp());
  setText('reopenToCashiersBtn', cashiersButtonText());
  const subtitle = 'Ответьте на вопрос: начать новую смену или закрыть программу';
  lockPOS('Смена не открыта', { subtitle });
  setWindowOpen('reopenShiftModal');
  return true;
}

export async function reopenShiftChoice(choice: 'exit' | 'cashiers' | 'open'): Promise<void> {
  if (_reopenChoiceBusy) return;
  if (choice === 'exit') return runReopenChoice(exitPosAfterShift);
  if (choice === 'cashiers') return runReopenChoice(_leavePosToCashiers);
  setWindowOpen('reopenShiftModal', false);
  dropFocus();
  return runReopenChoice(() => autoOpenShift(false));
}

async function runReopenChoice(work: () => Promise<void>): Promise<void> {
  _reopenChoiceBusy = true;
  try {
    await work();
  } finally {
    _reopenChoiceBusy = false;
  }
}
