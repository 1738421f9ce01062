import type { SyncResult } from '../../records/result.ts';
import type { RefundRecord } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import { ensureStored } from '../ensure-stored.ts';
import { createPortionSender, type PortionResult } from './portion-sender.ts';
import { createUnbookedTracker, retryDelayOf } from './unbooked-tracker.ts';
import {
  matchRowsToEntries,
  sendRecords,
  toSyncResult,
  type UploadHost,
  unbookedRecordsOf,
  uploadQueue,
  withoutUploadNotes,
} from './upload-queue.ts';

const PATH = '/api/cashier-app/sync-refunds';
const TIMEOUT_MS = 60_000;

/** Uploads the refunds. The server books each `local_id` only once, so a refund can safely be sent again. */
export function createRefundsUpload(host: UploadHost) {
  let refundsSyncInProgress = false;
  /**
   * The time at which an unbooked refund may be sent again. It is not stored, so after a restart all unsent
   * refunds may be sent immediately.
   */
  const nextTryAt = new Map<string, number>();
  const noteUnbooked = createUnbookedTracker<RefundRecord>(host, 'refund');
  const isDue = ({ local_id }: RefundRecord) =>
    !nextTryAt.has(local_id) || steadyNow() >= nextTryAt.get(local_id)!;
  const send = createPortionSender(sendRefunds, async (unbooked, refunds, hasBookedOthers) => {
    await noteUnbooked(unbooked, refunds, hasBookedOthers);
    for (const answer of unbooked) nextTryAt.set(answer.row.local_id, steadyNow() + retryDelayOf(answer));
  });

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
        send,
      });
    } finally {
      refundsSyncInProgress = false;
    }
  }

  async function sendRefunds(refunds: RefundRecord[]): Promise<PortionResult<RefundRecord>> {
    const sent = refunds.map((refund) => withoutTillFields(withoutUploadNotes(refund)));
    const answer = await sendRecords(host, PATH, { refunds: sent }, TIMEOUT_MS);
    for (const [refund, { server_id }] of matchRowsToEntries(refunds, answer.synced)) {
      host.sync.refMarksDropMoney();
      await ensureStored(host.database.markRefundSynced(refund.local_id, server_id));
    }
    const errors = Array.isArray(answer.errors) ? answer.errors : [];
    if (errors.length > 0) console.error('Сервер не принял возвраты:', JSON.stringify(errors));
    // For refunds, the server may leave out `retry`. So an error that names this refund counts as its error.
    const named = new Set(matchRowsToEntries(refunds, errors).map(([row]) => row));
    const unbooked = unbookedRecordsOf(refunds, answer, 'причина не названа').map((one) => ({
      ...one,
      countsAsError: named.has(one.row),
    }));
    return { ...toSyncResult(answer), errorDetails: errors, unbooked };
  }

  return { syncOfflineRefunds, forgetRejections: () => nextTryAt.clear() };
}

/**
 * Only the till itself reads these fields. A server may refuse a request with fields that it does not know,
 * and then it would book no refund at all.
 */
export function withoutTillFields(refund: Record<string, unknown>): Record<string, unknown> {
  const {
    original_operation_id,
    bank_name_left,
    terminal_transaction_id,
    terminal_process_id,
    terminal_cheque_data,
    payment_terminal_id,
    ...known
  } = refund;
  return known;
}
