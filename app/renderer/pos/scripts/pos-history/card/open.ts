/** Opens a row of the list. Only the row that was chosen last fills the card, whichever answer comes last. */
import { find, setShown } from '../../../lib/dom.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { REFUNDED, readLocalRefunds, refundOf, type SaleNames, whyRefunded } from '../../../lib/refunded.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { showToast } from '../../pos-core/index.ts';
import { namesOf, wholeSale } from '../local.ts';
import type { HistoryDebtPayment, HistorySale } from '../records.ts';
import { _histTs } from '../texts.ts';
import { isBeingSent } from './actions.ts';
import { drawFacts, drawFiscalState, drawNote } from './facts.ts';
import { showRepaymentKeys, showSaleKeys, showSending } from './keys.ts';
import { drawLines, drawRepaymentLines } from './lines.ts';
import { localSale } from './local-sale.ts';
import { refundText, repaymentNote } from './texts.ts';

const _HIST_REFUND_BANNER_TITLE = 'По этому чеку оформлен возврат';

/**
 * Each opening calls this first and keeps the returned function. After its awaits it asks that
 * function whether the row is still the one chosen last.
 */
const choose = latestOnly();
/**
 * Stays as it was until a sale has really arrived, so a failed or overtaken opening doesn't change
 * it.
 */
let names: SaleNames = {};

/** All that the sale on the card is called, here and at the server. */
export function historySaleNames(): SaleNames {
  return names;
}

export function forgetChoice(): void {
  // The result is dropped on purpose: the call alone makes an opening in progress lose its turn.
  choose();
}

export function putCardAway(): void {
  // A late answer would otherwise bring the card back after it was put away.
  forgetChoice();
  showCard(false);
}

/** Until the chosen one is there, the earlier receipt's "Возврат" would pay for the wrong goods. */
function setCardAsleep(isAsleep: boolean): void {
  find('historyDetails')?.toggleAttribute('inert', isAsleep);
}

function showCard(isShown: boolean): void {
  // Wakes the card whether it is shown or hidden. Each opening that isn't overtaken ends here,
  // directly or through `refuse`.
  setCardAsleep(false);
  setShown('historyDetails', isShown);
  setShown('historyActionsToolbar', isShown);
  setShown('historyDetailEmpty', !isShown);
  // The class follows the shared repayment variable, so that must be up to date before this call.
  find('historyDetails')?.classList.toggle('of-repayment', currentDebtPaymentData !== null);
  // The sheets keep their scroll position between receipts, so a new one is moved to its
  // beginning.
  if (isShown)
    for (const sheet of document.querySelectorAll('.history-sheet, #historyItemsList')) sheet.scrollTo(0, 0);
}

function _histMarkSelected(attribute: string, value: string | number): void {
  for (const row of document.querySelectorAll('#historyList .history-row')) {
    // Only one kind of row has the given attribute. On the others `getAttribute` returns null,
    // which differs from the text of an id, so their mark is removed.
    row.classList.toggle('selected', row.getAttribute(attribute) === String(value));
  }
}

/**
 * Writes the variables that tell other scripts what is on the card, then draws the lines from the
 * same list of items. Clearing the repayment here keeps the card from being styled as one.
 */
function takeSale(id: number, sale: HistorySale, isLocal: boolean): void {
  currentHistorySaleId = id;
  currentHistorySaleData = sale;
  currentHistoryIsOfflineUnsynced = isLocal;
  currentDebtPaymentData = null;
  currentSaleItems = sale.items ?? [];
  drawLines(currentSaleItems);
}

/** The list knows the sale's operation id, by which a refund of its twin on this computer is found. */
export async function showSaleDetails(saleId: number, operationId?: string | null): Promise<void> {
  const isChosen = choose();
  // The card sleeps from here to `showCard` or `refuse`. If another row is chosen meanwhile, that
  // later opening wakes it.
  setCardAsleep(true);
  _histMarkSelected('data-sale-id', saleId);
  const path = `/api/pos/sale/${encodeURIComponent(saleId)}`;
  // Waits for both, because the refund key depends on the server's answer and on the refunds kept
  // on this computer.
  const [{ answer }, refunds] = await Promise.all([
    askServer<{ sale: HistorySale }>(path, { timeoutMs: NO_TIMEOUT }),
    readLocalRefunds(),
  ]);
  // The request of an earlier row isn't aborted; its answer is simply ignored here, before
  // anything is written.
  if (!isChosen()) return;
  const { sale } = answer;
  if (!sale) return refuse(answer.error || 'Ошибка загрузки чека');
  // Must come before `refundOf`, which looks for a refund by these names.
  names = { serverId: Number(saleId), operationId, number: sale.receipt_number };
  takeSale(saleId, sale, false);
  drawFacts(sale);
  drawFiscalState(sale);
  // Sending can outlast the card: if this sale is still being sent, its key shows the spinner
  // again.
  showSending(isBeingSent(saleId));
  drawNote(sale.has_refund ? [_HIST_REFUND_BANNER_TITLE, refundText(sale)] : null);
  const own = refundOf(refunds, names);
  // Three cases in order: refunded according to the server, refunded on this computer, or not
  // refunded. Only the last passes an empty reason and leaves the key enabled.
  showSaleKeys(sale.has_refund ? REFUNDED : own ? whyRefunded(own) : '');
  showCard(true);
}

export async function showOfflineSaleDetails(index: number): Promise<void> {
  const isChosen = choose();
  setCardAsleep(true);
  _histMarkSelected('data-ofl-index', index);
  const listed = offlineSalesCache[index];
  // Items already in the list save a read. Otherwise the whole sale is fetched, and the check for
  // a newer choice must follow because of that await.
  const row = listed?.items ? listed : listed && (await wholeSale(listed));
  if (!isChosen()) return;
  if (!row) return refuse('Данные чека не найдены');
  const sale = localSale(row);
  names = namesOf(row);
  // Takes the converted sale as it is. The copy drawn below has a formatted date and two more
  // fields, which don't reach the shared variable.
  takeSale(row.id, sale, true);
  drawFacts({
    ...sale,
    created_at: _histTs(row.created_at) ? new Date(row.created_at).toLocaleString('ru-RU') : '',
    discount_amount: row.discount_amount,
    customer_name: row.customer_name,
  });
  // Null hides the fiscal row and the send key, so a local sale can't be sent from the card.
  drawFiscalState(null);
  drawNote(null);
  showSaleKeys(row._hasLocalRefund ? `${REFUNDED} (оффлайн)` : '');
  showCard(true);
}

export async function showDebtPaymentDetails(paymentId: number): Promise<void> {
  const isChosen = choose();
  setCardAsleep(true);
  _histMarkSelected('data-dp-id', paymentId);
  const { answer, failure } = await askServer<{ debt_payment: HistoryDebtPayment }>(
    `/api/pos/debt-payment/${encodeURIComponent(paymentId)}`,
    { timeoutMs: NO_TIMEOUT },
  );
  // Stands before the check, so a failed request is logged even if another row has been chosen
  // since.
  if (failure) console.error('Ошибка загрузки деталей погашения:', failure);
  if (!isChosen()) return;
  // An answer counts only with both `success` and the repayment itself; anything else is refused
  // with the server's text or a general one.
  const repayment = answer.success && answer.debt_payment;
  if (!repayment) return refuse(answer.error || 'Ошибка загрузки');
  // Set before `showCard`, which reads it for the class `of-repayment`. The sale variables are
  // emptied so that the two kinds exclude each other.
  currentDebtPaymentData = repayment;
  currentHistorySaleData = null;
  currentHistorySaleId = null;
  currentHistoryIsOfflineUnsynced = false;
  const { created_at, payment_method, total_amount: total, customer_name } = repayment;
  // A repayment passes through the same rows as a sale, with a title instead of a number. Its own
  // lines and keys are drawn separately below.
  drawFacts({ receipt_number: 'Погашение долга', created_at, payment_method, total, customer_name });
  drawFiscalState(null);
  drawRepaymentLines(repayment);
  drawNote(repaymentNote(repayment));
  showRepaymentKeys(repayment);
  showCard(true);
}

/** The earlier receipt must not stay beside the mark of this row: "Возврат" would pay for the wrong one. */
function refuse(why: string): void {
  showCard(false);
  showToast(why, 'error');
}
