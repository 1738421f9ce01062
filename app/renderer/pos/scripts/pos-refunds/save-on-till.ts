/** Refunds that this computer keeps until the host has uploaded them. */
import { formatTenge } from '../../lib/amounts.ts';
import { showToast, updateUnsyncedStatus } from '../pos-core/index.ts';
import { printRefundReceipt } from '../pos-print/index.ts';
import { endRefundAttempt } from './attempts.ts';
import { _refundDrawerOpts, localRefundData, type Refund, refundRecord } from './records.ts';
import { forgetReturnedMoney } from './return-card-money.ts';
import { hasPaymentSplit, refundWays } from './sums.ts';
import { hideRefundWindow } from './window.ts';

/** True once the refund is on the disk; nothing that fails afterwards takes that back. */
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
    // The window with the split is gone, and the whole sum must not leave the drawer.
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

/** With the server's `refund_id` the record is kept as sent. */
export async function saveRefundRecord(
  refund: Refund,
  recorded?: { refund_id?: number; total?: number; from_debt?: number },
): Promise<boolean> {
  try {
    const answer = await window.DesktopBridge?.saveOfflineRefund?.({ ...refundRecord(refund), ...recorded });
    if (answer && !answer.success) console.error('[refund] not saved:', answer.error);
    return Boolean(answer?.success);
  } catch (error) {
    console.error('[refund] not saved:', error);
    return false;
  }
}

function printLocalRefund(refund: Refund): void {
  if (!window.printerSettings?.auto_print) return;
  const data = localRefundData(refund);
  // Without the sale's split nobody knows that the left part was cash.
  const isSplitUnknown = refund.sale.payment_method === 'mixed' && !hasPaymentSplit(refund.sale);
  printRefundReceipt(data, false, _refundDrawerOpts(data, isSplitUnknown));
}

/** The host has put back the parts of bundles with the record. */
async function returnToStock({ rows }: Refund): Promise<void> {
  for (const { product_id, refundQuantity } of rows.filter((row) => !row.is_bundle)) {
    try {
      await window.DesktopBridge?.updateProductStock?.(product_id, refundQuantity);
    } catch (error) {
      console.error('[refund] the stock did not follow:', error);
    }
  }
}
