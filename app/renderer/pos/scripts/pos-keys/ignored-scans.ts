import { showReason } from '../../lib/show-reason.ts';
import { isWindowOpen, listOpenWindows } from '../../lib/windows.ts';
import { upperNumberField } from './window-registry.ts';

const NUMBER_RESTORED =
  'Похоже, отсканирован штрихкод — сумма вернулась к прежней. Чтобы добавить товар, закройте окно';
/** This notice stays long, because a cashier who scans several goods doesn't look at the screen. */
const NOTICE_MS = 8000;

/**
 * Tells the cashier that a scan was ignored. The scanner has beeped, so the goods seem to be in the receipt.
 * `code` is empty if a hand may have typed it.
 */
export function showIgnoredScanNotice(code = ''): void {
  const number = upperNumberField();
  if (number) showReason(number.notice ?? NUMBER_RESTORED);
  // Don't ask for another scan of a loyalty card: after the payment it would count for the next customer.
  else if (window.isLoyaltyEnabled?.() && window.isLoyaltyCardCode?.(code))
    showReason('Бонусная карта не принята');
  else if (code && isProcessingSale) window.tellIncomplete?.();
  else if (code)
    showReason(`Товары не приняты — отсканируйте их ещё раз${whenToScanAgain()}`, NOTICE_MS, 'ignored');
}

function whenToScanAgain(): string {
  if (isWindowOpen('paymentModal')) return ' после оплаты';
  // After a refund the history opens, where a scan searches for receipts. So the cashier must leave it first.
  if (isProcessingRefund) return ' после возврата, во вкладке «Продажи»';
  return listOpenWindows().length > 0 ? ', когда закроется это окно' : '';
}

/**
 * Until the page has loaded, nothing handles codes from the serial port. They leave no text in any field, so
 * without a notice nobody would miss the goods.
 */
export function warnOfSerialScansWhileLoading(): void {
  window.DesktopBridge?.scanner?.onCode?.(() => {
    if (document.readyState !== 'loading') return;
    document.addEventListener('DOMContentLoaded', () => window.tellIncomplete?.());
  });
}
