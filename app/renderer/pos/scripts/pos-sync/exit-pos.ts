/** Leaves the sale screen. The shift stays open. The receipt would be lost, so the cashier is asked first. */

import { isDesktop } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { hasLeaveObstacle, mayLeavePage } from '../../lib/leave-page.ts';
import { parkingWarning } from '../../lib/parking-loss.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';

/** If parking takes longer, a notice appears. Otherwise it looks as if the till had not noticed the touch. */
const SLOW_PARKING_MS = 700;

defineWindow('exitConfirmModal', { close: closeExitConfirm });

/**
 * In an ordinary browser, its own buttons (Back, Reload and ×) ask first, too. The till's buttons have
 * already asked, so they remove this handler.
 */
if (!isDesktop()) {
  window.onbeforeunload = (event) => {
    if (cart.length > 0 || hasLeaveObstacle()) event.preventDefault();
  };
}

interface ExitQuestion {
  title: string;
  /** Another sentence for the cashier, for example that the shift stays open. It may be empty. */
  consequence: string;
  confirmText: string;
  mayHold: boolean;
}

const EXIT_QUESTION: ExitQuestion = {
  title: 'Выйти из кассы?',
  consequence: 'Смена останется открытой.',
  confirmText: 'Выйти',
  mayHold: true,
};

/** What happens when the cashier confirms. */
let confirmedAction: () => void = _doExitPos;

export function askBeforeLosingReceipt(
  { title, consequence: after, confirmText: go, mayHold }: ExitQuestion,
  action: () => void,
): void {
  confirmedAction = action;
  setText('exitConfirmTitle', title);
  const loss = `В корзине ${cart.length} поз. — она будет очищена. ${after}`.trim();
  setText('exitConfirmText', mayHold ? loss + parkingWarning() : loss);
  setText('exitConfirmGoBtn', go);
  setShown('exitConfirmHoldBtn', mayHold);
  setWindowOpen('exitConfirmModal');
}

export async function exitPos(): Promise<void> {
  if (!(await mayLeavePage())) return;
  if (cart.length === 0 || !findById('exitConfirmModal')) _doExitPos();
  else askBeforeLosingReceipt(EXIT_QUESTION, _doExitPos);
}

/** Parks the receipt, then leaves. If parking fails, the page stays, and a notice has said why. */
export async function exitConfirmHold(): Promise<void> {
  closeExitConfirm();
  if (await parkWholeCart()) confirmedAction();
}

/** Parks the receipt. Returns whether the page can now be left without losing anything. */
export async function parkWholeCart(): Promise<boolean> {
  const timer = setTimeout(showToast, SLOW_PARKING_MS, 'Чек откладывается — дождитесь ответа', 'warning');
  try {
    await window.holdCurrentReceipt?.();
  } catch (error) {
    console.warn('[exit] the receipt could not be held:', error);
  }
  clearTimeout(timer);
  return (await mayLeavePage()) && cart.length === 0;
}

export async function exitConfirmGo(): Promise<void> {
  closeExitConfirm();
  if (await mayLeavePage()) confirmedAction();
}

export function closeExitConfirm(): void {
  dropFocus();
  setWindowOpen('exitConfirmModal', false);
}

export function _doExitPos(): void {
  window.cdClear?.();
  // The host stops this navigation, ends the session and shows the cashier page.
  if (isDesktop()) location.href = '/logout';
  else window.restoreAdminSessionAndRedirect?.();
}
