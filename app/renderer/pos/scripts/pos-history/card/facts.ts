/** The rows of the card. Every opening writes all of them, so that nothing of an earlier receipt stays. */
import { make } from '../../../../lib/elements.ts';
import { amountOf, setAmount, tenge } from '../../../lib/amounts.ts';
import { shopRules } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import type { HistoryLoyalty, HistorySale } from '../records.ts';
import { getPaymentText } from '../texts.ts';
import { historyDiscountText, loyaltyText, percentText, terminalText } from './texts.ts';

/** A row without a text is hidden. */
function setFact(name: string, text: string | false | null | undefined): void {
  // False, null, undefined and an empty string are treated alike: the row is hidden and its old
  // text is removed.
  setShown(`historyDetail${name}Row`, Boolean(text));
  setText(`historyDetail${name}`, text || '');
}

/**
 * Fills the rows from one record, which may be partial: a repayment brings only a title, a date, a
 * method, a total and a customer. The discount, fee and delivery rows then hide, because their
 * missing amounts count as zero.
 */
export function drawFacts(sale: HistorySale): void {
  const method = sale.payment_method;
  // The bank is added to the method only for a pure card payment. A mixed payment shows its parts
  // in their own rows instead.
  const bank = method === 'card' && sale.bank_name ? ` · ${sale.bank_name}` : '';
  setText('historyDetailId', sale.receipt_number ?? '');
  setText('historyDetailDate', sale.created_at || '-');
  setText('historyDetailPayment', getPaymentText(method) + bank);
  setAmount('historyDetailTotal', sale.total);

  // With `bank_name_left` the first part of a mixed payment was also taken by a bank, so the row
  // that shows `cash_amount` must not be labelled as cash.
  setText('historyDetailCashLabel', sale.bank_name_left ? 'Картой:' : 'Наличными:');
  setFact('Cash', method === 'mixed' && tenge(sale.cash_amount));
  setFact('Card', method === 'mixed' && tenge(sale.card_amount));
  // The `??` keeps a `change` of 0 and doesn't go on to `change_amount`; only null or undefined
  // does that.
  const change = method === 'cash' || method === 'mixed' ? amountOf(sale.change ?? sale.change_amount) : 0;
  // Both rows depend on the change, not on the received sum. A sale of 1300 paid with exactly 1300
  // shows neither; paid with 2000 it shows 2000 and 700.
  setFact('Received', change > 0 && tenge(sale.received));
  setFact('Change', change > 0 && tenge(change));
  setFact('Terminal', terminalText(sale));
  const discount = amountOf(sale.discount_amount);
  setFact('Discount', discount > 0 && historyDiscountText(amountOf(sale.total), discount, sale.loyalty));
  renderHistoryServiceFee(sale);
  setFact('Delivery', amountOf(sale.delivery_cost) > 0 && `+${tenge(sale.delivery_cost)}`);
  renderHistoryCustomer(sale);
  renderHistoryLoyalty(sale.loyalty);
}

/** The fee as it was taken then, whatever the shop takes today. */
function renderHistoryServiceFee(sale: HistorySale | null): void {
  const fee = amountOf(sale?.service_fee_amount);
  // `||` also passes over an empty name, so the label has a word before its colon in each case.
  const name = sale?.service_fee_name || shopRules().service_fee_name || 'Обслуживание';
  setText('historyDetailServiceFeeLabel', `${name}${percentText(sale?.service_fee_percent)}:`);
  // The label above is rewritten for each sale, but the row is visible only for a fee greater than
  // zero.
  setFact('ServiceFee', fee > 0 && `+${tenge(fee)}`);
}

function renderHistoryCustomer(sale: HistorySale | null): void {
  setFact('Customer', sale?.customer_name?.trim());
}

function renderHistoryLoyalty(loyalty?: HistoryLoyalty | null): void {
  setFact('Loyalty', loyaltyText(loyalty));
}

/** Null for what the server can't register from here: a sale of this computer, or a repayment. */
export function drawFiscalState(sale: HistorySale | null): void {
  const hasOperator = ['webkassa', 'rekassa'].includes(shopRules().ofd_provider ?? '');
  // A null sale fails the first condition, so the later ones can read its fields. A sale on debt
  // can't be sent even if the shop has an operator.
  const maySend = sale !== null && !sale.fiscal_number && hasOperator && sale.payment_method !== 'debt';
  // The row has two reasons to be visible: a number to show, or a sale that can still be sent. A
  // sale with neither hides it.
  setShown('historyDetailOfdRow', Boolean(sale?.fiscal_number) || maySend);
  setShown('btnSendToOfd', maySend);
  // Runs for hidden rows too, so that no number of an earlier receipt is left in the status, which
  // the chips in the head also read.
  if (!sale?.fiscal_number) setFiscalStatus('pending', 'Не отправлен');
  else setFiscalStatus('success', '✓ Фискализирован', make('small', {}, `ФП: ${sale.fiscal_number}`));
}

/**
 * Replaces the class and the content as a whole. Strings become text nodes and nodes are inserted
 * as they are, so a caller can put a `small` element after plain text.
 */
export function setFiscalStatus(kind: 'success' | 'pending', ...content: (Node | string)[]): void {
  const status = find('historyDetailOfdStatus');
  if (!status) return;
  status.className = `ofd-status ofd-status-${kind}`;
  status.replaceChildren(...content);
}

/**
 * The title and the text come as a pair, so the banner can't be shown with only one of them
 * passed.
 */
export function drawNote(note: [title: string, text: string] | null): void {
  setShown('historyRefundBanner', note !== null);
  setText('historyRefundTitle', note?.[0] ?? '');
  setText('historyRefundInfo', note?.[1] ?? '');
}
