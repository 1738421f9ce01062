/** Stores refunds on the till until the host has uploaded them. */
import { formatTenge } from '../../lib/amounts.ts';
import { showToast, updateUnsyncedStatus } from '../pos-core/index.ts';
import { printRefundReceipt } from '../pos-print/index.ts';
import { endRefundAttempt } from './attempts.ts';
import { _refundDrawerOpts, localRefundData, type Refund, refundRecord } from './records.ts';
import { forgetReturnedMoney } from './return-card-money.ts';
import { hasPaymentSplit, refundWays } from './sums.ts';
import { hideRefundWindow } from './window.ts';

/** Returns true as soon as the refund is on the disk. Whatever fails after that doesn't change the result. */
export async function saveRefundOffline(refund: Refund): Promise<boolean> {
  if (!(await saveRefundRecord(refund))) return false;
  const { sale, attempt, total, left, right } = refund;
  endRefundAttempt(refund);
  hideRefundWindow();
  showToast(
    `Возврат ${attempt.local_id} сохранён (оффлайн) на ${formatTenge(total)}`,
    'success',
    8000,
    'refund',
  );
  forgetReturnedMoney(refund);
  if (left > 0 && right > 0) {
    // The closed window showed how much goes back in each way, such as cash and card. This notice repeats it.
    // Otherwise the cashier might pay the whole sum in cash.
    const ways = refundWays(sale, refund).map(([name, amount]) => `${name}: ${formatTenge(amount)}`);
    showToast(ways.join('\n'), 'info', 8000, 'refund');
  }
  try {
    printLocalRefund(refund);
  } catch (error) {
    console.error('Ошибка печати:', error);
  }
  await returnToStock(refund);
  updateUnsyncedStatus();
  return true;
}

/** If `recorded` has the server's `refund_id`, the refund is stored as already sent. */
export async function saveRefundRecord(
  refund: Refund,
  recorded?: { refund_id?: number; total?: number; from_debt?: number },
): Promise<boolean> {
  try {
    const answer = await window.DesktopBridge?.saveOfflineRefund?.({ ...refundRecord(refund), ...recorded });
    if (answer && !answer.success) console.error('[refund] not saved:', answer.error);
    if (answer?.local_id) refund.attempt.local_id = answer.local_id;
    return Boolean(answer?.success);
  } catch (error) {
    console.error('[refund] not saved:', error);
    return false;
  }
}

function printLocalRefund(refund: Refund): void {
  if (!window.printerSettings?.auto_print) return;
  const data = localRefundData(refund);
  // If the sale doesn't say how it was split, nobody knows whether the left part was cash.
  const isSplitUnknown = refund.sale.payment_method === 'mixed' && !hasPaymentSplit(refund.sale);
  printRefundReceipt(data, false, _refundDrawerOpts(data, isSplitUnknown));
}

/** Leaves out bundles: the host has returned their parts to the stock when it stored the refund. */
async function returnToStock({ rows }: Refund): Promise<void> {
  for (const { product_id, refundQuantity } of rows.filter((row) => !row.is_bundle)) {
    try {
      await window.DesktopBridge?.updateProductStock?.(product_id, refundQuantity);
    } catch (error) {
      console.error('[refund] the stock did not follow:', error);
    }
  }
}
