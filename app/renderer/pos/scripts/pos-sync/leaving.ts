/** The way out of the sale screen. The shift stays open; the cart would be lost, so the page asks first. */

import { isDesktop } from '../../lib/context.ts';
import { setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';

export function exitPos(): void {
  if (cart.length === 0) {
    _doExitPos();
    return;
  }
  setText('exitConfirmText', `В корзине ${cart.length} поз. — она будет очищена. Смена останется открытой.`);
  showWindow('exitConfirmModal');
}

/** Leaves only when the whole cart could be put aside; else a notice has told why it could not. */
export async function exitConfirmHold(): Promise<void> {
  closeExitConfirm();
  try {
    await window.holdCurrentReceipt?.();
  } catch (error) {
    console.warn('[exit] the receipt could not be held:', error);
  }
  if (cart.length === 0) _doExitPos();
}

export function exitConfirmGo(): void {
  closeExitConfirm();
  _doExitPos();
}

export function closeExitConfirm(): void {
  dropFocus();
  showWindow('exitConfirmModal', false);
}

function _doExitPos(): void {
  window.cdClear?.();
  // The host stops this navigation, ends the session and shows the cashier page.
  if (isDesktop()) location.href = '/logout';
  else window.restoreAdminSessionAndRedirect?.();
}
