import type { IpcResult } from '../../records/result.ts';
import type { HeldReceipt } from '../../records/sale.ts';
import type { Store } from '../store.ts';

/** Answers once the receipt is on the disk, inside a batch too. */
export function savePendingReceipt(_db: Store, _receipt: HeldReceipt): IpcResult & { id?: number } {
  throw new Error('not built');
}

/** All rows, used-up ones included. */
export function getPendingReceipts(_db: Store): HeldReceipt[] {
  throw new Error('not built');
}

export function getPendingReceiptById(_db: Store, _id: number): HeldReceipt | null {
  throw new Error('not built');
}

export function deletePendingReceipt(_db: Store, _id: number): IpcResult {
  throw new Error('not built');
}

export function deletePendingReceiptByNumber(_db: Store, _receiptNumber: string): IpcResult {
  throw new Error('not built');
}

/** The row stays as a reminder that the server still has this receipt. */
export function markPendingReceiptConsumed(_db: Store, _id: number, _reason: string): IpcResult {
  throw new Error('not built');
}
