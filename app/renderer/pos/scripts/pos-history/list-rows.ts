/*
 * Makes the buttons that form the rows of the history list, one for each sale or repayment.
 * makeHistoryRow sends repayments to their own function, and both kinds get their common layout
 * from makeRowButton. A click opens the details that fit the row: a local sale by its place in
 * offlineSalesCache, a server sale or a repayment by its id. That cache must therefore belong to
 * the same load as the rows.
 */
import { makeElement } from '../../../lib/elements.ts';
import { amountOrZero, tengeNodes } from '../../lib/amounts.ts';
import { formatDateTime, formatNumber } from '../../lib/format.ts';
import { showDebtPaymentDetails, showOfflineSaleDetails, showSaleDetails } from './card/open-details.ts';
import type { HistoryRow } from './records.ts';
import { getPaymentIcon } from './texts.ts';

type SpanContent = Node | string | false | null | undefined;

/**
 * Leaves out falsy pieces, so optional marks can be written as `condition && element`.
 */
const makeSpan = (className: string, ...content: SpanContent[]) =>
  makeElement('span', { className }, ...content.filter((piece): piece is Node | string => Boolean(piece)));

const makeTitledSpan = (className: string, title: string) => makeElement('span', { className, title });

/**
 * Makes a row of the history. The server's list can also contain sales that only this till has. Such a row
 * shows the time, and that the fiscal operator doesn't have the sale. In the local list it shows day and time.
 */
export function makeHistoryRow(row: HistoryRow, isServerList: boolean): HTMLElement {
  if (row.type === 'debt_payment') return makeRepaymentRow(row);
  // The state is read from the cache at the moment the row is made. A local row without a cache
  // entry counts as unsent.
  const isUnsent = row._offline && !offlineSalesCache[row._cacheIndex!]?.synced;
  const element = makeRowButton(
    row,
    makeSpan(
      'history-name',
      isServerList && fiscalDot(row),
      makeSpan('history-number', receiptNumberText(row)),
      amountOrZero(row.discount_amount) > 0 && makeTitledSpan('icon icon-small icon-percent', 'Со скидкой'),
      row.has_refund && makeTitledSpan('icon icon-small icon-undo-2', 'Возврат оформлен'),
      isUnsent && makeSpan('unsent-mark', 'оффлайн'),
    ),
    tengeNodes(row.total),
    rowTimeText(row, isServerList),
  );
  element.classList.toggle('refunded', Boolean(row.has_refund));
  if (row._offline) {
    element.dataset.oflIndex = String(row._cacheIndex);
    // _cacheIndex is a position in offlineSalesCache and no id. If the cache is replaced while the
    // row is still shown, the click opens whatever sale then has that position.
    element.onclick = () => showOfflineSaleDetails(row._cacheIndex!);
  } else {
    element.dataset.saleId = String(row.id);
    element.onclick = () => showSaleDetails(row.id, row.operation_id);
  }
  return element;
}

/**
 * Offline sales have long numbers that differ in the last digits. The word "Чек" is
 * left out, so that they fit.
 */
function receiptNumberText({ receipt_number }: HistoryRow): string {
  // "OFF-15" becomes "№OFF-15", and "15" becomes "Чек №15".
  const number = String(receipt_number ?? '');
  return number.startsWith('OFF-') ? `№${number}` : `Чек №${number}`;
}

function fiscalDot({ fiscal_number }: HistoryRow): HTMLElement {
  return fiscal_number
    ? makeTitledSpan('fiscal-dot sent', 'Фискализирован')
    : makeTitledSpan('fiscal-dot', 'Не отправлен в ОФД');
}

function rowTimeText(row: HistoryRow, isServerList: boolean): string {
  if (!row._offline) return [row.created_at, row.cashier_name].filter(Boolean).join(' · ');
  // In the server's list, or without a usable timestamp, the time alone is shown. Otherwise the
  // first five characters of the formatted date go before it.
  if (isServerList || !row._ts) return row.created_at_display ?? '';
  return `${formatDateTime(new Date(row._ts)).slice(0, 5)}, ${row.created_at_display}`;
}

/**
 * The sign comes from is_cancel and not from the amount, which is why the amount is made absolute:
 * a cancellation stored as −500 shows one minus, not two.
 */
function makeRepaymentRow(row: HistoryRow): HTMLElement {
  // A cancellation outweighs a correction, so a repayment with both marks says "Отменено". With
  // neither mark there is no chip.
  const state = row.cancelled ? 'Отменено' : row.is_fix && 'Исправлено';
  const element = makeRowButton(
    row,
    makeSpan(
      'history-name',
      row.is_cancel ? 'Отмена погашения' : 'Погашение долга',
      state && makeSpan('chip', state),
    ),
    tengeNodes(Math.abs(amountOrZero(row.total)), row.is_cancel ? '−' : '+'),
    `${row.created_at ?? ''} · ${row.customer_name || 'Клиент'}`,
  );
  element.classList.add('repayment');
  element.classList.toggle('is-cancel', Boolean(row.is_cancel));
  element.classList.toggle('cancelled', Boolean(row.cancelled));
  element.dataset.dpId = String(row.id);
  element.onclick = () => showDebtPaymentDetails(row.id);
  return element;
}

/**
 * The layout common to sales and repayments. The caller adds the classes, data attributes and
 * click handler afterwards. A fee hint of null is dropped by makeSpan.
 */
function makeRowButton(row: HistoryRow, name: HTMLElement, total: SpanContent[], time: string): HTMLElement {
  return makeElement(
    'button',
    { type: 'button', className: 'history-row' },
    name,
    makeSpan('history-total', ...total),
    makeSpan(
      'history-under',
      makeSpan('history-time', time),
      historyFeeHint(row),
      getPaymentIcon(row.payment_method),
    ),
  );
}

/**
 * The fee is already part of the total, so it is shown as a hint and must not be added to it.
 */
function historyFeeHint({ service_fee_amount }: HistoryRow): HTMLElement | null {
  const fee = amountOrZero(service_fee_amount);
  if (fee <= 0) return null;
  return makeElement(
    'span',
    { title: 'В сумму чека входит сервисный сбор' },
    `в т.ч. обслуж. ${formatNumber(fee)}`,
  );
}
