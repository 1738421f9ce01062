import { sayWhy } from '../../lib/say-why.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';
import { rulesOf } from './registry.ts';

const NUMBER_IS_BACK =
  'Похоже, отсканирован штрихкод — сумма вернулась к прежней. Чтобы добавить товар, закройте окно';
/** Whoever scans one thing after the other looks at the goods, not at the screen. */
const NOTICE_MS = 8000;

/** The scanner has beeped, and the cashier may believe that the goods are in the receipt. A hand types no `code`. */
export function tellIgnored(code = ''): void {
  const { number } = rulesOf(openWindows().at(-1)?.id);
  if (number) sayWhy(number.notice ?? NUMBER_IS_BACK);
  // Scanned again after the payment, this customer's card would be the next one's.
  else if (window.isLoyaltyEnabled?.() && window.isLoyaltyCardCode?.(code))
    sayWhy('Карта клиента не принята');
  else if (code && isProcessingSale) window.tellIncomplete?.();
  else if (code) sayWhy(`Товары не приняты — отсканируйте их ещё раз${whenAgain()}`, NOTICE_MS, 'ignored');
}

function whenAgain(): string {
  if (isOpen('paymentModal')) return ' после оплаты';
  // The history follows it, and would search its receipts for them.
  if (isProcessingRefund) return ' после возврата, во вкладке «Продажи»';
  return openWindows().length > 0 ? ', когда закроется это окно' : '';
}
