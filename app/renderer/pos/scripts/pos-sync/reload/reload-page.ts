/** The page never reloads by itself, for the receipt lives in its memory; and when asked, only if nothing is lost. */
import { pause } from '../../../../lib/pause.ts';
import { isDesktop } from '../../../lib/context.ts';
import { findById, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { refuseToLeavePage } from '../../../lib/leave-page.ts';
import { parkingWarning } from '../../../lib/parking-loss.ts';
import { trackEvent } from '../../../lib/track-event.ts';
import { showWindow } from '../../../lib/windows.ts';
import { setOnlineStatus, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { parkWholeCart } from '../exit-pos.ts';
import { hasServerMoved } from './address-move.ts';
import { setReloadSpinning, updatePosReloadVisibility } from './reload-button.ts';

const RELOAD_PROBE_TIMEOUT_MS = 2500;
/** The cashier sees the key turn, and knows that the white screen is her doing. */
const RELOAD_DELAY_MS = 350;

let isProbing = false;

defineWindow('reloadConfirmModal', { close: closeReloadConfirm });

export async function reloadPosInterface(): Promise<void> {
  if (isProbing || refuseToLeavePage()) return;
  isProbing = true;
  setReloadSpinning(true);
  const isAlive = await _serverAliveForReload();
  isProbing = false;
  setReloadSpinning(false);
  if (!isAlive) return showServerUnavailable();
  // The probe takes seconds on a bad line, and the cashier works on.
  if (refuseToLeavePage()) return;
  if (cart.length === 0 || confirmCartLoss()) await _doReloadPos();
}

export async function _serverAliveForReload(): Promise<boolean> {
  try {
    const host = window.DesktopBridge;
    if (host?.checkConnection) return (await host.checkConnection()).online === true;
    const signal = AbortSignal.timeout(RELOAD_PROBE_TIMEOUT_MS);
    return (await fetch('/api/health', { cache: 'no-store', signal })).ok;
  } catch {
    return false;
  }
}

function showServerUnavailable(): void {
  setOnlineStatus(false);
  updatePosReloadVisibility();
  trackEvent('pos.reload.cancelled_offline', {
    cart_items: cart.length,
    is_desktop: isDesktop(),
  });
  showToast(
    'Сервер недоступен — касса работает без него. Продолжайте продавать, чеки сохранятся',
    'warning',
    5000,
  );
}

/** True only on a server's page without our window, when the browser's own question was answered with yes. */
function confirmCartLoss(): boolean {
  const loss = `В корзине ${cart.length} поз. — она будет очищена.`;
  if (!findById('reloadConfirmModal')) return confirm(`Обновить интерфейс? ${loss}`);
  setText('reloadConfirmText', loss + parkingWarning());
  showWindow('reloadConfirmModal');
  return false;
}

export function closeReloadConfirm(): void {
  dropFocus();
  showWindow('reloadConfirmModal', false);
}

export async function holdAndReload(): Promise<void> {
  closeReloadConfirm();
  if (await parkWholeCart()) await _doReloadPos();
}

export async function doReloadConfirm(): Promise<void> {
  closeReloadConfirm();
  await _doReloadPos();
}

export async function _doReloadPos(): Promise<void> {
  const confirmedLineCount = cart.length;
  setReloadSpinning(true);
  await pause(RELOAD_DELAY_MS);
  // Nobody was asked about what has been scanned or begun in this moment.
  if (!refuseToLeavePage() && (cart.length <= confirmedLineCount || confirmCartLoss())) openPageAgain();
  else setReloadSpinning(false);
}

/** After a move it was the successor that answered the probe, and the host opens the page there. */
function openPageAgain(): void {
  window.onbeforeunload = null;
  if (hasServerMoved) window.DesktopBridge?.navigateTo?.('pos');
  else location.reload();
}
