import type { ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import { stored } from '../stored.ts';
import { inPortions } from './portions.ts';
import { batchResult, NotTakenError, sendRecords, type UploadHost, uploadQueue } from './queue.ts';

const PATH = '/api/cashier-app/sync-sales';
const TIMEOUT_MS = 60_000;
const REJECTED_SALE_RETRY_MS = 3_600_000;

/**
 * The sales upload. A sale may reach the server more than once (its answer was lost, this program died
 * before the mark): the server knows it by `operation_id`, so sending again is always safe and forgetting
 * never is. A sale is marked only after the server named it.
 */
export function createSalesUpload(host: UploadHost) {
  /** Until when a sale that the server refused for good is held back. After a restart all go again. */
  const saleRejectNextTry = new Map<number, number>();

  function isSaleInRejectBackoff(localId: number): boolean {
    const nextTry = saleRejectNextTry.get(localId);
    if (nextTry === undefined) return false;
    if (steadyNow() < nextTry) return true;
    saleRejectNextTry.delete(localId);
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
          const sendable = queue.filter((sale) => !isSaleInRejectBackoff(sale.local_id));
          deferred = queue.length - sendable.length;
          return sendable;
        },
        send: inPortions(send),
      });
      return result.success ? { ...result, deferred } : result;
    } finally {
      host.state.syncInProgress = false;
    }
  }

  async function send(sales: UnsyncedSale[]): Promise<SyncResult> {
    const answer = await post(sales);
    if (Array.isArray(answer.synced)) await markSynced(answer.synced);
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    for (const refusal of errors) {
      if (refusal?.retry === 'rare' && refusal.local_id) await holdBack(refusal, sales);
    }
    return { ...batchResult(answer), errorDetails: errors };
  }

  async function post(sales: UnsyncedSale[]): Promise<ServerAnswer> {
    try {
      // The earlier refusal is this till's own note.
      const body = { sales: sales.map(({ reject_reason, rejected_at, ...sale }) => sale) };
      return await sendRecords(host, PATH, body, TIMEOUT_MS);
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
  async function markSynced(synced: { local_id: number; server_id?: number }[]): Promise<void> {
    await host.database.beginSaveBatch();
    try {
      for (const sale of synced) {
        await stored(host.database.markSaleSynced(sale.local_id, sale.server_id));
        host.sync.refMarksDropMoney();
        saleRejectNextTry.delete(sale.local_id);
      }
    } finally {
      await host.database.endSaveBatch({ force: true });
    }
  }

  /** The server will not take this sale as it is: keep it, show the reason, and ask again only rarely. */
  async function holdBack(
    refusal: { local_id: number; error?: unknown },
    sales: UnsyncedSale[],
  ): Promise<void> {
    saleRejectNextTry.set(refusal.local_id, steadyNow() + REJECTED_SALE_RETRY_MS);
    const reason = String(refusal.error || 'Сервер не принял чек').slice(0, 300);
    try {
      await stored(host.database.markSaleRejected(refusal.local_id, reason));
    } catch (error) {
      console.error('Причина отказа не записана:', errorText(error));
    }
    const receipt = sales.find((sale) => sale.local_id === refusal.local_id)?.receipt_number;
    host.telemetry.trackDebugEvent('pos.sync.failed', {
      stage: 'offline_sales_rejected',
      endpoint: PATH,
      error: reason.slice(0, 200),
      receipt: String(receipt ?? '').slice(0, 40),
      retry: 'rare',
    });
  }

  async function getSendableUnsyncedSalesCount(): Promise<number> {
    const count = await host.database.getUnsyncedCount();
    if (count === 0 || saleRejectNextTry.size === 0) return count;
    const queue = await host.database.getUnsyncedSales();
    return queue.filter((sale) => !isSaleInRejectBackoff(sale.local_id)).length;
  }

  return {
    syncOfflineSales,
    getSendableUnsyncedSalesCount,
    forgetRejections: () => saleRejectNextTry.clear(),
  };
}
