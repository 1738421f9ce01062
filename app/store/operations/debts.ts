import { randomUUID } from 'node:crypto';
import type { IpcResult } from '../../records/result.ts';
import type { DebtPayment, UnsyncedDebtPayment } from '../../records/sale.ts';
import { countRepayment } from '../balances.ts';
import { countWaiting, markSent, send, waiting } from '../outbox.ts';
import { change, type Store } from '../store.ts';

/** Answers once the repayment is on the disk, inside a batch too. */
export function saveOfflineDebtPayment(db: Store, payment: DebtPayment): IpcResult & { local_id?: string } {
  // The server knows a repayment by nothing else, so no other till may ever use the same text.
  const local_id = `DEBT-${randomUUID()}`;
  const save = () => {
    send(db, 'debt_payment', { ...payment, local_id }, local_id);
    countRepayment(db, payment);
  };
  change(db, save, true);
  return { success: true, local_id };
}

/** Oldest first. */
export function getUnsyncedDebtPayments(db: Store): UnsyncedDebtPayment[] {
  return waiting<UnsyncedDebtPayment>(db, 'debt_payment');
}

export function getUnsyncedDebtPaymentsCount(db: Store): number {
  return countWaiting(db, 'debt_payment');
}

export function markDebtPaymentSynced(db: Store, localId: string): IpcResult {
  markSent(db, 'debt_payment', 'key', [localId]);
  return { success: true };
}
