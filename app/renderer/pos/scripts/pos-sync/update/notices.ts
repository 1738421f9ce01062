/** The till looks for a new version by itself, and says so only when the cashier's hands are free. */
import { latestOnly } from '../../../lib/latest.ts';
import { readText, writeText } from '../../../lib/storage.ts';
import { track } from '../../../lib/track.ts';
import { showToast } from '../../pos-core/index.ts';
import { closeUpdateModal, TILE_PATH, whenFree } from './window.ts';

const HOUR_MS = 3_600_000;
const FIRST_CHECK_MS = 5000;
const UPDATE_CHECK_INTERVAL_MS = HOUR_MS;
const UPDATE_TOAST_COOLDOWN_MS = 4 * HOUR_MS;
const UPDATE_RECONNECT_COOLDOWN_MS = 600_000;
/** A line that has just come back needs a moment. */
const AFTER_RECONNECT_MS = 15_000;
export const NOTICE_MS = 10_000;

const SNOOZE_KEY = 'posUpdateSnoozeUntil';
const TOLD_VERSION_KEY = 'posUpdateToastVersion';
const TOLD_AT_KEY = 'posUpdateToastAt';

let _updateReconnectCheckAt = 0;
/** Notices that wait for the same quiet moment would come together. */
const newNotice = latestOnly();

export function watchUpdates(): void {
  const host = window.DesktopBridge;
  if (!host?.onUpdateAvailable) return;
  host.onUpdateAvailable((update) => announce(update?.latestVersion ?? ''));
  setTimeout(runUpdateCheck, FIRST_CHECK_MS);
  // The tills of one shop are switched on together, and share one line.
  setInterval(runUpdateCheck, UPDATE_CHECK_INTERVAL_MS + Math.floor(Math.random() * 60_000));
  host.onOnlineStatusChanged?.(checkAfterReconnect);
}

const askLink = () => window.DesktopBridge?.getOnlineStatus?.().catch(() => undefined);

export async function runUpdateCheck(): Promise<void> {
  if ((await askLink())?.online === false) return;
  await window.DesktopBridge?.autoCheckUpdates?.().catch(() => {});
}

async function checkAfterReconnect(): Promise<void> {
  if (!(await askLink())?.online || Date.now() - _updateReconnectCheckAt < UPDATE_RECONNECT_COOLDOWN_MS)
    return;
  _updateReconnectCheckAt = Date.now();
  setTimeout(runUpdateCheck, AFTER_RECONNECT_MS);
}

function announce(version: string): void {
  const now = Date.now();
  const isSnoozed = now < Number(readText(SNOOZE_KEY));
  const isKnown = version !== '' && version === readText(TOLD_VERSION_KEY);
  if (isSnoozed || (isKnown && now - Number(readText(TOLD_AT_KEY)) < UPDATE_TOAST_COOLDOWN_MS)) return;
  _tryShowUpdateToast(version);
}

function _tryShowUpdateToast(version: string): void {
  const isLatest = newNotice();
  function show(): void {
    if (!isLatest()) return;
    showToast(`Доступно обновление ${version}! Нажмите ${TILE_PATH}`, 'info', NOTICE_MS);
    writeText(TOLD_VERSION_KEY, version);
    writeText(TOLD_AT_KEY, String(Date.now()));
    track('pos.update.notified', { latest_version: version });
  }
  whenFree(show, 120_000, 5);
}

export function _tryShowDownloadedToast(): void {
  whenFree(() => showToast(`Обновление скачано. Установка: ${TILE_PATH}`, 'info', NOTICE_MS), 60_000, 10);
}

/** Silences the notices alone: the checks, the badge and the tile go on. */
export function snoozeUpdate(hours: number): void {
  newNotice();
  writeText(SNOOZE_KEY, String(Date.now() + hours * HOUR_MS));
  track('pos.update.snoozed', { hours });
  closeUpdateModal();
}
