/** Sales that the shop server records at once. */
import { setText } from '../../lib/dom.ts';
import { isOpen } from '../../lib/windows.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { refreshOfdShiftTimer } from '../pos-shifts/index.ts';
import { refusalOfGoods } from './charge.ts';
import { warnOfRefusedGoods } from './charge-memory.ts';
import { closeReceipt, safely } from './close.ts';
import { sellAfterFailure } from './here.ts';
import { asBooked, tellBooked, withNoteOf } from './in-doubt.ts';
import { isRepeat } from './kept.ts';
import { onlineSaleMirror, type Recorded, type Sale, type SaleAnswer, salePayload } from './records.ts';
import { _showSaleRejectToast, refusalText } from './refusal.ts';
import { _saleRegisterId } from './register.ts';
import { postSale } from './send.ts';

const SALE_TIMEOUT_MS = 5000;
/**
 * When the time is over, `postSale` throws and `sellAfterFailure` takes the sale on.
 */
const FISCAL_SALE_TIMEOUT_MS = 2500;

/**
 * A thrown error means that the outcome is unknown, while a refusal comes back as an ordinary
 * answer. So the two take different ways out below.
 */
export async function sellOnline(sale: Sale): Promise<void> {
  const payload = salePayload(sale);
  let reply: Awaited<ReturnType<typeof postSale>>;
  try {
    reply = await postSale(payload, sale.force_ofd ? FISCAL_SALE_TIMEOUT_MS : SALE_TIMEOUT_MS);
  } catch (error) {
    await sellAfterFailure(sale, payload, error);
    return;
  }
  const { status, answer } = reply;
  // Runs for refusals too, before `success` is looked at.
  safely(() => window.loyaltyOnSaleResponse?.(answer));
  if (answer.success) {
    // On a repeat the server may answer for the earlier try, whose details can differ from this
    // one. `asBooked` gives back this same object, another sale, or nothing; with nothing, the
    // sale is finished as it stands now.
    const booked = isRepeat() && answer.sale_id ? await asBooked(sale, answer.sale_id) : sale;
    if (booked === sale) return finish(sale, answer);
    safely(() => tellBooked(booked));
    return finish(booked ? withNoteOf(sale, booked) : sale, answer);
  }
  // Returns before the general refusal messages, so a refusal of goods after a card charge gets
  // one warning of its own.
  if (sale.charge && (await refusalOfGoods(sale))) {
    warnOfRefusedGoods(sale.charge, refusalText(status, answer));
    return;
  }
  _showSaleRejectToast(status, answer);
  // The cart may have changed while the request ran, but `sale.total` is fixed since the payment
  // started. The argument is true when they differ.
  window._warnTerminalChargedNoSale?.(getCartTotal() !== sale.total);
}

async function finish(sale: Sale, answer: SaleAnswer): Promise<void> {
  // The page's loyalty block is used only if the answer mentions loyalty; otherwise the one made
  // with the sale stays.
  const recorded: Recorded = {
    sale_id: answer.sale_id,
    receipt_number: String(answer.receipt_number ?? ''),
    // A repeat is answered with the change of the first attempt, whatever was handed over now.
    change: isRepeat() ? sale.change : (answer.change ?? sale.change),
    fiscal: answer.fiscal ?? null,
    fiscal_number: answer.fiscal_number ?? null,
    loyalty: (answer.loyalty && safely(() => window.loyaltyReceiptInfo?.())) || sale.loyaltyInfo,
  };
  // Comes before the first await, so closing the receipt does not wait for the till's database.
  closeReceipt(sale, recorded);
  announce(sale, recorded.receipt_number, answer);
  // Whoever opens the history after the link is lost must find the sale there.
  await keepMirror(sale, recorded);
  if (answer.next_receipt_number) setText('receiptNumber', answer.next_receipt_number);
  if (isOpen('historyModal')) safely(() => window.loadSalesHistory?.(1));
}

/**
 * The first match wins: a fiscal number on a requested fiscal receipt outranks `fiscal_error`, and
 * a sale without `force_ofd` still warns if the answer has that error.
 */
function announce(sale: Sale, number: string, { debt, fiscal_error, fiscal_number }: SaleAnswer): void {
  if (sale.customer && debt) showToast(`Чек №${number} - в долг: ${debt.customer_name}`);
  else if (sale.force_ofd && fiscal_number) showToast(`Чек №${number} фискализирован (${fiscal_number})`);
  else if (fiscal_error || sale.force_ofd) {
    // The operator's shift may have run out.
    refreshOfdShiftTimer();
    const text = `Чек №${number} оформлен, но ОФД не ответил — чек попал в «Нефискализированные»`;
    showToast(text, 'warning', 6000);
  } else showToast(`Чек №${number} оформлен`);
}

/**
 * Never rejects: the server already has the sale, so a failed copy is only logged and `finish`
 * goes on. Without the bridge nothing is stored.
 */
async function keepMirror(sale: Sale, recorded: Recorded): Promise<void> {
  try {
    const mirror = onlineSaleMirror(sale, recorded, _saleRegisterId());
    const answer = await window.DesktopBridge?.saveOnlineSale?.(mirror);
    // The host can also report a failure without throwing.
    if (answer && !answer.success) console.error('[sale] no local copy:', answer.error);
  } catch (error) {
    console.error('[sale] no local copy:', error);
  }
}
