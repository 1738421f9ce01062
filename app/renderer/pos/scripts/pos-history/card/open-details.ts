/**
 * Shows the sale or the repayment that was chosen in the history. If the cashier chooses several quickly,
 * only the last one is shown, in whatever order the answers come.
 */
import { findById, setShown } from '../../../lib/dom.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import {
  ALREADY_REFUNDED_TEXT,
  alreadyRefundedText,
  findRefundIn,
  readLocalRefunds,
  type SaleIds,
} from '../../../lib/local-refunds.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { readWholeSale, saleIdsOf } from '../local-sales.ts';
import type { HistoryDebtPayment, HistorySale } from '../records.ts';
import { _histTs } from '../texts.ts';
import { isBeingFiscalized } from './actions.ts';
import { showRepaymentButtons, showSaleButtons, showSendingToOfd } from './buttons.ts';
import { drawDetailsNote, drawFiscalState, drawSaleDetails } from './detail-rows.ts';
import { drawRepaymentLines, drawSaleLines } from './lines.ts';
import { localSale } from './local-sale.ts';
import { refundText, repaymentNote } from './texts.ts';

const _HIST_REFUND_BANNER_TITLE = 'По этому чеку оформлен возврат';

/**
 * Each opening takes a new token here and asks it after its awaits whether it is still the last
 * choice. Its `signal` is passed on to the server request.
 */
const startDetailsLoad = createLatestTracker();
/**
 * Belongs to the last sale that was shown. It is replaced only after the check for a newer choice,
 * so it isn't mixed with ids of an unfinished load.
 */
let shownSaleIds: SaleIds = {};

/** The ids of the shown sale, on the till and on the server. */
export function historySaleIds(): SaleIds {
  return shownSaleIds;
}

export function cancelDetailsLoad(): void {
  // Starting a new load without using its token makes the one in progress outdated.
  startDetailsLoad();
}

export function hideDetails(): void {
  // Without this, an answer that is still on its way would open the details again after they were
  // hidden.
  cancelDetailsLoad();
  setDetailsShown(false);
}

/** Disables the old details while new ones are loaded. Otherwise "Возврат" would refund the wrong sale. */
function setDetailsInert(isInert: boolean): void {
  findById('historyDetails')?.toggleAttribute('inert', isInert);
}

function setDetailsShown(isShown: boolean): void {
  // Ends the inert state that each opening sets at its start. An opening that was overtaken
  // returns without coming here, because the newer one still needs that state.
  setDetailsInert(false);
  setShown('historyDetails', isShown);
  setShown('historyActionsToolbar', isShown);
  setShown('historyDetailEmpty', !isShown);
  // Reads the shared variable, so callers must set or clear `currentDebtPaymentData` before they
  // show the details.
  findById('historyDetails')?.classList.toggle('of-repayment', currentDebtPaymentData !== null);
  if (isShown)
    for (const sheet of document.querySelectorAll('.history-sheet, #historyItemsList')) sheet.scrollTo(0, 0);
}

function _histMarkSelected(attribute: string, value: string | number): void {
  for (const row of document.querySelectorAll('#historyList .history-row')) {
    // Attributes are strings, so the id 17 is compared as "17". Rows of another kind lack the
    // attribute, give null and lose their mark.
    row.classList.toggle('selected', row.getAttribute(attribute) === String(value));
  }
}

/**
 * Publishes the choice through variables shared with other scripts. They must change together: the
 * repayment is cleared here, and `showDebtPaymentDetails` clears the sale in return.
 */
function setCurrentSale(id: number, sale: HistorySale, isLocal: boolean): void {
  currentHistorySaleId = id;
  currentHistorySaleData = sale;
  currentHistoryIsOfflineUnsynced = isLocal;
  currentDebtPaymentData = null;
  currentSaleItems = sale.items ?? [];
  drawSaleLines(currentSaleItems);
}

/** `operationId` comes from the list of sales. It helps to find a refund that was made on this till. */
export async function showSaleDetails(saleId: number, operationId?: string | null): Promise<void> {
  const isChosen = startDetailsLoad();
  // Set before the first await, so the old buttons can't be pressed during the load.
  setDetailsInert(true);
  _histMarkSelected('data-sale-id', saleId);
  const path = `/api/pos/sale/${encodeURIComponent(saleId)}`;
  // The two reads don't depend on each other and run at the same time. The local refunds are
  // needed below to decide whether the refund button is enabled.
  const [{ answer }, refunds] = await Promise.all([
    askServer<{ sale: HistorySale }>(path, { timeoutMs: NO_TIMEOUT, signal: isChosen.signal }),
    readLocalRefunds(),
  ]);
  // Nothing shared has been written before this check, so an outdated answer leaves the newer
  // choice untouched.
  if (!isChosen()) return;
  const { sale } = answer;
  if (!sale) return hideDetailsAndShowError(answer.error || 'Ошибка загрузки чека');
  shownSaleIds = { serverId: Number(saleId), operationId, number: sale.receipt_number };
  setCurrentSale(saleId, sale, false);
  drawSaleDetails(sale);
  drawFiscalState(sale);
  // The sale may have been opened again while its request to the operator still runs, so the
  // button takes up the sending state again.
  showSendingToOfd(isBeingFiscalized(saleId));
  drawDetailsNote(sale.has_refund ? [_HIST_REFUND_BANNER_TITLE, refundText(sale)] : null);
  // `findRefundIn` needs the ids of this sale, so they are set above. The server's `has_refund` is
  // preferred; a refund found on this till disables the button too, and without either the empty
  // reason enables it.
  const localRefund = findRefundIn(refunds, shownSaleIds);
  showSaleButtons(
    sale.has_refund ? ALREADY_REFUNDED_TEXT : localRefund ? alreadyRefundedText(localRefund) : '',
  );
  setDetailsShown(true);
}

export async function showOfflineSaleDetails(index: number): Promise<void> {
  const isChosen = startDetailsLoad();
  setDetailsInert(true);
  _histMarkSelected('data-ofl-index', index);
  const listedRow = offlineSalesCache[index];
  // A listed row may come without its items; then the whole sale is read. An index with no row
  // gives undefined and ends in the error below.
  const row = listedRow?.items ? listedRow : listedRow && (await readWholeSale(listedRow));
  if (!isChosen()) return;
  if (!row) return hideDetailsAndShowError('Данные чека не найдены');
  const sale = localSale(row);
  shownSaleIds = saleIdsOf(row);
  setCurrentSale(row.id, sale, true);
  // The readable date, the discount and the customer are added only for drawing. The shared sale
  // keeps the date as it was stored. A date that `_histTs` doesn't accept becomes an empty string,
  // which is drawn as "-".
  drawSaleDetails({
    ...sale,
    created_at: _histTs(row.created_at) ? new Date(row.created_at).toLocaleString('ru-RU') : '',
    discount_amount: row.discount_amount,
    customer_name: row.customer_name,
  });
  drawFiscalState(null);
  drawDetailsNote(null);
  showSaleButtons(row._hasLocalRefund ? `${ALREADY_REFUNDED_TEXT} (оффлайн)` : '');
  setDetailsShown(true);
}

export async function showDebtPaymentDetails(paymentId: number): Promise<void> {
  const isChosen = startDetailsLoad();
  setDetailsInert(true);
  _histMarkSelected('data-dp-id', paymentId);
  const { answer, failure } = await askServer<{ debt_payment: HistoryDebtPayment }>(
    `/api/pos/debt-payment/${encodeURIComponent(paymentId)}`,
    { timeoutMs: NO_TIMEOUT, signal: isChosen.signal },
  );
  if (!isChosen()) return;
  // The failure is only logged here. The cashier sees the message below, which also covers an
  // answer without `success`.
  if (failure) console.error('Ошибка загрузки деталей погашения:', failure);
  const repayment = answer.success && answer.debt_payment;
  if (!repayment) return hideDetailsAndShowError(answer.error || 'Ошибка загрузки');
  // The sale variables are cleared in the same step, so that other code doesn't take the repayment
  // for the sale shown before.
  currentDebtPaymentData = repayment;
  currentHistorySaleData = null;
  currentHistorySaleId = null;
  currentHistoryIsOfflineUnsynced = false;
  const { created_at, payment_method, total_amount: total, customer_name } = repayment;
  // The title takes the place of the receipt number. This reuses the rows of a sale, and those
  // without a value are hidden.
  drawSaleDetails({ receipt_number: 'Погашение долга', created_at, payment_method, total, customer_name });
  drawFiscalState(null);
  drawRepaymentLines(repayment);
  drawDetailsNote(repaymentNote(repayment));
  showRepaymentButtons(repayment);
  setDetailsShown(true);
}

/** Hides the old details. Beside the newly marked row, their "Возврат" would refund the wrong sale. */
function hideDetailsAndShowError(why: string): void {
  // Also ends the inert state, so the next choice starts from a normal state.
  setDetailsShown(false);
  showToast(why, 'error');
}
