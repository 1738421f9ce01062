/*
 * Writes the shift's opening time into the page and brings the fiscal countdown and its badge up
 * to date.
 */
import { make } from '../../../lib/elements.ts';
import { find } from '../../lib/dom.ts';
import { formatTime } from '../../lib/format.ts';
import { renderOfdShiftBadge, syncOfdShiftTimer } from './fiscal-timer.ts';

/** Follows every change of the shift. */
export function updateShiftDisplay(): void {
  if (currentShift) {
    find('shiftInfo')?.replaceChildren('Смена открыта ', make('b', {}, formatTime(currentShift.opened_at)));
  }
  // Must run before the badge is drawn: for another shift it drops the old countdown.
  syncOfdShiftTimer();
  renderOfdShiftBadge();
}
