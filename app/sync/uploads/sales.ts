import type { ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import { isStuck, type UnsyncedSale } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import { stored } from '../stored.ts';
import { inPortions, STUCK_RETRY_MS } from './portions.ts';
import {
  batchResult,
  NotTakenError,
  named,
  reportSetAside,
  sendRecords,
  type UploadHost,
  uploadQueue,
  without,
  withoutNotes,
} from './queue.ts';

const PATH = '/api/cashier-app/sync-sales';
const TIMEOUT_MS = 60_000;
const REJECTED_SALE_RETRY_MS = 3_600_000;

const reasonOf = (why: unknown) => String(why || 'Сервер не принял чек').slice(0, 300);
const keyOf = (sale: UnsyncedSale) => sale.operation_id || String(sale.local_id);

/**
 * The sales upload. A sale may reach the server more than once (its answer was lost, this program died
 * before the mark): the server knows it by `operation_id`, so sending again is always safe and forgetting
 * never is. A sale is marked only after the server named it.
 */
export function createSalesUpload(host: UploadHost) {
  /** Until when a sale that the server refused for good is held back. After a restart all go again. */
  const saleRejectNextTry = new Map<string, number>();

  function isSaleInRejectBackoff(sale: UnsyncedSale): boolean {
    const nextTry = saleRejectNextTry.get(keyOf(sale));
    if (nextTry === undefined) return false;
    if (steadyNow() < nextTry) return true;
    saleRejectNextTry.delete(keyOf(sale));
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
          await reportSetAside(host);
          const sendable = queue.filter((sale) => !isSaleInRejectBackoff(sale));
          deferred = queue.length - sendable.length;
          return sendable;
        },
        send: inPortions(send, notTaken),
      });
      return result.success ? { ...result, deferred } : result;
    } finally {
      host.state.syncInProgress = false;
    }
  }

  async function send(sales: UnsyncedSale[]): Promise<SyncResult> {
    const answer = await post(sales);
    const synced = named(sales, answer.synced);
    await markSynced(synced);
    const refused = new Map(named(sales, answer.errors));
    for (const sale of without(sales, synced)) {
      const { error, retry } = refused.get(sale) ?? {};
      if (retry === 'rare') await holdBack(sale, error);
      else await notTaken(sale, reasonOf(error), true);
    }
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    return { ...batchResult(answer), errorDetails: errors };
  }

  async function post(sales: UnsyncedSale[]): Promise<ServerAnswer> {
    try {
      return await sendRecords(host, PATH, { sales: sales.map(withoutNotes) }, TIMEOUT_MS);
    } catch (error) {
      if (error instanceof NotTakenError) {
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

  /** All marks in one save, which is on the disk before the upload ends. */
  async function markSynced(synced: [UnsyncedSale, ServerAnswer][]): Promise<void> {
    if (synced.length === 0) return;
    await host.database.beginSaveBatch();
    try {
      for (const [sale, { server_id }] of synced) {
        host.sync.refMarksDropMoney();
        await stored(host.database.markSaleSynced(sale, server_id));
        saleRejectNextTry.delete(keyOf(sale));
      }
    } finally {
      await host.database.endSaveBatch({ force: true });
    }
  }

  /** The server will not take this sale as it is: keep it, show the reason, and ask again only rarely. */
  async function holdBack(sale: UnsyncedSale, why: unknown): Promise<void> {
    saleRejectNextTry.set(keyOf(sale), steadyNow() + REJECTED_SALE_RETRY_MS);
    const reason = reasonOf(why);
    try {
      await stored(host.database.markSaleRejected(sale, reason));
    } catch (error) {
      console.error('Причина отказа не записана:', errorText(error));
    }
    host.telemetry.trackDebugEvent('pos.sync.failed', {
      stage: 'offline_sales_rejected',
      endpoint: PATH,
      error: reason.slice(0, 200),
      receipt: String(sale.receipt_number ?? '').slice(0, 40),
      retry: 'rare',
    });
  }

  async function notTaken(sale: UnsyncedSale, reason: string, isItsOwn: boolean): Promise<void> {
    const answered = await stored(host.database.markSaleNotTaken(sale, reason, isItsOwn));
    if (isStuck(answered)) saleRejectNextTry.set(keyOf(sale), steadyNow() + STUCK_RETRY_MS);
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
