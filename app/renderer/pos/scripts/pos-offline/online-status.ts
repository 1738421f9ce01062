import type { OnlineStatus } from '../../../../records/status.ts';
import { findById } from '../../lib/dom.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { setOnlineStatus, showToast } from '../pos-core/index.ts';

let _netRestoredModalShown = false;

/** Marks the page as offline when it starts, even if the host has a connection at that moment. */
export function showOfflineMark(): void {
  const dot = findById('statusDot');
  dot?.classList.add('offline');
  if (dot) dot.title = 'Оффлайн режим';
  const label = findById('statusLabel');
  label?.classList.add('show', 'offline');
  if (label) label.textContent = 'оффлайн';
}

/**
 * When the connection is back, offers to go online, once for each page. While a window is open, it offers
 * nothing, except if that window is about an invalid session.
 */
export function handleOnlineStatus(status: OnlineStatus): void {
  console.log('[offline] link:', status);
  if (!status.online) return;
  showToast('Сеть восстановлена! Синхронизация в фоне...');
  setOnlineStatus(true);
  if (_netRestoredModalShown || !window.offerGoOnline) return;
  const [first] = listOpenWindows();
  if (first && first.id !== 'sessionInvalidModal') return;
  _netRestoredModalShown = true;
  window.offerGoOnline('reconnect');
}
