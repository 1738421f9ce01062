import { shareConcurrentCalls } from '../share-concurrent-calls.ts';
import { countAsShopWork } from '../shop-work.ts';
import { syncAdminAuthorizations, syncCancelledItems, syncPriceChecks } from './logs.ts';
import { createRefundsUpload } from './refunds.ts';
import { createRepaymentsUpload } from './repayments.ts';
import { createSalesUpload } from './sales.ts';
import type { UploadHost } from './upload-queue.ts';

/** The uploads as other modules call them. An upload reports a failure in its result and does not throw. */
export type Uploads = ReturnType<typeof createUploads>;

/** Uploads the queues of unsent records. Each queue has only one upload at a time. */
export function createUploads(host: UploadHost) {
  const sales = createSalesUpload(host);
  const refunds = createRefundsUpload(host);
  // `uploadAll` sends the queues in this order. A new queue needs its line here. If it has money records, it
  // must also be sent every 30 seconds (`schedule.ts`) and after a short outage (`link/transitions.ts`). Its
  // records must then be counted in the header of the page (`getAllUnsyncedCounts`), at the end of a shift
  // (`pos-shifts/close/unsent-records.ts`), and before the till changes its shop (`session/pairing.ts`).
  const queues = countAsShopWork(host.state, {
    syncOfflineSales: sales.syncOfflineSales,
    syncOfflineRefunds: refunds.syncOfflineRefunds,
    syncCancelledItems: shareConcurrentCalls(() => syncCancelledItems(host)),
    syncPriceChecks: shareConcurrentCalls(() => syncPriceChecks(host)),
    syncDebtPaymentsToServer: shareConcurrentCalls(createRepaymentsUpload(host)),
    syncAdminAuthorizations: shareConcurrentCalls(() => syncAdminAuthorizations(host)),
  });

  return {
    ...sales,
    ...queues,
    forgetRejections(): void {
      sales.forgetRejections();
      refunds.forgetRejections();
    },
    /**
     * Uploads all queues one after the other. A failed queue does not stop the next ones. `before` runs
     * before each queue, and can end the round by throwing an error.
     */
    async uploadAll(before: () => void = () => {}): Promise<void> {
      for (const upload of Object.values(queues)) {
        before();
        await upload();
      }
    },
  };
}
