import { shareConcurrentCalls } from '../share-concurrent-calls.ts';
import { countAsShopWork } from '../shop-work.ts';
import { syncAdminAuthorizations, syncCancelledItems, syncPriceChecks } from './logs.ts';
import { createRefundsUpload } from './refunds.ts';
import { createRepaymentsUpload } from './repayments.ts';
import { createSalesUpload } from './sales.ts';
import type { UploadHost } from './upload-queue.ts';

/** What goes up. A result, never an exception. */
export type Uploads = ReturnType<typeof createUploads>;

/** The queues that go up to the shop server, each sent by one upload at a time. */
export function createUploads(host: UploadHost) {
  const sales = createSalesUpload(host);
  const refunds = createRefundsUpload(host);
  // In the order in which they go. A new queue needs its line here. One with money also goes between the rounds
  // (`schedule.ts`, `link/transitions.ts`), and its records count: for the header (`getAllUnsyncedCounts`), at the end
  // of a shift (`pos-shifts/close/unsent-records.ts`), and before the till changes its shop (`session/pairing.ts`).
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
    /** Every queue in its turn; each answers its own failures. `before` can end the round by throwing. */
    async uploadAll(before: () => void = () => {}): Promise<void> {
      for (const upload of Object.values(queues)) {
        before();
        await upload();
      }
    },
  };
}
