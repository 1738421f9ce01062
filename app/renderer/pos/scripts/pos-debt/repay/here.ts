/** Repayments that this computer keeps until the host has uploaded them. */
import type { DebtPayment } from '../../../../../records/sale.ts';
import { cashier } from '../../../lib/context.ts';
import { showToast, updateUnsyncedStatus } from '../../pos-core/index.ts';
import { finish } from './done.ts';
import type { Repayment } from './form.ts';
import { whileRecording } from './window.ts';

/** By customer: a save that was reported as failed may be on the disk. The database knows it by its moment. */
const doubtful = new Map<number, DebtPayment>();

export function earlierSave({ id, amount, payment_method }: Repayment): DebtPayment | undefined {
  const earlier = doubtful.get(id);
  return earlier?.amount === amount && earlier.payment_method === payment_method ? earlier : undefined;
}

export async function repayHere(repayment: Repayment): Promise<void> {
  const { id, amount, payment_method } = repayment;
  const user = cashier();
  const payment = earlierSave(repayment) ?? {
    customer_id: id,
    amount,
    payment_method,
    cashier_id: user?.id || 1,
    cashier_name: user?.display_name || user?.name || 'Кассир',
    created_at: new Date().toISOString(),
  };
  const saved = await whileRecording(id, () => window.DesktopBridge!.saveOfflineDebtPayment!(payment)).catch(
    (error) => {
      console.error('[debt] not saved:', error);
      return { success: false, error: 'Ошибка сохранения' };
    },
  );
  if (!saved.success) {
    doubtful.set(id, payment);
    showToast(saved.error || 'Ошибка сохранения погашения', 'error');
    return;
  }
  doubtful.delete(id);
  finish(repayment);
  updateUnsyncedStatus();
}
