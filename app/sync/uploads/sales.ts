import type { ServerAnswer } from '../../host.ts';
import type { SyncResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import type { UnbookedRecord } from '../../store/unbooked-records.ts';
import { ensureStored } from '../ensure-stored.ts';
import { createPortionSender, type PortionResult } from './portion-sender.ts';
import { createUnbookedTracker, retryDelayOf } from './unbooked-tracker.ts';
import {
  matchRowsToEntries,
  reportUnreadableRecords,
  sendRecords,
  toSyncResult,
  UnbookedError,
  type UploadHost,
  unbookedRecordsOf,
  uploadQueue,
  withoutUploadNotes,
} from './upload-queue.ts';

const PATH = '/api/cashier-app/sync-sales';
const TIMEOUT_MS = 60_000;

const saleKey = (sale: UnsyncedSale) => sale.operation_id || String(sale.local_id);

/**
 * Uploads the sales. The server may get a sale more than once, for example if its answer was lost, or if the
 * program ended before the sale was marked as sent. This is safe, because the server books each
 * `operation_id` only once. A sale is marked only after the server's answer has named it.
 */
export function createSalesUpload(host: UploadHost) {
  /**
   * The time at which a refused or stuck sale may be sent again. It is not stored, so after a restart all
   * unsent sales may be sent immediately.
   */
  const saleRejectNextTry = new Map<string, number>();
  const noteUnbooked = createUnbookedTracker<UnsyncedSale>(host, 'sales');
  const send = createPortionSender(sendSales, noteUnbookedSales);

  function isSaleInRejectBackoff(sale: UnsyncedSale): boolean {
    const nextTry = saleRejectNextTry.get(saleKey(sale));
    if (nextTry === undefined) return false;
    if (steadyNow() < nextTry) return true;
    saleRejectNextTry.delete(saleKey(sale));
    return false;
  }

  async function syncOfflineSales(): Promise<SyncResult> {
    if (host.state.syncInProgress) return { success: false, error: 'Синхронизация уже выполняется' };
    host.state.syncInProgress = true;
    let deferred = 0;
    try {
      const result = await uploadQueue(host, {
        path: PATH,
        stage: 'offline_sales',
        async read() {
          const queue = await host.database.getUnsyncedSales();
          await reportUnreadableRecords(host);
          const sendable = queue.filter((sale) => !isSaleInRejectBackoff(sale));
          deferred = queue.length - sendable.length;
          return sendable;
        },
        send,
      });
      return result.success ? { ...result, deferred } : result;
    } finally {
      host.state.syncInProgress = false;
    }
  }

  async function sendSales(sales: UnsyncedSale[]): Promise<PortionResult<UnsyncedSale>> {
    const answer = await postSales(sales);
    await markSalesSynced(matchRowsToEntries(sales, answer.synced));
    const unbooked = unbookedRecordsOf(sales, answer, 'Сервер не принял чек');
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    return { ...toSyncResult(answer), errorDetails: errors, unbooked };
  }

  async function postSales(sales: UnsyncedSale[]): Promise<ServerAnswer> {
    try {
      return await sendRecords(host, PATH, { sales: sales.map(withoutUploadNotes) }, TIMEOUT_MS);
    } catch (error) {
      if (error instanceof UnbookedError) {
        host.telemetry.trackDebugEvent('pos.sync.failed', {
          stage: 'offline_sales_bad_response',
          endpoint: PATH,
          error: error.message,
          sales: sales.length,
        });
      }
      throw error;
    }
  }

  /** Marks all these sales in one save batch, which is on the disk before the upload ends. */
  async function markSalesSynced(synced: [UnsyncedSale, ServerAnswer][]): Promise<void> {
    if (synced.length === 0) return;
    await host.database.beginSaveBatch();
    try {
      for (const [sale, { server_id }] of synced) {
        host.sync.refMarksDropMoney();
        await ensureStored(host.database.markSaleSynced(sale, server_id));
        saleRejectNextTry.delete(saleKey(sale));
      }
    } finally {
      await host.database.endSaveBatch({ force: true });
    }
  }

  /**
   * Notes why the server has not booked these sales. Refused and stuck sales stay in the queue, but are sent
   * less often.
   */
  async function noteUnbookedSales(
    unbooked: UnbookedRecord<UnsyncedSale>[],
    sales: UnsyncedSale[],
    hasBookedOthers: boolean,
  ): Promise<void> {
    await noteUnbooked(unbooked, sales, hasBookedOthers);
    for (const answer of unbooked) {
      const retryDelay = retryDelayOf(answer);
      if (retryDelay > 0) saleRejectNextTry.set(saleKey(answer.row), steadyNow() + retryDelay);
      if (answer.refused) reportRefusal(answer.row, answer.reason);
    }
  }

  function reportRefusal(sale: UnsyncedSale, reason: string): void {
    host.telemetry.trackDebugEvent('pos.sync.failed', {
      stage: 'offline_sales_rejected',
      endpoint: PATH,
      error: reason.slice(0, 200),
      receipt: String(sale.receipt_number ?? '').slice(0, 40),
      retry: 'rare',
    });
  }

  async function getSendableUnsyncedSalesCount(): Promise<number> {
    const count = await host.database.getUnsyncedCount();
    if (count === 0 || saleRejectNextTry.size === 0) return count;
    const queue = await host.database.getUnsyncedSales();
    return queue.filter((sale) => !isSaleInRejectBackoff(sale)).length;
  }

  return {
    syncOfflineSales,
    getSendableUnsyncedSalesCount,
    forgetRejections: () => saleRejectNextTry.clear(),
  };
}
