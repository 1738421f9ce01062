import { formatTenge } from '../../lib/amounts.ts';
import { currentCashier, isDesktop } from '../../lib/context.ts';
import { renderCart } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { fillResumedPayment } from '../pos-payment/index.ts';
import { recordSale } from './complete-sale.ts';
import { type KeptSale, markSaleUnanswered, readKeptSale } from './kept-sale.ts';
import { adoptOperationId } from './operation.ts';
import type { Sale } from './records.ts';
import { runSaleAttempt } from './sale-under-way.ts';
import { rememberCharge } from './unrecorded-charge.ts';

const NOTICE_MS = 8000;

/**
 * Finishes a sale for which the previous page got no answer. The sale keeps its operation id, so it is booked
 * once, even if the first request has arrived.
 */
export async function resumeSale(): Promise<void> {
  const kept = await readKeptSale().catch((error) =>
    console.error('[sale] what was kept is not read:', error),
  );
  if (!kept) return;
  const sale = restoreKeptSale(kept);
  const total = formatTenge(sale.total);
  if (kept.isGivenUp) {
    markSaleUnanswered(kept);
    const text = `Чек на ${total} остался без ответа сервера — повторите оплату, дважды он не запишется`;
    showToast(text, 'warning', NOTICE_MS);
    return;
  }
  showToast(`Оплата была прервана — завершаю чек на ${total}`, 'warning', NOTICE_MS);
  fillResumedPayment(sale);
  // In a browser, a refusal does not prove that the first try was not booked. So the sale stays kept as
  // unanswered.
  if (!isDesktop()) markSaleUnanswered(kept);
  // The server books a sale for the cashier who is signed in now. So the sale of another cashier is stored on
  // the till, where the record names that cashier.
  const isOtherCashiers = sale.cashier.cashier_id !== currentCashier()?.id;
  const onTill =
    isDesktop() && (kept.onTill || isOtherCashiers || window.isOfflineMode === true || !isOnline);
  await runSaleAttempt(() => recordSale(sale, onTill));
}

function restoreKeptSale({ sale, lines: kept, discounts, holds = [], loyalty, isGivenUp }: KeptSale): Sale {
  // Use copies: the lines of the receipt may change, but the kept ones must stay as they were sent.
  const lines = kept.map((line) => ({ ...line }));
  const sold = new Map(lines.map((line) => [line, line.quantity]));
  cart = [...lines, ...cart];
  selectedIndex = -1;
  cartDiscountPercent = discounts.receipt;
  itemDiscounts = discounts.products;
  window._restoredPendingNumber = sale.held.source_pending_receipt;
  window._restoredChainId = sale.held.source_chain_id;
  adoptOperationId(sale.operation_id, lines);
  window.adoptHolds?.(holds, sold);
  if (sale.charge) rememberCharge(sale.charge);
  if (loyalty) window.loyaltyPutBack?.(loyalty.member, loyalty.spend);
  // Bonuses are spent only while the payment window is open. An unanswered sale comes back without that
  // window, so the cashier must choose them again.
  if (isGivenUp) window.loyaltyOnPaymentClose?.();
  renderCart();
  return { ...sale, sold };
}
