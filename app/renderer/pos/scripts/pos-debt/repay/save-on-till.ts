/** Stores repayments on the till until the host has uploaded them. */
import type { DebtPayment } from '../../../../../records/sale.ts';
import { currentCashier } from '../../../lib/context.ts';
import { showToast, updateUnsyncedStatus } from '../../pos-core/index.ts';
import { finishRepayment } from './finish-repayment.ts';
import type { Repayment } from './repayment-form.ts';
import { runRecording } from './window.ts';

/**
 * Repayments whose saving has failed, by the customer's id. They may be on the disk all the same. A retry
 * keeps `created_at`, so that the database recognises the repayment and doesn't store it twice.
 */
const unconfirmedSaves = new Map<number, DebtPayment>();

export function findUnconfirmedSave({ id, amount, payment_method }: Repayment): DebtPayment | undefined {
  const earlier = unconfirmedSaves.get(id);
  return earlier?.amount === amount && earlier.payment_method === payment_method ? earlier : undefined;
}

export async function saveRepaymentOnTill(repayment: Repayment): Promise<void> {
  const { id, amount, payment_method } = repayment;
  const user = currentCashier();
  const payment = findUnconfirmedSave(repayment) ?? {
    customer_id: id,
    amount,
    payment_method,
    cashier_id: user?.id || 1,
    cashier_name: user?.display_name || user?.name || 'Кассир',
    created_at: new Date().toISOString(),
  };
  const saved = await runRecording(id, () => window.DesktopBridge!.saveOfflineDebtPayment!(payment)).catch(
    (error) => {
      console.error('[debt] not saved:', error);
      return { success: false, error: 'Ошибка сохранения' };
    },
  );
  if (!saved.success) {
    unconfirmedSaves.set(id, payment);
    showToast(saved.error || 'Ошибка сохранения погашения', 'error');
    return;
  }
  unconfirmedSaves.delete(id);
  finishRepayment(repayment);
  updateUnsyncedStatus();
}
