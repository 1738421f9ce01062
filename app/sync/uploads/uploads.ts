import type { Uploads } from '../../host.ts';
import { joined } from '../joined.ts';
import { asShopWork } from '../shop-work.ts';
import { syncDebtPayments } from './debts.ts';
import { syncAdminAuthorizations, syncCancelledItems, syncPriceChecks } from './logs.ts';
import type { UploadHost } from './queue.ts';
import { createRefundsUpload } from './refunds.ts';
import { createSalesUpload } from './sales.ts';

/** The six queues that go up to the shop server, each sent by one upload at a time. */
export function createUploads(host: UploadHost): Uploads {
  const { forgetRejections, ...sales } = createSalesUpload(host);
  const uploads = asShopWork(host.state, {
    ...sales,
    ...createRefundsUpload(host),
    syncCancelledItems: joined(() => syncCancelledItems(host)),
    syncPriceChecks: joined(() => syncPriceChecks(host)),
    syncDebtPaymentsToServer: joined(() => syncDebtPayments(host)),
    syncAdminAuthorizations: joined(() => syncAdminAuthorizations(host)),
  });
  return { ...uploads, forgetRejections };
}
