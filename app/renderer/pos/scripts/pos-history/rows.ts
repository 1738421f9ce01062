/*
 * Turns one entry of the sales history into a button for the list. Repayments branch off first;
 * server and local sales share one path and differ in their marks, time text and click target.
 * Both paths pass name, amount and time to one frame, then add classes, a data attribute and the
 * click handler. A local row finds its sale through its index in the shared `offlineSalesCache`,
 * so that list must keep its order while the row is shown.
 */
import { make } from '../../../lib/elements.ts';
import { amountOf, tengeNodes } from '../../lib/amounts.ts';
import { formatDateTime, formatNumber } from '../../lib/format.ts';
import { showDebtPaymentDetails, showOfflineSaleDetails, showSaleDetails } from './card/open.ts';
import type { HistoryRow } from './records.ts';
import { getPaymentIcon } from './texts.ts';

type Part = Node | string | false | null | undefined;

/**
 * Drops falsy pieces, so callers can write a condition and its node inline. An empty string is
 * dropped too, but an empty span stays, because it is an element.
 */
const part = (className: string, ...content: Part[]) =>
  make('span', { className }, ...content.filter((piece): piece is Node | string => Boolean(piece)));

const mark = (className: string, title: string) => make('span', { className, title });

/** Among the server's rows a local one shows its time and that it is not fiscal; in this computer's list, its day. */
export function historyRow(row: HistoryRow, isWithServer: boolean): HTMLElement {
  if (row.type === 'debt_payment') return repaymentRow(row);
  // A missing cache entry also counts as unsent, because its `undefined` is negated here.
  const isUnsent = row._offline && !offlineSalesCache[row._cacheIndex!]?.synced;
  const element = frame(
    row,
    part(
      'history-name',
      isWithServer && fiscalDot(row),
      part('history-number', numberOf(row)),
      amountOf(row.discount_amount) > 0 && mark('icon icon-small icon-percent', 'Со скидкой'),
      row.has_refund && mark('icon icon-small icon-undo-2', 'Возврат оформлен'),
      isUnsent && part('unsent-mark', 'оффлайн'),
    ),
    tengeNodes(row.total),
    timeOf(row, isWithServer),
  );
  element.classList.toggle('refunded', Boolean(row.has_refund));
  if (row._offline) {
    element.dataset.oflIndex = String(row._cacheIndex);
    element.onclick = () => showOfflineSaleDetails(row._cacheIndex!);
  } else {
    element.dataset.saleId = String(row.id);
    element.onclick = () => showSaleDetails(row.id, row.operation_id);
  }
  return element;
}

/** Only the last digits tell the long numbers of an outage apart: they need the room of the word. */
function numberOf({ receipt_number }: HistoryRow): string {
  const number = String(receipt_number ?? '');
  return number.startsWith('OFF-') ? `№${number}` : `Чек №${number}`;
}

function fiscalDot({ fiscal_number }: HistoryRow): HTMLElement {
  return fiscal_number ? mark('fiscal-dot sent', 'Фискализирован') : mark('fiscal-dot', 'Не отправлен в ОФД');
}

function timeOf(row: HistoryRow, isWithServer: boolean): string {
  // The server's time is already finished text. The filter keeps the dot away when the time or the
  // cashier is absent.
  if (!row._offline) return [row.created_at, row.cashier_name].filter(Boolean).join(' · ');
  // A `_ts` of 0 stands for no known time, so no day can be computed from it.
  if (isWithServer || !row._ts) return row.created_at_display ?? '';
  return `${formatDateTime(new Date(row._ts)).slice(0, 5)}, ${row.created_at_display}`;
}

function repaymentRow(row: HistoryRow): HTMLElement {
  // Cancelled wins over corrected: a row with both flags shows only "Отменено".
  const state = row.cancelled ? 'Отменено' : row.is_fix && 'Исправлено';
  // The sign comes from `is_cancel`, not from the amount: a total of -500 gets a plus without the
  // flag and a minus with it.
  const element = frame(
    row,
    part(
      'history-name',
      row.is_cancel ? 'Отмена погашения' : 'Погашение долга',
      state && part('chip', state),
    ),
    tengeNodes(Math.abs(amountOf(row.total)), row.is_cancel ? '−' : '+'),
    `${row.created_at ?? ''} · ${row.customer_name || 'Клиент'}`,
  );
  element.classList.add('repayment');
  element.classList.toggle('is-cancel', Boolean(row.is_cancel));
  element.classList.toggle('cancelled', Boolean(row.cancelled));
  element.dataset.dpId = String(row.id);
  element.onclick = () => showDebtPaymentDetails(row.id);
  return element;
}

function frame(row: HistoryRow, name: HTMLElement, total: Part[], time: string): HTMLElement {
  return make(
    'button',
    { type: 'button', className: 'history-row' },
    name,
    part('history-total', ...total),
    part(
      'history-under',
      part('history-time', time),
      historyFeeHint(row),
      getPaymentIcon(row.payment_method),
    ),
  );
}

/**
 * Gives null for a fee of zero or less, which `part` then leaves out of the row.
 */
function historyFeeHint({ service_fee_amount }: HistoryRow): HTMLElement | null {
  const fee = amountOf(service_fee_amount);
  if (fee <= 0) return null;
  return make('span', { title: 'В сумму чека входит сервисный сбор' }, `в т.ч. обслуж. ${formatNumber(fee)}`);
}
