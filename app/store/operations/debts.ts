import { randomUUID } from 'node:crypto';
import type { IpcResult } from '../../records/result.ts';
import type { DebtPayment, UnsyncedDebtPayment } from '../../records/sale.ts';
import { countRepayment } from '../balances.ts';
import { countWaiting, markSent, send, waiting } from '../outbox.ts';
import { change, one, type Store } from '../store.ts';

/**
 * Answers once the repayment is on the disk, inside a batch too. It has no number before that, so customer, sum and
 * moment tell a second attempt from a second repayment.
 */
export function saveOfflineDebtPayment(db: Store, payment: DebtPayment): IpcResult & { local_id?: string } {
  const stored = one<{ key: string }>(
    db,
    `SELECT key FROM outbox WHERE kind = 'debt_payment' AND CASE WHEN json_valid(record) THEN
       record ->> 'customer_id' = ? AND record ->> 'amount' = ? AND record ->> 'created_at' = ? END`,
    payment.customer_id,
    payment.amount,
    payment.created_at,
  );
  if (stored) return { success: true, local_id: stored.key };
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
