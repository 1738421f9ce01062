/** The host asks whether it may bring the till back online by itself; the page answers only at a quiet moment. */

import { pause } from '../../../lib/pause.ts';
import { findById, isVisible } from '../../lib/dom.ts';
import { hasLeaveObstacle } from '../../lib/leave-page.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { _goOnlineCartCount, closeGoOnlineModal } from './offer.ts';

const QUIET_TIME_MS = 10_000;
/** The change vanishes with the page, and she may still be counting it out. In a rush no pause is longer. */
const CHANGE_QUIET_TIME_MS = 20_000;
/** Scans and touches in this time still call the return off. */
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

/** An empty cart, nobody at the till and no window open but the offer itself. */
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
    // The online page takes this one's place; should it not come, the till must work again.
    if (answer?.success === true) await pause(MAX_NAVIGATION_MS);
  }
  setOverlayShown(false);
  _autoOnlineInFlight = false;
}

function setOverlayShown(shown: boolean): void {
  findById('autoOnlineOverlay')?.classList.toggle('show', shown);
}
