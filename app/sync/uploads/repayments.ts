import { errorText, isConclusiveAnswer, type SyncResult } from '../../records/result.ts';
import type { UnsyncedDebtPayment } from '../../records/sale.ts';
import { httpStatus } from '../../server/answer.ts';
import type { UnbookedRecord } from '../../store/unbooked-records.ts';
import { ensureStored } from '../ensure-stored.ts';
import { createUnbookedTracker } from './unbooked-tracker.ts';
import { isAnswerAboutRecords, sendRecords, type UploadHost, uploadQueue } from './upload-queue.ts';

const PATH = '/api/cashier-app/sync-debt-payment';

/** Uploads the repayments one by one, so that a failed one does not stop the next ones. */
export function createRepaymentsUpload(host: UploadHost): () => Promise<SyncResult> {
  const noteUnbooked = createUnbookedTracker<UnsyncedDebtPayment>(host, 'debt_payment');

  async function sendRepayments(payments: UnsyncedDebtPayment[]): Promise<SyncResult> {
    const unbooked: UnbookedRecord<UnsyncedDebtPayment>[] = [];
    let synced = 0;
    let failure: unknown;
    for (const row of payments) {
      try {
        await sendRepayment(host, row);
        synced++;
      } catch (error) {
        console.error('Погашение долга не отправлено:', errorText(error));
        failure = error;
        if (isAnswerAboutRecords(error)) {
          const refused = isConclusiveAnswer(httpStatus(error.answer), error.answer);
          unbooked.push({ row, reason: error.message, refused });
        }
        // The connection is lost. For each further repayment the till would only wait for the time-out.
        if (host.http.isAbortedRequestError(error)) break;
      }
    }
    await noteUnbooked(unbooked, payments, synced > 0);
    const total = payments.length;
    return synced > 0
      ? { success: true, synced, total }
      : { success: false, error: errorText(failure), synced, total };
  }

  return async () => {
    // The sales must be sent first. After a morning offline, the first sale opens the shift on the server,
    // and the repayment must count in this shift.
    if (host.state.syncInProgress) return { success: false, error: 'Сначала отправляются продажи' };
    return uploadQueue(host, {
      path: PATH,
      read: () => host.database.getUnsyncedDebtPayments(),
      send: sendRepayments,
    });
  };
}

async function sendRepayment(host: UploadHost, payment: UnsyncedDebtPayment): Promise<void> {
  const { local_id, customer_id, amount, payment_method, cashier_id, created_at } = payment;
  await sendRecords(host, PATH, { local_id, customer_id, amount, payment_method, cashier_id, created_at });
  host.sync.refMarksDropMoney();
  await ensureStored(host.database.markDebtPaymentSynced(local_id));
}
