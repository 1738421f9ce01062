/*
 * Turns each page request about parked receipts into one call on the local database. Lists are
 * answered through `listAnswer`, one receipt through `singleAnswer`, and every change through
 * `withErrorAnswer`. No state is kept here: `host.database` is looked up when a request runs, not
 * when the handlers are registered.
 */
import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { listAnswer, singleAnswer, withErrorAnswer } from './answers.ts';

/** Handles requests for the parked receipts on this till. */
export function parkedReceiptHandlers(host: Pick<Host, 'database'>): RequestHandlers {
  return {
    'save-pending-receipt-offline': (receipt) =>
      withErrorAnswer(() => host.database.savePendingReceipt(receipt)),

    'get-pending-receipts-offline': () => listAnswer('receipts', () => host.database.getPendingReceipts()),

    'get-pending-receipt-offline': (id) =>
      singleAnswer('receipt', () => host.database.getPendingReceiptById(id)),

    'delete-pending-receipt-offline': (id) => withErrorAnswer(() => host.database.deletePendingReceipt(id)),

    'delete-pending-receipt-by-number-offline': (receiptNumber) =>
      withErrorAnswer(() => host.database.deletePendingReceiptByNumber(receiptNumber)),

    'mark-pending-consumed-offline': (id, reason) =>
      withErrorAnswer(() => host.database.markPendingReceiptConsumed(id, reason)),
  };
}
