import { isDesktop } from '../../lib/context.ts';
import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showToast } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { stoppedByUnusedCharge } from './charge.ts';
import { completeSale, endsAsEarlierAttempt, sendSale } from './complete.ts';
import { fixSale } from './fix.ts';
import { readPayment } from './payment.ts';
import type { Sale } from './records.ts';
import { saleUnderWay, whileSelling } from './under-way.ts';

/**
 * "ОПЛАТА С ОФД": a cash sale whose customer asks for a fiscal receipt, in a shop that has only its cashless sales
 * fiscalised. The wish travels with the sale, also when that stays on this computer. Prices and bans are left to
 * the server.
 */
export async function completeSaleWithOfd(): Promise<void> {
  if (saleUnderWay()) return;
  dropFocus();
  if (paymentMethod !== 'cash') {
    showToast('Кнопка "ОПЛАТА С ОФД" работает только для наличных', 'warning');
    return completeSale();
  }
  if (cart.length === 0) return;
  const payment = readPayment();
  if (typeof payment === 'string') return showToast(payment, 'error');
  const endBusy = showBusy();
  await whileSelling(async () => {
    const sale: Sale = { ...fixSale(payment), force_ofd: true };
    if ((await endsAsEarlierAttempt(sale)) || stoppedByUnusedCharge(sale)) return;
    // Even a line that counts as lost is tried: the customer stands waiting for that paper.
    await sendSale(sale, isDesktop() && _isLocalShiftMode());
  });
  endBusy();
}

function showBusy(): () => void {
  const button = find<HTMLButtonElement>('btnPayWithOfd');
  if (!button) return () => {};
  const { textContent } = button;
  Object.assign(button, { disabled: true, textContent: 'Оплата...' });
  return () => Object.assign(button, { disabled: false, textContent });
}
