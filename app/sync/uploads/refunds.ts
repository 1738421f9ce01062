import type { SyncResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import { stored } from '../stored.ts';
import { inPortions } from './portions.ts';
import { batchResult, named, sendRecords, type UploadHost, uploadQueue } from './queue.ts';

const PATH = '/api/cashier-app/sync-refunds';
const TIMEOUT_MS = 60_000;
const REJECTED_RETRY_MS = 3_600_000;

/** The refunds upload. The server knows a refund by its `local_id`, so sending it again is safe. */
export function createRefundsUpload(host: UploadHost) {
  let refundsSyncInProgress = false;
  /** Until when a refund that the server refused for good is held back. After a restart all go again. */
  const nextTry = new Map<string, number>();
  const isDue = ({ local_id }: RefundRecord) =>
    !nextTry.has(local_id) || steadyNow() >= nextTry.get(local_id)!;

  async function syncOfflineRefunds(): Promise<SyncResult> {
    if (refundsSyncInProgress) {
      return { success: false, error: 'Синхронизация возвратов уже выполняется' };
    }
    refundsSyncInProgress = true;
    try {
      return await uploadQueue(host, {
        path: PATH,
        stage: 'offline_refunds',
        read: async () => (await host.database.getSendableRefunds()).filter(isDue),
        send: inPortions(send),
      });
    } finally {
      refundsSyncInProgress = false;
    }
  }

  async function send(refunds: RefundRecord[]): Promise<SyncResult> {
    // An earlier refusal is this till's own note.
    const body = { refunds: refunds.map(({ reject_reason, rejected_for_good, ...refund }) => refund) };
    const answer = await sendRecords(host, PATH, body, TIMEOUT_MS);
    for (const [refund, { server_id }] of named(refunds, answer.synced)) {
      host.sync.refMarksDropMoney();
      await stored(host.database.markRefundSynced(refund.local_id, server_id));
    }
    for (const [refund, { error, retry }] of named(refunds, answer.errors)) {
      if (retry === 'rare') nextTry.set(refund.local_id, steadyNow() + REJECTED_RETRY_MS);
      const reason = String(error || 'причина не названа').slice(0, 300);
      await stored(host.database.markRefundRejected(refund.local_id, reason, retry === 'rare'));
    }
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    if (errors.length > 0) console.error('Сервер не принял возвраты:', JSON.stringify(errors));
    return { ...batchResult(answer), errorDetails: errors };
  }

  return { syncOfflineRefunds, forgetRejections: () => nextTry.clear() };
}
