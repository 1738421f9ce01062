import { type Host, type ProbeResult, SYNC_SETTINGS } from '../host.ts';
import { errorText } from '../records/result.ts';
import { steadyNow } from '../steady-clock.ts';
import type { Automaton } from './automaton.ts';
import { createEarlyUpload } from './early-upload.ts';

const AUTO_ONLINE_OFFER_GAP_MS = 30_000;
const SESSION_INVALID_MESSAGE =
  'Сессия истекла. Для продолжения работы онлайн необходимо перезапустить приложение.';

export type TransitionHost = Pick<
  Host,
  'state' | 'window' | 'http' | 'time' | 'telemetry' | 'database' | 'sync' | 'uploads' | 'session'
>;

/**
 * Does what a probe requires: tells the page about a change, and starts or stops uploads and syncs. Calls can
 * overlap, because going online waits for the session check while later probes are already handled.
 */
export function createProbeHandler(
  host: TransitionHost,
  conn: Automaton,
): (probe: ProbeResult) => Promise<void> {
  const { state } = host;
  const earlyUpload = createEarlyUpload(host);
  let lastOfflineAt: number | null = null;
  let lastReconnectSyncAt = 0;
  let lastAutoOnlineCheckSentAt = 0;
  let wasPageListening = false;

  return async function connAfterProbe({ ok, transition }) {
    try {
      if (ok) reportRepairedDatabase();
      if (!state.isOnline) startOrAbortEarlyUpload(ok);
      if (transition === 'offline') goOffline();
      if (transition === 'online' && !(await goOnline())) return;
      await signInAndOfferOnlinePage();
    } catch (error) {
      console.error('Ошибка цикла проверки соединения:', error);
    }
  };

  /**
   * Reports the repair only at the second good probe at which a page can send events. The scripts of this
   * page are running by then.
   */
  function reportRepairedDatabase(): void {
    const note = state.pendingDbRecovery;
    const isPageListening = host.telemetry.isHeard();
    const isReady = wasPageListening && isPageListening;
    wasPageListening = isPageListening;
    if (!note || !isReady) return;
    state.pendingDbRecovery = null;
    host.telemetry.trackDebugEvent('pos.db.corrupt_recovered', note);
    host.database.getAndClearRecovery().catch(() => {});
  }

  function startOrAbortEarlyUpload(ok: boolean): void {
    if (ok && conn.params.upload_on_first_ok) {
      void earlyUpload.connEarlyUpload();
    } else if (!ok && earlyUpload.isBusy()) {
      host.http.abortInflightRequests('связь пропала во время отправки чеков');
    }
  }

  function goOffline(): void {
    const failures = conn.consecutiveConnectionFailures;
    console.log(`Соединение потеряно после ${failures} неудачных проверок, переходим в оффлайн режим`);
    conn.connectionRestoredAt = null;
    lastOfflineAt = steadyNow();
    host.sync.refMarksReset('связь пропала');
    // The open requests would block the uploads and syncs until they time out, up to a minute.
    host.http.abortInflightRequests('переход в оффлайн');
    earlyUpload.allowNextUpload();
    host.sync.stopFastSalesSync();
    host.window.push('online-status-changed', {
      online: false,
      lastSync: host.time.formatDateWithTimezone(state.lastSyncTime),
      probe: conn.connLastProbeKind,
    });
  }

  /** Returns false if the connection broke again during the session check. */
  async function goOnline(): Promise<boolean> {
    console.log('Соединение восстановлено (стабильное), синхронизируем...');
    conn.connectionRestoredAt = steadyNow();
    host.sync.refMarksReset('связь вернулась');
    const wasShortOutage =
      lastOfflineAt !== null && steadyNow() - lastOfflineAt < SYNC_SETTINGS.recentOfflineMs;

    const isSessionInvalid = await host.session.checkSession();
    if (!state.sessionId && !state.forceOffline && host.window.isOnPosOfflinePage()) {
      await signInSilently('реконнект');
    }
    // Check this only after the silent sign-in, because a cashier with a new session must not be told to
    // restart.
    if (isSessionInvalid && !state.sessionId) {
      host.window.push('session-invalid', { message: SESSION_INVALID_MESSAGE });
    }
    if (!state.isOnline) {
      console.log('Связь пропала, пока проверяли сессию, — возврат в онлайн отменён');
      return false;
    }
    host.window.push('online-status-changed', {
      online: true,
      lastSync: host.time.formatDateWithTimezone(state.lastSyncTime),
      sessionRestored: Boolean(state.sessionId),
      syncInProgress: !wasShortOutage,
    });
    startUploadsAndSync(wasShortOutage);
    return true;
  }

  function startUploadsAndSync(wasShortOutage: boolean): void {
    const wasRecentlySynced = steadyNow() - lastReconnectSyncAt < SYNC_SETTINGS.reconnectSyncCooldownMs;
    if (wasShortOutage || wasRecentlySynced) {
      const reason = wasShortOutage
        ? 'Короткий оффлайн (<2 мин)'
        : 'Полная синхронизация была недавно (кулдаун)';
      console.log(reason, '— только отправка оффлайн-продаж и то, что изменилось в каталоге');
      host.uploads
        .syncOfflineSales()
        .then(() => host.uploads.syncOfflineRefunds())
        .then(() => host.uploads.syncDebtPaymentsToServer())
        // Download changed products, too, because the page may still search in the local database for some
        // minutes.
        .then(() => host.sync.smartSyncProducts())
        .catch((error) => console.error('Ошибка быстрой синхронизации:', error));
      return;
    }
    lastReconnectSyncAt = steadyNow();
    syncEverything().catch((error) =>
      console.error('Ошибка пост-синк проверки несинхронизированных:', error),
    );
  }

  async function syncEverything(): Promise<void> {
    await host.sync.backgroundSyncOnReconnect();
    if ((await host.uploads.getSendableUnsyncedSalesCount()) > 0) await host.sync.startFastSalesSync();
  }

  /**
   * Offers the online page while the offline page is open. Otherwise a cashier who signed in offline would
   * stay there for the whole day.
   */
  async function signInAndOfferOnlinePage(): Promise<void> {
    if (!state.isOnline || state.forceOffline || !host.window.isOnPosOfflinePage()) return;
    conn.connectionRestoredAt ??= steadyNow();
    if (!state.sessionId) await signInSilently('фон');
    if (state.sessionId && !host.session.sessionOwnerMatchesSelectedCashier()) {
      console.log(
        '[online-recovery] Сессия принадлежит другому кассиру — сбрасываем (авто-переход запрещён)',
      );
      host.session.dropSession();
    }
    const now = steadyNow();
    if (!state.sessionId || now - lastAutoOnlineCheckSentAt < AUTO_ONLINE_OFFER_GAP_MS) return;
    const mayOffer = host.session.shouldOfferAutoSwitch({
      now,
      isOnline: state.isOnline,
      hasSession: true,
      onOfflinePage: host.window.isOnPosOfflinePage(),
      onlineSinceTs: conn.connectionRestoredAt ?? 0,
    });
    if (!mayOffer) return;
    lastAutoOnlineCheckSentAt = now;
    host.window.push('auto-online-check', undefined);
  }

  async function signInSilently(moment: string): Promise<void> {
    try {
      await host.session.attemptSilentRelogin();
    } catch (error) {
      console.error(`[online-recovery] Тихий пере-логин (${moment}):`, errorText(error));
    }
  }
}
