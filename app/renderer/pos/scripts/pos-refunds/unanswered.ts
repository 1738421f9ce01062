/**
 * A refund whose window is gone without an answer: the page died, or the cashier gave up. If the server has it, its
 * history says "refunded" while the customer has got nothing. So the till asks until it knows, and tells the cashier.
 * It sends nothing by itself: the customer may have left with his goods.
 */
import { tenge } from '../../lib/amounts.ts';
import { type Answer, DOUBT_MS } from '../../lib/server.ts';
import { isPageHeld } from '../../lib/way-out.ts';
import { openWindows } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { endAttempt, forgetSent, type SentRefund, sentRefundOf, sentRefunds } from './attempts.ts';
import { noteRecorded, printRecorded, showRefundedSale } from './recorded.ts';
import type { Refund, RefundAnswer } from './records.ts';
import { askAboutSale } from './send.ts';
import { saleInWindow } from './state.ts';

const LOOK_EVERY_MS = 3000;
/** Nobody stands at the till for so long. */
const REMEMBERED_MS = 12 * 3600_000;
const NOTICE_MS = 20_000;

/** Money for one customer is not named while another one's is being counted. */
const isGoodMoment = () => isOnline && !window.isOfflineMode && !saleInWindow() && !isPageHeld();

export function watchUnansweredRefunds(): void {
  setTimeout(async () => {
    try {
      for (const note of sentRefunds()) if (isGoodMoment()) await settle(note);
    } finally {
      watchUnansweredRefunds();
    }
  }, LOOK_EVERY_MS);
}

async function settle({ refund, at }: SentRefund): Promise<void> {
  const age = Math.abs(Date.now() - at);
  const answer = await askAboutSale(refund);
  if (!isGoodMoment() || sentRefundOf(refund) !== refund) return;
  if (!answer) return age > REMEMBERED_MS ? forgetSent(refund) : undefined;
  const receipt = `по чеку №${refund.sale.receipt_number || refund.id}`;
  const which = `${receipt} на ${tenge(refund.total)}`;
  if (answer === 'none') {
    if (age < DOUBT_MS) return;
    forgetSent(refund);
    return showToast(`Возврат ${which} не записан — оформите его заново`, 'warning', NOTICE_MS);
  }
  if (!answer.success) {
    endAttempt(refund);
    return showToast(`Возврат ${which} не записан: по этому чеку оформлен другой`, 'warning', NOTICE_MS);
  }
  await noteRecorded(refund, answer);
  showToast(
    `Возврат #${answer.refund_id} ${receipt} записан — ${whatIsLeft(refund, answer)}`,
    'warning',
    NOTICE_MS,
  );
  printRecorded(refund, answer);
  if (cart.length === 0 && openWindows().every(({ id }) => id === 'historyModal')) showRefundedSale(refund);
}

/** Names only what leaves the drawer; where nothing does, it says where the money is. */
function whatIsLeft(
  { terminal, left, total }: Refund,
  { paid_out = 0, from_debt = 0 }: Answer<RefundAnswer>,
): string {
  if (paid_out > 0) return `выдайте ${tenge(paid_out)} наличными, если ещё не выдали`;
  if (from_debt > 0) return `${tenge(from_debt)} списано с долга, деньги не выдавайте`;
  const byHand = terminal ? left : total;
  return byHand > 0
    ? `верните ${tenge(byHand)} картой, если ещё не вернули`
    : `${tenge(total)} уже вернулось на карту, деньги не выдавайте`;
}
