/**
 * Returns from the offline page to the online page without the cashier. The host asks for it when the
 * connection is back. The page agrees only while nobody uses the till.
 */

import { pause } from '../../../lib/pause.ts';
import { findById, isVisible } from '../../lib/dom.ts';
import { hasLeaveObstacle } from '../../lib/leave-page.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { _goOnlineCartCount, closeGoOnlineModal } from './offer.ts';

const QUIET_TIME_MS = 10_000;
/**
 * Used while the change for the last customer is shown. The change disappears with the page, and the cashier
 * may still be counting it. In busy hours, pauses are hardly ever longer than these 20 seconds.
 */
const CHANGE_QUIET_TIME_MS = 20_000;
/** A scan or a touch in this time still cancels the return. */
const CANCEL_TIME_MS = 800;
const MAX_NAVIGATION_MS = 20_000;

let _lastUserActivityAt = Date.now();
let _autoOnlineInFlight = false;
let _autoOnlineBridgeInited = false;

export function startAutomaticReturn(): void {
  for (const event of ['keydown', 'pointerdown', 'touchstart']) {
    document.addEventListener(event, () => (_lastUserActivityAt = Date.now()), {
      capture: true,
      passive: true,
    });
  }
  _initAutoOnlineBridge();
  window.addEventListener('DesktopBridgeReady', _initAutoOnlineBridge);
}

function _initAutoOnlineBridge(): void {
  const host = window.DesktopBridge;
  if (_autoOnlineBridgeInited || !host?.onAutoOnlineCheck) return;
  _autoOnlineBridgeInited = true;
  host.onAutoOnlineCheck(() => {
    if (!_autoOnlineInFlight && _autoOnlineSafeNow()) returnOnline();
  });
}

/**
 * True if the receipt is empty, nobody uses the till, and no window is open except the offer to go online.
 */
function _autoOnlineSafeNow(): boolean {
  const [first] = listOpenWindows();
  const isInUse = hasLeaveObstacle() || (first !== undefined && first.id !== 'goOnlineModal');
  const quietMs = isVisible(findById('changeDue')) ? CHANGE_QUIET_TIME_MS : QUIET_TIME_MS;
  return _goOnlineCartCount() === 0 && !isInUse && Date.now() - _lastUserActivityAt >= quietMs;
}

async function returnOnline(): Promise<void> {
  _autoOnlineInFlight = true;
  closeGoOnlineModal();
  setOverlayShown(true);
  await pause(CANCEL_TIME_MS);
  if (_autoOnlineSafeNow()) {
    const answer = await window.DesktopBridge?.autoOnlineGo?.().catch(() => null);
    // The online page now replaces this page. If it doesn't load, the till must become usable again.
    if (answer?.success === true) await pause(MAX_NAVIGATION_MS);
  }
  setOverlayShown(false);
  _autoOnlineInFlight = false;
}

function setOverlayShown(shown: boolean): void {
  findById('autoOnlineOverlay')?.classList.toggle('show', shown);
}
