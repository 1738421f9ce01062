import { showReason } from '../../lib/show-reason.ts';
import { isWindowOpen, listOpenWindows } from '../../lib/windows.ts';
import { windowRulesOf } from './window-registry.ts';

const NUMBER_RESTORED =
  'Похоже, отсканирован штрихкод — сумма вернулась к прежней. Чтобы добавить товар, закройте окно';
/** Whoever scans one thing after the other looks at the goods, not at the screen. */
const NOTICE_MS = 8000;

/** The scanner has beeped, and the cashier may believe that the goods are in the receipt. A hand types no `code`. */
export function showIgnoredScanNotice(code = ''): void {
  const { number } = windowRulesOf(listOpenWindows().at(-1)?.id);
  if (number) showReason(number.notice ?? NUMBER_RESTORED);
  // Scanned again after the payment, this customer's card would be the next one's.
  else if (window.isLoyaltyEnabled?.() && window.isLoyaltyCardCode?.(code))
    showReason('Карта клиента не принята');
  else if (code && isProcessingSale) window.tellIncomplete?.();
  else if (code)
    showReason(`Товары не приняты — отсканируйте их ещё раз${whenToScanAgain()}`, NOTICE_MS, 'ignored');
}

function whenToScanAgain(): string {
  if (isWindowOpen('paymentModal')) return ' после оплаты';
  // The history follows it, and would search its receipts for them.
  if (isProcessingRefund) return ' после возврата, во вкладке «Продажи»';
  return listOpenWindows().length > 0 ? ', когда закроется это окно' : '';
}
