import { isDesktop } from '../../lib/context.ts';
import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showToast } from '../pos-core/index.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';
import { captureSale } from './capture-sale.ts';
import { stopForUnusedCharge } from './charge-card.ts';
import { completeSale, recordSale, resolveEarlierAttempt } from './complete-sale.ts';
import { readPayment } from './read-payment.ts';
import type { Sale } from './records.ts';
import { runSaleAttempt, saleUnderWay } from './sale-under-way.ts';

/**
 * The button "ОПЛАТА С ОФД", for shops that send only cashless sales to the fiscal operator: a customer pays
 * in cash and asks for a fiscal receipt. A sale that is stored on the till contains this wish, too. The till
 * does not check the goods for missing prices and selling bans here: only the server does.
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
  const enableFiscalButton = disableFiscalButton();
  await runSaleAttempt(async () => {
    const sale: Sale = { ...captureSale(payment), force_ofd: true };
    if ((await resolveEarlierAttempt(sale)) || stopForUnusedCharge(sale)) return;
    // Try the server even if the till counts as offline: the customer waits for the fiscal receipt.
    await recordSale(sale, isDesktop() && _isLocalShiftMode());
  });
  enableFiscalButton();
}

function disableFiscalButton(): () => void {
  const button = findById<HTMLButtonElement>('btnPayWithOfd');
  if (!button) return () => {};
  const { textContent } = button;
  Object.assign(button, { disabled: true, textContent: 'Оплата...' });
  return () => Object.assign(button, { disabled: false, textContent });
}
