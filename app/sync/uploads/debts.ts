import { errorText, isShopsWord, type SyncResult } from '../../records/result.ts';
import type { UnsyncedDebtPayment } from '../../records/sale.ts';
import { httpStatus } from '../../server/answer.ts';
import { stored } from '../stored.ts';
import { isAnswered, type NotTakenError, sendRecords, type UploadHost, uploadQueue } from './queue.ts';

const PATH = '/api/cashier-app/sync-debt-payment';

/** Sends the debt repayments one by one: one that fails does not stop those behind it. */
export function syncDebtPayments(host: UploadHost): Promise<SyncResult> {
  return uploadQueue(host, {
    path: PATH,
    read: () => host.database.getUnsyncedDebtPayments(),
    async send(payments) {
      let synced = 0;
      let failure: unknown;
      for (const payment of payments) {
        try {
          await sendPayment(host, payment);
          synced++;
        } catch (error) {
          console.error('Погашение долга не отправлено:', errorText(error));
          failure = error;
          if (isAnswered(error)) {
            const mark = isRefusal(error) ? 'markDebtPaymentRefused' : 'markDebtPaymentFailed';
            await stored(host.database[mark](payment.local_id));
          }
          // The line is gone: each of the rest would only wait out its own time-out.
          if (host.http.isAbortedRequestError(error)) break;
        }
      }
      const total = payments.length;
      return synced > 0
        ? { success: true, synced, total }
        : { success: false, error: errorText(failure), synced, total };
    },
  });
}

/** A no in words. A page, or a server in trouble, leaves it open whether the repayment is booked. */
function isRefusal({ answer }: NotTakenError): boolean {
  return isShopsWord(httpStatus(answer), answer);
}

async function sendPayment(host: UploadHost, payment: UnsyncedDebtPayment): Promise<void> {
  const { local_id, customer_id, amount, payment_method, cashier_id, created_at } = payment;
  await sendRecords(host, PATH, { local_id, customer_id, amount, payment_method, cashier_id, created_at });
  host.sync.refMarksDropMoney();
  await stored(host.database.markDebtPaymentSynced(local_id));
}
