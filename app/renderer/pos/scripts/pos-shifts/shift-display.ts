/*
 * Shows the opening time of the shared `currentShift`, then calls on the fiscal timer and its
 * badge.
 */
import { makeElement } from '../../../lib/elements.ts';
import { findById } from '../../lib/dom.ts';
import { formatTime } from '../../lib/format.ts';
import { renderOfdShiftBadge, syncOfdShiftTimer } from './fiscal-timer.ts';

/** Called whenever `currentShift` is set to a shift. */
export function updateShiftDisplay(): void {
  // Without a shift the earlier text stays, but the two calls below still run.
  if (currentShift) {
    // Replacing the children keeps repeated calls from piling up text.
    findById('shiftInfo')?.replaceChildren(
      'Смена открыта ',
      makeElement('b', {}, formatTime(currentShift.opened_at)),
    );
  }
  syncOfdShiftTimer();
  renderOfdShiftBadge();
}
