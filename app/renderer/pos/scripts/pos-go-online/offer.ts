import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { mayLeavePage } from '../../lib/leave-page.ts';
import { isWindowOpen, setWindowOpen } from '../../lib/windows.ts';
import { closeSessionInvalidModal, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';

const HOW_TO_GO_ONLINE_TEXT =
  'Чтобы работать онлайн — войдите заново (понадобится PIN-код). Оффлайн-чеки синхронизируются автоматически.';

/**
 * True after the first press of "Войти онлайн" with goods on the receipt. The cashier has then seen that the
 * goods will be deleted.
 */
let _goOnlineCartConfirmed = false;

defineWindow('goOnlineModal', { close: closeGoOnlineModal });

/**
 * The trigger is "reconnect" when the connection is back, and "gate" when an action was refused because it
 * needs the server. `leadText` then names that action.
 */
export function offerGoOnline(trigger: 'reconnect' | 'gate', leadText?: string): void {
  if (!findById('goOnlineModal') || isWindowOpen('goOnlineModal')) return;
  closeSessionInvalidModal();
  const lead =
    leadText ||
    (trigger === 'reconnect'
      ? 'Интернет снова есть, но касса открыта в оффлайн-режиме.'
      : 'Это действие недоступно в оффлайн-режиме, но интернет уже есть.');
  setText('goOnlineText', `${lead} ${HOW_TO_GO_ONLINE_TEXT}`);
  _goOnlineCartConfirmed = false;
  _goOnlineRefreshCartWarn();
  setWindowOpen('goOnlineModal');
}

export function closeGoOnlineModal(): void {
  dropFocus();
  _goOnlineCartConfirmed = false;
  setWindowOpen('goOnlineModal', false);
}

export async function goOnlineNow(): Promise<void> {
  if (!(await mayLeavePage())) return;
  // Count the lines now, because scans still add goods while this window is open.
  if (_goOnlineCartCount() > 0 && !_goOnlineCartConfirmed) {
    _goOnlineCartConfirmed = true;
    _goOnlineRefreshCartWarn(' Нажмите «Войти онлайн» ещё раз, чтобы продолжить.');
    return;
  }
  const host = window.DesktopBridge;
  if (host?.checkConnection) {
    const probe = await host.checkConnection().catch(() => ({ online: true }));
    if (!probe?.online) {
      closeGoOnlineModal();
      showToast('Связь снова пропала — остаёмся в оффлайн-режиме', 'warning');
      return;
    }
  }
  closeGoOnlineModal();
  if (window.exitPos) window.exitPos();
  else host?.restartApp?.();
}

export function _goOnlineCartCount(): number {
  return Array.isArray(window.cart) ? window.cart.length : 0;
}

function _goOnlineRefreshCartWarn(extraText = ''): void {
  const warning = findById('goOnlineCartWarn');
  if (!warning) return;
  const count = _goOnlineCartCount();
  warning.hidden = count === 0;
  warning.textContent = `⚠ В корзине ${count} поз. — при входе онлайн корзина будет очищена.${extraText}`;
}
