/** Sales that go directly to the server. */
import { setText } from '../../lib/dom.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { keepReceivedAmount } from '../pos-payment/index.ts';
import { refreshOfdShiftTimer } from '../pos-shifts/index.ts';
import { findGoodsRefusal } from './charge-card.ts';
import { closeReceipt, runSafely } from './close-receipt.ts';
import { isRepeatedSale, keepRefusedSale } from './kept-sale.ts';
import { postSale } from './post-sale.ts';
import { onlineSaleMirror, type RecordedSale, type Sale, type SaleAnswer, salePayload } from './records.ts';
import { _showSaleRejectToast, refusalText } from './refusal.ts';
import { _saleRegisterId } from './register.ts';
import { offerSignIn, sellAfterServerFailure } from './sell-on-till.ts';
import { readBookedSale, warnOfBookedSale, withCashHandedOver } from './unanswered-sale.ts';
import { orphanRefusedChargeAndWarn } from './unrecorded-charge.ts';

const SALE_TIMEOUT_MS = 5000;
/**
 * A fiscal sale gives up after 2.5 s instead of 5 s. On the desktop, it then goes to the till that
 * much sooner.
 */
const FISCAL_SALE_TIMEOUT_MS = 2500;

/**
 * Sends the sale and ends in one of three ways: the receipt is closed as booked, the refusal is
 * shown, or the outcome is unknown and `sellAfterServerFailure` takes over.
 */
export async function sellOnline(sale: Sale): Promise<void> {
  const payload = salePayload(sale);
  let reply: Awaited<ReturnType<typeof postSale>>;
  try {
    reply = await postSale(payload, sale.force_ofd ? FISCAL_SALE_TIMEOUT_MS : SALE_TIMEOUT_MS);
  } catch (error) {
    // An error here does not prove that the sale was not booked, so the same payload is passed on,
    // and its operation id still identifies the sale.
    await sellAfterServerFailure(sale, payload, error);
    return;
  }
  const { status, answer } = reply;
  runSafely(() => window.loyaltyOnSaleResponse?.(answer));
  if (answer.success) {
    // Only a repeated sale needs this look at the server, because an earlier try with other
    // payment terms may be the one that was booked.
    const booked = isRepeatedSale() && answer.sale_id ? await readBookedSale(sale, answer.sale_id) : sale;
    // Comparing by identity is enough: `readBookedSale` returns the very same object if the terms
    // match.
    if (booked === sale) return finishOnlineSale(sale, answer);
    runSafely(() => warnOfBookedSale(booked));
    // Null means that the booked terms could not be read, so the receipt closes with the current
    // ones. Otherwise the change is worked out anew: if 800 was booked in cash and the customer
    // now hands over 1000, the change is 200.
    return finishOnlineSale(booked ? withCashHandedOver(sale, booked) : sale, answer);
  }
  // If the total has changed, the server has refused bonuses, not goods.
  const hasNewSum = getCartTotal() !== sale.total;
  if (hasNewSum && sale.payment_method === 'cash') keepReceivedAmount(sale.received);
  // Goods are checked only if a terminal has taken money and the total still stands. If they are
  // the cause, the charge is set aside and the usual refusal messages are skipped.
  if (sale.charge && !hasNewSum && (await findGoodsRefusal(sale))) {
    orphanRefusedChargeAndWarn(sale.charge, refusalText(status, answer));
    return;
  }
  if (status === 401) {
    // Keep the sale before offering to sign in, since the receipt is restored from it afterwards.
    keepRefusedSale();
    offerSignIn();
  }
  _showSaleRejectToast(status, answer);
  window._warnTerminalChargedNoSale?.(hasNewSum);
}

async function finishOnlineSale(sale: Sale, answer: SaleAnswer): Promise<void> {
  const recorded: RecordedSale = {
    sale_id: answer.sale_id,
    receipt_number: String(answer.receipt_number ?? ''),
    // If a sale is sent again, the server answers with the change of the first try, although the customer may
    // have handed over another sum now.
    change: isRepeatedSale() ? sale.change : (answer.change ?? sale.change),
    fiscal: answer.fiscal ?? null,
    fiscal_number: answer.fiscal_number ?? null,
    loyalty: (answer.loyalty && runSafely(() => window.loyaltyReceiptInfo?.())) || sale.loyaltyInfo,
  };
  // Close the receipt before the copy is written, so that a slow disk does not hold it open.
  closeReceipt(sale, recorded);
  showOnlineSaleToast(sale, recorded.receipt_number, answer);
  // Store a copy on the till, so that the history shows this sale after the connection is lost, too.
  await saveSaleCopy(sale, recorded);
  if (answer.next_receipt_number) setText('receiptNumber', answer.next_receipt_number);
  if (isWindowOpen('historyModal')) runSafely(() => window.loadSalesHistory?.(1));
}

function showOnlineSaleToast(
  sale: Sale,
  number: string,
  { debt, fiscal_error, fiscal_number }: SaleAnswer,
): void {
  // A sale on debt is announced as such only if the server confirms the debt in its answer.
  if (sale.customer && debt) showToast(`Чек №${number} - в долг: ${debt.customer_name}`);
  else if (sale.force_ofd && fiscal_number) showToast(`Чек №${number} фискализирован (${fiscal_number})`);
  else if (fiscal_error || sale.force_ofd) {
    // Perhaps the shift at the fiscal operator has ended. So update the reminder to close the shift.
    refreshOfdShiftTimer();
    const text = `Чек №${number} оформлен, но ОФД не ответил — чек попал в «Нефискализированные»`;
    showToast(text, 'warning', 6000);
  } else showToast(`Чек №${number} оформлен`);
}

/**
 * Failures are only logged, because the server has already booked the sale. Without the desktop
 * bridge, nothing is stored.
 */
async function saveSaleCopy(sale: Sale, recorded: RecordedSale): Promise<void> {
  try {
    const mirror = onlineSaleMirror(sale, recorded, _saleRegisterId());
    const answer = await window.DesktopBridge?.saveOnlineSale?.(mirror);
    // The host can also report a failure in its answer, without throwing.
    if (answer && !answer.success) console.error('[sale] no local copy:', answer.error);
  } catch (error) {
    console.error('[sale] no local copy:', error);
  }
}
