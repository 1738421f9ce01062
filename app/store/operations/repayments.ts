import { randomUUID } from 'node:crypto';
import type { IpcResult } from '../../records/result.ts';
import type { DebtPayment, UnsyncedDebtPayment } from '../../records/sale.ts';
import { subtractRepaymentFromDebt } from '../balances.ts';
import { addToOutbox, countUnsent, markSent, unsentRecords } from '../outbox.ts';
import { inTransaction, type Store, selectOne } from '../store.ts';

/**
 * Returns after the repayment is on the disk, also during a save batch. The page saves a repayment without an
 * id. So a record with the same customer, amount and time is taken for the same repayment.
 */
export function saveOfflineDebtPayment(db: Store, payment: DebtPayment): IpcResult & { local_id?: string } {
  const storedRow = selectOne<{ key: string }>(
    db,
    `SELECT key FROM outbox WHERE kind = 'debt_payment' AND CASE WHEN json_valid(record) THEN
       record ->> 'customer_id' = ? AND record ->> 'amount' = ? AND record ->> 'created_at' = ? END`,
    payment.customer_id,
    payment.amount,
    payment.created_at,
  );
  if (storedRow) return { success: true, local_id: storedRow.key };
  // The server recognises a repayment only by this id. So the id must be unique among all tills.
  const local_id = `DEBT-${randomUUID()}`;
  const saveRepayment = () => {
    addToOutbox(db, 'debt_payment', { ...payment, local_id }, local_id);
    subtractRepaymentFromDebt(db, payment);
  };
  inTransaction(db, saveRepayment, true);
  return { success: true, local_id };
}

/** Oldest first. */
export function getUnsyncedDebtPayments(db: Store): UnsyncedDebtPayment[] {
  return unsentRecords<UnsyncedDebtPayment>(db, 'debt_payment');
}

export function getUnsyncedDebtPaymentsCount(db: Store): number {
  return countUnsent(db, 'debt_payment');
}

export function markDebtPaymentSynced(db: Store, localId: string): IpcResult {
  markSent(db, 'debt_payment', 'key', [localId]);
  return { success: true };
}
