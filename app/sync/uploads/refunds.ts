import type { SyncResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import { stored } from '../stored.ts';
import { createPatience, restOf } from './patience.ts';
import { inPortions, type Sent } from './portions.ts';
import {
  batchResult,
  named,
  notTakenOf,
  sendRecords,
  type UploadHost,
  uploadQueue,
  withoutNotes,
} from './queue.ts';

const PATH = '/api/cashier-app/sync-refunds';
const TIMEOUT_MS = 60_000;

/** The refunds upload. The server knows a refund by its `local_id`, so sending it again is safe. */
export function createRefundsUpload(host: UploadHost) {
  let refundsSyncInProgress = false;
  /** Until when a refund that the server refused for good is held back. After a restart all go again. */
  const nextTry = new Map<string, number>();
  const noteNotTaken = createPatience<RefundRecord>(host, 'refund');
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
        send: inPortions(send, async (notTaken, refunds, takesOthers) => {
          await noteNotTaken(notTaken, refunds, takesOthers);
          for (const answer of notTaken) nextTry.set(answer.row.local_id, steadyNow() + restOf(answer));
        }),
      });
    } finally {
      refundsSyncInProgress = false;
    }
  }

  async function send(refunds: RefundRecord[]): Promise<Sent<RefundRecord>> {
    const answer = await sendRecords(host, PATH, { refunds: refunds.map(withoutNotes) }, TIMEOUT_MS);
    for (const [refund, { server_id }] of named(refunds, answer.synced)) {
      host.sync.refMarksDropMoney();
      await stored(host.database.markRefundSynced(refund.local_id, server_id));
    }
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    if (errors.length > 0) console.error('Сервер не принял возвраты:', JSON.stringify(errors));
    const notTaken = notTakenOf(refunds, answer, 'причина не названа');
    return { ...batchResult(answer), errorDetails: errors, notTaken };
  }

  return { syncOfflineRefunds, forgetRejections: () => nextTry.clear() };
}
