import type { IpcResult } from '../../records/result.ts';
import type { DebtPayment, UnsyncedDebtPayment } from '../../records/sale.ts';
import type { Store } from '../store.ts';

/** Answers once the repayment is on the disk, inside a batch too. */
export function saveOfflineDebtPayment(_db: Store, _payment: DebtPayment): IpcResult & { local_id?: string } {
  throw new Error('not built');
}

/** Oldest first. */
export function getUnsyncedDebtPayments(_db: Store): UnsyncedDebtPayment[] {
  throw new Error('not built');
}

export function getUnsyncedDebtPaymentsCount(_db: Store): number {
  throw new Error('not built');
}

export function markDebtPaymentSynced(_db: Store, _localId: string): IpcResult {
  throw new Error('not built');
}
