import type { Handlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { guarded, list, single } from './answers.ts';

/** Receipts put aside on this computer. */
export function heldReceiptHandlers(host: Pick<Host, 'database'>): Handlers {
  return {
    'save-pending-receipt-offline': (receipt) => guarded(() => host.database.savePendingReceipt(receipt)),

    'get-pending-receipts-offline': () => list('receipts', () => host.database.getPendingReceipts()),

    'get-pending-receipt-offline': (id) => single('receipt', () => host.database.getPendingReceiptById(id)),

    'delete-pending-receipt-offline': (id) => guarded(() => host.database.deletePendingReceipt(id)),

    'delete-pending-receipt-by-number-offline': (receiptNumber) =>
      guarded(() => host.database.deletePendingReceiptByNumber(receiptNumber)),

    'mark-pending-consumed-offline': (id, reason) =>
      guarded(() => host.database.markPendingReceiptConsumed(id, reason)),
  };
}
