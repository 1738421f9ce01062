/** The ways out of the POS page, for a cashier who has closed the shift or may not sell here. */

import { pause } from '../../../lib/pause.ts';
import { isDesktop } from '../../lib/context.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { mayLeavePage } from '../../lib/leave-page.ts';
import { askServer } from '../../lib/server.ts';
import { runHostStep } from './host-step.ts';

/**
 * After this time the till leaves the page without an answer. Otherwise the cashier would stay here without a
 * shift.
 */
const CASHIER_LOGOUT_TIMEOUT_MS = 15_000;
/**
 * The next page may need this long. In a browser this page already has the administrator's session by then,
 * so the cashier must neither sign out a second time nor open a shift.
 */
const NEXT_PAGE_MS = 10_000;

let _exitingApp = false;
let _leavingPos = false;

export function _canExitApp(): boolean {
  return Boolean(window.DesktopBridge?.exitApp);
}

/**
 * Ends the cashier's session, so that the next cashier has to sign in. The window with the button stays open:
 * if the page can't be left, the locked till has no other button.
 */
export async function _leavePosToCashiers(): Promise<void> {
  if (!(await mayLeavePage()) || _leavingPos) return;
  _leavingPos = true;
  dropFocus();
  try {
    // In a browser, an administrator has signed in before the cashier, and that session comes back now.
    await (isDesktop() ? signOut() : restoreAdminSessionAndRedirect());
    await pause(NEXT_PAGE_MS);
  } finally {
    _leavingPos = false;
  }
}

async function signOut(): Promise<void> {
  await endServerSession();
  // Meanwhile the cashier may have chosen to close the program. Another page would prevent that.
  if (_exitingApp) return;
  // When the page opens this address, the host forgets the cashier and shows the cashier page.
  location.assign('/logout');
}

/**
 * Closes the program, but first ends the session on the server and in the host. Otherwise the next start
 * would sign the same cashier in and open a shift.
 */
export async function exitPosAfterShift(): Promise<void> {
  if (!(await mayLeavePage()) || _exitingApp) return;
  _exitingApp = true;
  dropFocus();
  const host = window.DesktopBridge;
  if (!host?.exitApp) {
    _exitingApp = false;
    _leavePosToCashiers();
    return;
  }
  await endServerSession();
  await runHostStep('logout');
  try {
    await host.exitApp();
  } catch (error) {
    console.error('Программа не закрылась:', error);
    _exitingApp = false;
    location.assign('/logout');
  }
}

/** Also waits for the shift's closing receipt, which would be lost if the page closed while it is printed. */
async function endServerSession(): Promise<void> {
  await Promise.all([askServer('/api/session/logout', { method: 'POST' }), window.waitForRunningPrints?.()]);
}

/** Goes back to the cashier page. Only in a browser, this also ends the cashier's session. */
export async function _goCashierLogin(): Promise<void> {
  if (!(await mayLeavePage())) return;
  if (window.DesktopBridge?.navigateTo) window.DesktopBridge.navigateTo('select_cashier');
  else restoreAdminSessionAndRedirect();
}

export async function restoreAdminSessionAndRedirect(): Promise<void> {
  const { answer, failure } = await askServer<{ redirect: string }>('/pos/cashier-logout', {
    method: 'POST',
    timeoutMs: CASHIER_LOGOUT_TIMEOUT_MS,
  });
  if (failure) console.warn('Выход кассира:', failure.message);
  window.onbeforeunload = null;
  location.assign(answer.redirect || '/logout');
}

/** Only one button is highlighted. It closes the program or, if that is not possible, leaves the POS page. */
export function _applyShiftExitButtons(): void {
  const canExit = _canExitApp();
  setShown('scExitAppBtn', canExit);
  const leaveButton = findById('scToCashiersBtn');
  if (!leaveButton) return;
  leaveButton.textContent = cashiersButtonText();
  leaveButton.classList.toggle('btn-main', !canExit);
}

export function cashiersButtonText(): string {
  return isDesktop() ? 'К выбору кассира' : 'Выйти из кассы';
}
