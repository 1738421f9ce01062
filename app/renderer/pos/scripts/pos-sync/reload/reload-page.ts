/**
 * Reloads the page when the cashier wants it. The page never does this by itself, because the receipt exists
 * only in its memory. If there are goods on the receipt, the cashier is asked first.
 */
import { pause } from '../../../../lib/pause.ts';
import { isDesktop } from '../../../lib/context.ts';
import { findById, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { refuseToLeavePage } from '../../../lib/leave-page.ts';
import { parkingWarning } from '../../../lib/parking-loss.ts';
import { answerLimit } from '../../../lib/server.ts';
import { readStoredText, writeStoredText } from '../../../lib/storage.ts';
import { trackEvent } from '../../../lib/track-event.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { setOnlineStatus, showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { scansUnderWay } from '../../pos-search/index.ts';
import { parkWholeCart } from '../exit-pos.ts';
import { hasServerMoved } from './address-move.ts';
import { setReloadSpinning, updatePosReloadVisibility } from './reload-button.ts';

const RELOAD_PROBE_TIMEOUT_MS = 2500;
/** The button turns for this time before the reload, so that the cashier knows why the screen goes white. */
const RELOAD_DELAY_MS = 350;

/**
 * When goods were lost. The next page tells the cashier, but not if it comes only after this time. The time is
 * long, because the server may be slow.
 */
const LOST_GOODS_KEY = 'pos_goods_lost_by_reload';
const LOST_GOODS_NOTICE_MS = 60_000;

let isProbing = false;

defineWindow('reloadConfirmModal', { close: closeReloadConfirm });
if (Date.now() - Number(readStoredText(LOST_GOODS_KEY)) < LOST_GOODS_NOTICE_MS)
  document.addEventListener('DOMContentLoaded', () => window.tellIncomplete?.());
writeStoredText(LOST_GOODS_KEY, null);

export async function reloadPosInterface(): Promise<void> {
  if (isProbing || refuseToLeavePage()) return;
  isProbing = true;
  setReloadSpinning(true);
  const isAlive = await _serverAliveForReload();
  isProbing = false;
  setReloadSpinning(false);
  if (!isAlive) return markOfflineAndWarn();
  // Check again. With a bad connection, the check of the server takes seconds, and meanwhile the cashier may
  // have continued to sell.
  if (refuseToLeavePage()) return;
  if (cart.length === 0 || confirmCartLoss()) await _doReloadPos();
}

export async function _serverAliveForReload(): Promise<boolean> {
  try {
    const host = window.DesktopBridge;
    if (host?.checkConnection) return (await host.checkConnection()).online === true;
    const signal = AbortSignal.timeout(answerLimit(RELOAD_PROBE_TIMEOUT_MS));
    return (await fetch('/api/health', { cache: 'no-store', signal })).ok;
  } catch {
    return false;
  }
}

function markOfflineAndWarn(): void {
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

/**
 * Asks whether the goods on the receipt may be lost. Normally it opens a window and returns false: the
 * buttons of the window continue. The server's page may lack this window. Then the browser asks, and this
 * function returns the answer.
 */
function confirmCartLoss(): boolean {
  const loss = `В корзине ${cart.length} поз. — она будет очищена.`;
  if (!findById('reloadConfirmModal')) return confirm(`Обновить интерфейс? ${loss}`);
  setText('reloadConfirmText', loss + parkingWarning());
  setWindowOpen('reloadConfirmModal');
  return false;
}

export function closeReloadConfirm(): void {
  dropFocus();
  setWindowOpen('reloadConfirmModal', false);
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
  // Check again, because in this short time the cashier may have scanned goods or started something else.
  if (!refuseToLeavePage() && (cart.length <= confirmedLineCount || confirmCartLoss())) openPageAgain();
  else setReloadSpinning(false);
}

/**
 * Reloads the page. After a change of the server's address the host opens the page instead, because a reload
 * would use the old address.
 */
function openPageAgain(): void {
  window.onbeforeunload = null;
  const quantityToLose = new Map(cart.map((line) => [line, line.quantity]));
  // Until the new page arrives, this one still takes scans, and even sells. Nobody has agreed to lose the goods
  // that come now.
  window.onpagehide = () => {
    const hasNewGoods = cart.some((line) => line.quantity > (quantityToLose.get(line) ?? 0));
    if (hasNewGoods || scansUnderWay()) writeStoredText(LOST_GOODS_KEY, String(Date.now()));
  };
  if (hasServerMoved) window.DesktopBridge?.navigateTo?.('pos');
  else location.reload();
}
