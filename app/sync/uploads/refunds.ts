import type { SyncResult } from '../../records/result.ts';
import { isStuck, type RefundRecord } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import { stored } from '../stored.ts';
import { inPortions, STUCK_RETRY_MS } from './portions.ts';
import {
  batchResult,
  named,
  sendRecords,
  type UploadHost,
  uploadQueue,
  without,
  withoutNotes,
} from './queue.ts';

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
        send: inPortions(send, notTaken),
      });
    } finally {
      refundsSyncInProgress = false;
    }
  }

  async function send(refunds: RefundRecord[]): Promise<SyncResult> {
    const answer = await sendRecords(host, PATH, { refunds: refunds.map(withoutNotes) }, TIMEOUT_MS);
    const synced = named(refunds, answer.synced);
    for (const [refund, { server_id }] of synced) {
      host.sync.refMarksDropMoney();
      await stored(host.database.markRefundSynced(refund.local_id, server_id));
    }
    const refused = new Map(named(refunds, answer.errors));
    for (const refund of without(refunds, synced)) {
      const { error, retry } = refused.get(refund) ?? {};
      const reason = String(error || 'причина не названа').slice(0, 300);
      if (retry === 'rare') nextTry.set(refund.local_id, steadyNow() + REJECTED_RETRY_MS);
      await stored(host.database.markRefundRejected(refund.local_id, reason, retry === 'rare'));
    }
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    if (errors.length > 0) console.error('Сервер не принял возвраты:', JSON.stringify(errors));
    return { ...batchResult(answer), errorDetails: errors };
  }

  async function notTaken(refund: RefundRecord, reason: string, isItsOwn: boolean): Promise<void> {
    const answered = await stored(host.database.markRefundNotTaken(refund.local_id, reason, isItsOwn));
    if (isStuck(answered)) nextTry.set(refund.local_id, steadyNow() + STUCK_RETRY_MS);
  }

  return { syncOfflineRefunds, forgetRejections: () => nextTry.clear() };
}
