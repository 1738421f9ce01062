import type { SyncResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { stored } from '../stored.ts';
import { inPortions } from './portions.ts';
import { batchResult, named, sendRecords, type UploadHost, uploadQueue } from './queue.ts';

const PATH = '/api/cashier-app/sync-refunds';
const TIMEOUT_MS = 60_000;

/** The refunds upload. The server knows a refund by its `local_id`, so sending it again is safe. */
export function createRefundsUpload(host: UploadHost) {
  let refundsSyncInProgress = false;

  async function syncOfflineRefunds(): Promise<SyncResult> {
    if (refundsSyncInProgress) {
      return { success: false, error: 'Синхронизация возвратов уже выполняется' };
    }
    refundsSyncInProgress = true;
    try {
      return await uploadQueue(host, {
        path: PATH,
        stage: 'offline_refunds',
        read: () => host.database.getUnsyncedRefunds(),
        send: inPortions(send),
      });
    } finally {
      refundsSyncInProgress = false;
    }
  }

  async function send(refunds: RefundRecord[]): Promise<SyncResult> {
    const answer = await sendRecords(host, PATH, { refunds }, TIMEOUT_MS);
    for (const [refund, { server_id }] of named(refunds, answer.synced)) {
      await stored(host.database.markRefundSynced(refund.local_id, server_id));
      host.sync.refMarksDropMoney();
    }
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    if (errors.length > 0) console.error('Сервер не принял возвраты:', JSON.stringify(errors));
    return { ...batchResult(answer), errorDetails: errors };
  }

  return { syncOfflineRefunds };
}
