/** The way out of the sale screen. The shift stays open; the cart would be lost, so the page asks first. */

import { isDesktop } from '../../lib/context.ts';
import { setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';

defineWindow('exitConfirmModal', { close: closeExitConfirm });

interface Wording {
  title: string;
  /** What else follows from it. */
  after: string;
  go: string;
  mayHold: boolean;
}

const EXIT: Wording = {
  title: 'Выйти из кассы?',
  after: 'Смена останется открытой.',
  go: 'Выйти',
  mayHold: true,
};

/** What the cashier has been asked about. */
let goOn: () => void = _doExitPos;

export function askBeforeLosingReceipt({ title, after, go, mayHold }: Wording, action: () => void): void {
  goOn = action;
  setText('exitConfirmTitle', title);
  setText('exitConfirmText', `В корзине ${cart.length} поз. — она будет очищена. ${after}`.trim());
  setText('exitConfirmGoBtn', go);
  setShown('exitConfirmHoldBtn', mayHold);
  showWindow('exitConfirmModal');
}

export function exitPos(): void {
  // Only its end tells whether there is still a receipt to ask about.
  const sale = window.saleUnderWay?.() ?? window.restoreUnderWay?.();
  if (sale) {
    sale.then(exitPos);
    return;
  }
  if (cart.length === 0) _doExitPos();
  else askBeforeLosingReceipt(EXIT, _doExitPos);
}

/** Leaves only when the whole cart could be put aside; else a notice has told why it could not. */
export async function exitConfirmHold(): Promise<void> {
  closeExitConfirm();
  try {
    await window.holdCurrentReceipt?.();
  } catch (error) {
    console.warn('[exit] the receipt could not be held:', error);
  }
  if (cart.length === 0) goOn();
}

export function exitConfirmGo(): void {
  closeExitConfirm();
  goOn();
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
