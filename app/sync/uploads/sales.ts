import type { ServerAnswer } from '../../host.ts';
import type { SyncResult } from '../../records/result.ts';
import type { UnsyncedSale } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import type { NotTaken } from '../../store/not-taken.ts';
import { stored } from '../stored.ts';
import { createPatience, restOf } from './patience.ts';
import { inPortions, type Sent } from './portions.ts';
import {
  batchResult,
  NotTakenError,
  named,
  notTakenOf,
  reportSetAside,
  sendRecords,
  type UploadHost,
  uploadQueue,
  withoutNotes,
} from './queue.ts';

const PATH = '/api/cashier-app/sync-sales';
const TIMEOUT_MS = 60_000;

const keyOf = (sale: UnsyncedSale) => sale.operation_id || String(sale.local_id);

/**
 * The sales upload. A sale may reach the server more than once (its answer was lost, this program died
 * before the mark): the server knows it by `operation_id`, so sending again is always safe and forgetting
 * never is. A sale is marked only after the server named it.
 */
export function createSalesUpload(host: UploadHost) {
  /** Until when a sale that the server refused for good is held back. After a restart all go again. */
  const saleRejectNextTry = new Map<string, number>();
  const noteNotTaken = createPatience<UnsyncedSale>(host, 'sales');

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
        send: inPortions(send, settle),
      });
      return result.success ? { ...result, deferred } : result;
    } finally {
      host.state.syncInProgress = false;
    }
  }

  async function send(sales: UnsyncedSale[]): Promise<Sent<UnsyncedSale>> {
    const answer = await post(sales);
    await markSynced(named(sales, answer.synced));
    const notTaken = notTakenOf(sales, answer, 'Сервер не принял чек');
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    return { ...batchResult(answer), errorDetails: errors, notTaken };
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

  /** What the server will not take as it is stays, with the reason, and is sent again only now and then. */
  async function settle(
    notTaken: NotTaken<UnsyncedSale>[],
    sales: UnsyncedSale[],
    takesOthers: boolean,
  ): Promise<void> {
    await noteNotTaken(notTaken, sales, takesOthers);
    for (const answer of notTaken) {
      const rest = restOf(answer);
      if (rest > 0) saleRejectNextTry.set(keyOf(answer.row), steadyNow() + rest);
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
