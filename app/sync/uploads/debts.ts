import { errorText, isShopsWord, type SyncResult } from '../../records/result.ts';
import type { UnsyncedDebtPayment } from '../../records/sale.ts';
import { httpStatus } from '../../server/answer.ts';
import type { NotTaken } from '../../store/not-taken.ts';
import { stored } from '../stored.ts';
import { createPatience } from './patience.ts';
import { isAnswered, sendRecords, type UploadHost, uploadQueue } from './queue.ts';

const PATH = '/api/cashier-app/sync-debt-payment';

/** Sends the debt repayments one by one: one that fails does not stop those behind it. */
export function createDebtsUpload(host: UploadHost): () => Promise<SyncResult> {
  const noteNotTaken = createPatience<UnsyncedDebtPayment>(host, 'debt_payment');

  async function send(payments: UnsyncedDebtPayment[]): Promise<SyncResult> {
    const notTaken: NotTaken<UnsyncedDebtPayment>[] = [];
    let synced = 0;
    let failure: unknown;
    for (const row of payments) {
      try {
        await sendPayment(host, row);
        synced++;
      } catch (error) {
        console.error('Погашение долга не отправлено:', errorText(error));
        failure = error;
        if (isAnswered(error)) {
          const refused = isShopsWord(httpStatus(error.answer), error.answer);
          notTaken.push({ row, reason: error.message, refused });
        }
        // The line is gone: each of the rest would only wait out its own time-out.
        if (host.http.isAbortedRequestError(error)) break;
      }
    }
    await noteNotTaken(notTaken, payments, synced > 0);
    const total = payments.length;
    return synced > 0
      ? { success: true, synced, total }
      : { success: false, error: errorText(failure), synced, total };
  }

  return async () => {
    // After a morning without the server the first sale opens the shift that a repayment counts in.
    if (host.state.syncInProgress) return { success: false, error: 'Сначала отправляются продажи' };
    return uploadQueue(host, { path: PATH, read: () => host.database.getUnsyncedDebtPayments(), send });
  };
}

async function sendPayment(host: UploadHost, payment: UnsyncedDebtPayment): Promise<void> {
  const { local_id, customer_id, amount, payment_method, cashier_id, created_at } = payment;
  await sendRecords(host, PATH, { local_id, customer_id, amount, payment_method, cashier_id, created_at });
  host.sync.refMarksDropMoney();
  await stored(host.database.markDebtPaymentSynced(local_id));
}
