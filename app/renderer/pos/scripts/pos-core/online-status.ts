import { isDesktop } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { BROWSER_TIMEOUT_MS } from '../../lib/server.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { showToast } from './helpers.ts';
import { showSessionInvalidModal } from './session.ts';

let healthCheckInterval: ReturnType<typeof setInterval> | undefined;
let unsyncedStatusInterval: ReturnType<typeof setInterval> | undefined;
let onlineStatusPollingInterval: ReturnType<typeof setInterval> | undefined;

/**
 * Call this when the till is found to be online or offline. It updates the header, the log of outages and the
 * telemetry. When the till is online, it also sends the parked receipts.
 */
export function setOnlineStatus(online: boolean): void {
  const previous = isOnline as boolean | undefined;
  isOnline = online;
  window.posConn?.observe(online);
  if (online !== previous) {
    trackEvent('pos.online_status.changed', {
      new_status: online ? 'online' : 'offline',
      prev_status: previous === undefined ? 'unknown' : previous ? 'online' : 'offline',
      is_desktop: isDesktop(),
    });
  }

  const dot = findById('statusDot');
  const label = findById('statusLabel');
  dot?.classList.remove('syncing');
  dot?.classList.toggle('offline', !online);
  if (dot) dot.title = online ? 'Соединение с сервером' : 'Нет соединения с сервером';
  label?.classList.toggle('show', !online);
  label?.classList.toggle('offline', !online);
  setShown('linkNoteLost', !online);
  if (online) {
    findById('connectionLostOverlay')?.classList.remove('show');
  } else if (label) {
    label.textContent = 'оффлайн';
    label.classList.remove('syncing');
  }
  updateUnsyncedStatus();
  window.renewBankSubtitles?.();
  if (!online) return;
  window.posDebugFlush?.();
  const upload = window.syncOfflinePendingReceipts ?? window.loadPendingReceipts;
  upload?.().catch(() => undefined);
}

/** Shows how many sales, refunds and repayments the server doesn't have yet. Refused ones count, too. */
export async function updateUnsyncedStatus(): Promise<void> {
  const badge = findById('unsyncedCount');
  const bridge = window.DesktopBridge;
  if (!badge || !bridge?.getAllUnsyncedCounts) return;
  try {
    const { total = 0, unsent = total, sales = 0 } = await bridge.getAllUnsyncedCounts();
    badge.classList.toggle('show', unsent > 0);
    badge.textContent = String(unsent);
    setShown('linkNoteQueue', sales > 0);
    setText('unsyncedNote', sales);
    if (isOnline) setUploadingShown(total > 0);
  } catch (error) {
    console.error('Ошибка получения счётчика:', error);
  }
}

function setUploadingShown(uploading: boolean): void {
  const dot = findById('statusDot');
  const label = findById('statusLabel');
  dot?.classList.toggle('syncing', uploading);
  label?.classList.toggle('syncing', uploading);
  label?.classList.toggle('show', uploading);
  if (!uploading) return;
  dot?.classList.remove('offline');
  label?.classList.remove('offline');
  if (label) label.textContent = 'синхр...';
}

/** In the main window, the host decides whether the till is online. */
export async function initDesktopOnlineStatus(): Promise<void> {
  const bridge = window.DesktopBridge;
  if (!bridge) return;
  findById('connectionLostOverlay')?.classList.remove('show');
  let online = false;
  try {
    online = (await bridge.getOnlineStatus!()).online;
  } catch {
    // Without an answer of the host, the till counts as offline for now.
  }
  // Set before the call, so that the start of the page doesn't count as a change.
  isOnline = online;
  setOnlineStatus(online);

  bridge.onOnlineStatusChanged?.((status) => setOnlineStatus(status.online));
  bridge.onSyncComplete?.((done) => {
    showToast(done?.message || 'Синхронизация завершена');
    updateUnsyncedStatus();
  });
  bridge.onSessionInvalid?.((session) => showSessionInvalidModal(session?.message));
  bridge.onSyncProgress?.(({ stage }) => {
    if (stage === 'critical_sent') showToast('Оффлайн-данные отправлены');
    if (stage !== 'complete') return;
    showToast('Синхронизация завершена');
    updateUnsyncedStatus();
  });

  clearInterval(unsyncedStatusInterval);
  unsyncedStatusInterval = setInterval(updateUnsyncedStatus, 10_000);
  updateUnsyncedStatus();
  clearInterval(onlineStatusPollingInterval);
  onlineStatusPollingInterval = setInterval(adoptHostStatus, 15_000);
}

/** Asks the host whether the till is online, in case the page has missed the host's last message about it. */
async function adoptHostStatus(): Promise<void> {
  try {
    const status = await window.DesktopBridge?.getOnlineStatus?.();
    if (!status || status.online === isOnline) return;
    console.log('[conn] the host says', status.online ? 'online' : 'offline');
    setOnlineStatus(status.online);
  } catch {
    // The next poll asks again.
  }
}

/** In a browser there is no host, so the page itself checks whether the server answers. */
export function startHealthCheck(): void {
  if (isDesktop()) return;
  clearInterval(healthCheckInterval);
  checkHealth();
  healthCheckInterval = setInterval(checkHealth, 30_000);
}

export async function checkHealth(): Promise<void> {
  if (isDesktop()) return;
  setOnlineStatus(await isHealthCheckPassed().catch(() => false));
}

async function isHealthCheckPassed(): Promise<boolean> {
  // As long as the other requests wait: a server that is only slow is not away.
  const response = await fetch('/api/health', { signal: AbortSignal.timeout(BROWSER_TIMEOUT_MS) });
  return response.ok;
}

/** For the button on the overlay that says that the connection is lost. */
export async function reconnect(): Promise<void> {
  const button = document.querySelector('.connection-lost-btn');
  const status = findById('reconnectStatus');
  const showReconnectStatus = (text: string, failed: boolean) => {
    if (!status) return;
    status.textContent = text;
    status.classList.toggle('error', failed);
  };
  button?.classList.add('loading');
  showReconnectStatus('Подключение...', false);
  try {
    if (await isHealthCheckPassed()) {
      showReconnectStatus('Подключено!', false);
      setOnlineStatus(true);
    } else showReconnectStatus('Сервер недоступен', true);
  } catch {
    showReconnectStatus('Не удалось подключиться. Попробуйте ещё раз.', true);
  }
  button?.classList.remove('loading');
}
