/** Looks for new versions every hour. The notice waits until the receipt is empty and no window is open. */
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { readStoredText, writeStoredText } from '../../../lib/storage.ts';
import { trackEvent } from '../../../lib/track-event.ts';
import { showToast } from '../../pos-core/index.ts';
import { closeUpdateModal, runWhenFree, TILE_PATH } from './window.ts';

const HOUR_MS = 3_600_000;
const FIRST_CHECK_MS = 5000;
const UPDATE_CHECK_INTERVAL_MS = HOUR_MS;
const UPDATE_TOAST_COOLDOWN_MS = 4 * HOUR_MS;
const UPDATE_RECONNECT_COOLDOWN_MS = 600_000;
/** The check after a reconnection waits this long, because a new connection needs a moment. */
const RECONNECT_DELAY_MS = 15_000;
export const NOTICE_MS = 10_000;

const SNOOZE_KEY = 'posUpdateSnoozeUntil';
const NOTICE_VERSION_KEY = 'posUpdateToastVersion';
const NOTICE_AT_KEY = 'posUpdateToastAt';

let _updateReconnectCheckAt = 0;
/** Only the latest notice is shown. Otherwise several waiting notices would appear at the same time. */
const startNotice = createLatestTracker();

export function watchUpdates(): void {
  const host = window.DesktopBridge;
  if (!host?.onUpdateAvailable) return;
  host.onUpdateAvailable((update) => announceUpdate(update?.latestVersion ?? ''));
  setTimeout(runUpdateCheck, FIRST_CHECK_MS);
  // The random part separates the tills of a shop: they start at the same time and share
  // one internet connection.
  setInterval(runUpdateCheck, UPDATE_CHECK_INTERVAL_MS + Math.floor(Math.random() * 60_000));
  host.onOnlineStatusChanged?.(checkAfterReconnect);
}

const readOnlineStatus = () => window.DesktopBridge?.getOnlineStatus?.().catch(() => undefined);

export async function runUpdateCheck(): Promise<void> {
  if ((await readOnlineStatus())?.online === false) return;
  await window.DesktopBridge?.autoCheckUpdates?.().catch(() => {});
}

async function checkAfterReconnect(): Promise<void> {
  if (
    !(await readOnlineStatus())?.online ||
    Date.now() - _updateReconnectCheckAt < UPDATE_RECONNECT_COOLDOWN_MS
  )
    return;
  _updateReconnectCheckAt = Date.now();
  setTimeout(runUpdateCheck, RECONNECT_DELAY_MS);
}

function announceUpdate(version: string): void {
  const now = Date.now();
  const isSnoozed = now < Number(readStoredText(SNOOZE_KEY));
  const wasAnnounced = version !== '' && version === readStoredText(NOTICE_VERSION_KEY);
  if (isSnoozed || (wasAnnounced && now - Number(readStoredText(NOTICE_AT_KEY)) < UPDATE_TOAST_COOLDOWN_MS))
    return;
  _tryShowUpdateToast(version);
}

function _tryShowUpdateToast(version: string): void {
  const isLatest = startNotice();
  function showNotice(): void {
    if (!isLatest()) return;
    showToast(`Доступно обновление ${version}! Нажмите ${TILE_PATH}`, 'info', NOTICE_MS);
    writeStoredText(NOTICE_VERSION_KEY, version);
    writeStoredText(NOTICE_AT_KEY, String(Date.now()));
    trackEvent('pos.update.notified', { latest_version: version });
  }
  runWhenFree(showNotice, 120_000, 5);
}

export function _tryShowDownloadedToast(): void {
  runWhenFree(() => showToast(`Обновление скачано. Установка: ${TILE_PATH}`, 'info', NOTICE_MS), 60_000, 10);
}

/** Stops only the notices. The checks, the badge and the tile still work. */
export function snoozeUpdate(hours: number): void {
  startNotice();
  writeStoredText(SNOOZE_KEY, String(Date.now() + hours * HOUR_MS));
  trackEvent('pos.update.snoozed', { hours });
  closeUpdateModal();
}
