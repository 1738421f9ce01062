import { type Host, SYNC_SETTINGS, type Sync } from '../host.ts';
import { pause } from '../pause.ts';
import { errorText, type SyncResult } from '../records/result.ts';
import type { ReferenceLists } from './lists/lists.ts';
import { shareConcurrentCalls } from './share-concurrent-calls.ts';

export type ScheduleHost = Pick<Host, 'state' | 'database' | 'uploads' | 'window' | 'time'>;
export type Pulls = Pick<Sync, 'smartSyncProducts' | 'syncStockIfNeeded'> &
  Omit<ReferenceLists, `apply${string}`> & {
    syncRefsBundle(): Promise<{ productsMark: string | null } | null>;
  };

const UPLOAD_TICK_MS = 30_000;
// The offsets prevent these timers from running at the same time as the probes and as each other.
const UPLOAD_TICK_OFFSET_MS = 15_000;
const PERIODIC_OFFSET_MS = 5_000;
const BACKGROUND_LIMIT_MS = 15 * 60_000;
const PAUSE_BETWEEN_STEPS_MS = 50;

/**
 * Decides when the till uploads and downloads. Uploads always come first, so that the server's stock, debts
 * and bonuses include what this till has done.
 */
export function createSchedule(host: ScheduleHost, pulls: Pulls) {
  const { state } = host;
  /**
   * The database generation at the last successful download of the bank accounts. After the database was
   * opened again, they must be downloaded again.
   */
  let bankAccountsGeneration: number | null = null;
  /**
   * The background sync that has set `backgroundSyncInProgress`. The flag is reset after 15 minutes. If this
   * sync ends later, it must not reset the flag of the next one.
   */
  let backgroundRun: object | null = null;

  const goodsAndPeoplePulls = [
    pulls.syncCashiersFromServer,
    pulls.syncQuickProductsFromServer,
    pulls.syncArticlesFromServer,
    pulls.syncCustomersFromServer,
    // The sales were uploaded before, so the server has already counted their bonuses.
    pulls.syncLoyaltyMembersFromServer,
  ];

  function start(): void {
    startStaggeredInterval(uploadMoneyAndSyncStock, UPLOAD_TICK_MS, UPLOAD_TICK_OFFSET_MS);
    startStaggeredInterval(periodicSync, SYNC_SETTINGS.productsSyncIntervalMs, PERIODIC_OFFSET_MS);
  }

  async function uploadMoneyAndSyncStock(): Promise<void> {
    if (!state.isOnline || state.syncInProgress) return;
    try {
      const sales = await host.uploads.getSendableUnsyncedSalesCount();
      const refunds = await host.database.getUnsyncedRefunds();
      if (sales > 0) await host.uploads.syncOfflineSales();
      if (refunds.length > 0) await host.uploads.syncOfflineRefunds();
      const repayments = await host.database.getUnsyncedDebtPayments();
      // Stuck repayments can wait for the periodic sync.
      if (repayments.some((repayment) => !repayment.rejected_for_good))
        await host.uploads.syncDebtPaymentsToServer();
      // The background sync downloads the stock itself.
      if (!state.backgroundSyncInProgress) await pulls.syncStockIfNeeded('fast');
    } catch (error) {
      console.error('Ошибка периодического syncStock:', errorText(error));
    }
  }

  const periodicSync = shareConcurrentCalls(async () => {
    if (!state.isOnline || state.syncInProgress || state.backgroundSyncInProgress) return;
    try {
      await host.uploads.uploadAll();
      await pause(PAUSE_BETWEEN_STEPS_MS);
      await runInSaveBatch(async () => {
        const bundle = await pullReferenceBundle();
        await pulls.smartSyncProducts(bundle?.productsMark);
        await pause(PAUSE_BETWEEN_STEPS_MS);
        await pulls.syncStockIfNeeded('periodic');
        await pause(PAUSE_BETWEEN_STEPS_MS);
        if (!bundle) await runSteps([...goodsAndPeoplePulls, pulls.syncShiftSalesFromServer]);
        // No other step of this sync downloads the bank accounts, but a new till must know them before it
        // first goes offline.
        if (bankAccountsGeneration !== host.database.getDbGeneration()) await pullBankAccounts();
      });
      state.lastSyncTime = new Date();
      await host.database.cleanupOldSales(SYNC_SETTINGS.salesHistoryDays);
    } catch (error) {
      console.error('Ошибка периодической синхронизации:', errorText(error));
    }
  });

  async function pullReferenceBundle(): Promise<{ productsMark: string | null } | null> {
    try {
      return await pulls.syncRefsBundle();
    } catch (error) {
      console.error('Ошибка общего запроса справочников:', errorText(error));
      return null;
    }
  }

  async function pullBankAccounts(): Promise<SyncResult> {
    const result = await pulls.syncBankAccountsFromServer();
    if (result.success) bankAccountsGeneration = host.database.getDbGeneration();
    return result;
  }

  async function backgroundSyncOnReconnect(): Promise<void> {
    if (state.backgroundSyncInProgress) {
      console.log('Фоновая синхронизация уже выполняется');
      return;
    }
    const run = {};
    backgroundRun = run;
    state.backgroundSyncInProgress = true;
    const limit = setTimeout(releaseRun, BACKGROUND_LIMIT_MS);
    // Without a connection, each further step would only wait for its time-out.
    const throwIfInterrupted = () => {
      if (!state.isOnline) throw new Error('связь потеряна — фоновая синхронизация остановлена');
      if (backgroundRun !== run) throw new Error('фоновая синхронизация длилась слишком долго');
    };
    try {
      await host.uploads.uploadAll(throwIfInterrupted);
      // The server may have refused some of them.
      if ((await host.database.getAllUnsyncedCounts()).unsent === 0)
        host.window.push('sync-progress', { stage: 'critical_sent', message: 'Оффлайн-данные отправлены' });
      await pause(100);
      await runInSaveBatch(() =>
        runSteps(
          [
            () => pulls.smartSyncProducts(),
            () => pulls.syncStockIfNeeded('reconnect'),
            ...goodsAndPeoplePulls,
            pullBankAccounts,
            pulls.syncShiftSalesFromServer,
          ],
          throwIfInterrupted,
        ),
      );
      state.lastSyncTime = new Date();
      host.window.push('sync-progress', {
        stage: 'complete',
        message: 'Синхронизация завершена',
        lastSync: host.time.formatDateWithTimezone(state.lastSyncTime),
      });
    } catch (error) {
      console.error('Ошибка фоновой синхронизации:', errorText(error));
    } finally {
      releaseRun();
    }

    function releaseRun(): void {
      clearTimeout(limit);
      if (backgroundRun !== run) return;
      backgroundRun = null;
      state.backgroundSyncInProgress = false;
    }
  }

  async function runSteps(
    steps: (() => Promise<unknown>)[],
    beforeEachStep: () => void = () => {},
  ): Promise<void> {
    for (const step of steps) {
      beforeEachStep();
      await step();
      await pause(PAUSE_BETWEEN_STEPS_MS);
    }
  }

  /**
   * The downloads of one run are flushed to the disk together. Money records that are saved meanwhile are
   * still flushed immediately.
   */
  async function runInSaveBatch(work: () => Promise<void>): Promise<void> {
    await host.database.beginSaveBatch();
    try {
      await work();
    } finally {
      await host.database.endSaveBatch();
    }
  }

  return { start, backgroundSyncOnReconnect };
}

/**
 * The first run starts after `offsetMs` and one whole period. The timer also starts a run while the previous
 * one is still working, so `run` itself must prevent parallel work.
 */
function startStaggeredInterval(run: () => Promise<void>, periodMs: number, offsetMs: number): void {
  setTimeout(() => setInterval(run, periodMs), offsetMs);
}
