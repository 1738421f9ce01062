/**
 * The details of a sale. All rows are written each time, so that nothing of the previous sale stays there.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { amountOrZero, formatTenge, setAmount } from '../../../lib/amounts.ts';
import { shopRules } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import type { HistoryLoyalty, HistorySale } from '../records.ts';
import { getPaymentText } from '../texts.ts';
import { historyDiscountText, loyaltyText, percentText, terminalText } from './texts.ts';

/** A row without a text is hidden. */
function setDetailRow(name: string, text: string | false | null | undefined): void {
  // Callers pass `condition && text`, so a failed condition arrives here as false: it hides the
  // row and empties its text.
  setShown(`historyDetail${name}Row`, Boolean(text));
  setText(`historyDetail${name}`, text || '');
}

/**
 * Takes sales from the server, converted local sales and the few fields of a repayment. Missing
 * optional amounts count as zero and hide their rows. The fiscal status, the note and the buttons
 * are drawn by separate calls.
 */
export function drawSaleDetails(sale: HistorySale): void {
  const method = sale.payment_method;
  const bank = method === 'card' && sale.bank_name ? ` · ${sale.bank_name}` : '';
  setText('historyDetailId', sale.receipt_number ?? '');
  setText('historyDetailDate', sale.created_at || '-');
  setText('historyDetailPayment', getPaymentText(method) + bank);
  setAmount('historyDetailTotal', sale.total);

  // The first part of a mixed payment is in `cash_amount` even if it went through a bank.
  // `bank_name_left` tells the two cases apart, so only the label changes.
  setText('historyDetailCashLabel', sale.bank_name_left ? 'Картой:' : 'Наличными:');
  setDetailRow('Cash', method === 'mixed' && formatTenge(sale.cash_amount));
  setDetailRow('Card', method === 'mixed' && formatTenge(sale.card_amount));
  // `change` wins over `change_amount` if both are there. For other payment methods the change
  // counts as zero, whatever the record holds.
  const change =
    method === 'cash' || method === 'mixed' ? amountOrZero(sale.change ?? sale.change_amount) : 0;
  // The received sum is shown only together with change. For a total of 1300, 2000 received and
  // 700 change fill both rows; an exact payment hides both.
  setDetailRow('Received', change > 0 && formatTenge(sale.received));
  setDetailRow('Change', change > 0 && formatTenge(change));
  setDetailRow('Terminal', terminalText(sale));
  const discount = amountOrZero(sale.discount_amount);
  setDetailRow(
    'Discount',
    discount > 0 && historyDiscountText(amountOrZero(sale.total), discount, sale.loyalty),
  );
  renderHistoryServiceFee(sale);
  setDetailRow('Delivery', amountOrZero(sale.delivery_cost) > 0 && `+${formatTenge(sale.delivery_cost)}`);
  renderHistoryCustomer(sale);
  renderHistoryLoyalty(sale.loyalty);
}

/** Shows the fee that the customer has paid, not the shop's current fee. */
function renderHistoryServiceFee(sale: HistorySale | null): void {
  const fee = amountOrZero(sale?.service_fee_amount);
  // The name stored with the sale comes first. The shop's present name is used only if the sale
  // has none, and the fixed word if both are empty.
  const name = sale?.service_fee_name || shopRules().service_fee_name || 'Обслуживание';
  setText('historyDetailServiceFeeLabel', `${name}${percentText(sale?.service_fee_percent)}:`);
  setDetailRow('ServiceFee', fee > 0 && `+${formatTenge(fee)}`);
}

function renderHistoryCustomer(sale: HistorySale | null): void {
  setDetailRow('Customer', sale?.customer_name?.trim());
}

function renderHistoryLoyalty(loyalty?: HistoryLoyalty | null): void {
  setDetailRow('Loyalty', loyaltyText(loyalty));
}

/**
 * `sale` is null for a local sale and for a repayment: they can't be sent to the fiscal operator from here.
 */
export function drawFiscalState(sale: HistorySale | null): void {
  const hasOperator = ['webkassa', 'rekassa'].includes(shopRules().ofd_provider ?? '');
  // Sending is offered only for a sale without a fiscal number, in a shop with one of the two
  // operators above, and not for a sale on debt.
  const maySendToOfd = sale !== null && !sale.fiscal_number && hasOperator && sale.payment_method !== 'debt';
  // A sale that has a number keeps its row even if the shop has no such operator now. Without a
  // number, the row appears only together with the send button.
  setShown('historyDetailOfdRow', Boolean(sale?.fiscal_number) || maySendToOfd);
  setShown('btnSendToOfd', maySendToOfd);
  // The status is written even when its row is hidden; otherwise the number of the previous sale
  // would stay in the element.
  if (!sale?.fiscal_number) setFiscalStatus('pending', 'Не отправлен');
  else setFiscalStatus('success', '✓ Фискализирован', makeElement('small', {}, `ФП: ${sale.fiscal_number}`));
}

/**
 * `replaceChildren` inserts strings as text nodes, so their content isn't parsed as HTML. The kind
 * replaces the whole class list, which drops the previous colour class.
 */
export function setFiscalStatus(kind: 'success' | 'pending', ...content: (Node | string)[]): void {
  const status = findById('historyDetailOfdStatus');
  if (!status) return;
  status.className = `ofd-status ofd-status-${kind}`;
  status.replaceChildren(...content);
}

/**
 * Null hides the banner and empties both texts, so a sale without a note doesn't keep an earlier
 * one.
 */
export function drawDetailsNote(note: [title: string, text: string] | null): void {
  setShown('historyRefundBanner', note !== null);
  setText('historyRefundTitle', note?.[0] ?? '');
  setText('historyRefundInfo', note?.[1] ?? '');
}
