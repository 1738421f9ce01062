/*
 * Turns a filter on the table `sales` into HTML, for both the page of today and the page of all
 * sales. `salesTable` shows a limited number of rows, while `salesCountAndTotals` takes no limit
 * and sums everything that matches. Callers give both the same filter, and use the count to choose
 * between the table and a note.
 */
import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { escapeHtml } from '../http.ts';
import type { Settings } from '../settings.ts';
import { shopDateTime, shopTime } from '../shop-time.ts';
import { formatNumber, moneyMarkup } from './list-markup.ts';

/**
 * The keys are the values of `payment_method` in the database. Their order here is also the order
 * of the choices in the payment filter.
 */
export const PAYMENT_NAMES: Record<string, string> = {
  cash: 'наличные',
  card: 'карта',
  mixed: 'смешанная',
  debt: 'в долг',
};

/** An SQL condition on the table `sales`, with its values. */
export interface SalesFilter {
  /**
   * This text is pasted into the SQL, so outside data belongs in `values`.
   */
  where: string;
  /**
   * One value for each placeholder in `where`, in the same order.
   */
  values: SQLInputValue[];
}

/**
 * It refers to the current row of `sales`, so it works only inside a query on that table. For a
 * sale without a refund it is null.
 */
const REFUNDED_SQL = '(SELECT total FROM refunds WHERE sale_id = sales.id)';

/** The newest sales come first, sorted by the time of the sale and not of its upload. */
export function salesTable(
  db: DatabaseSync,
  settings: Settings,
  { where, values }: SalesFilter,
  { limit, withDays }: { limit: string; withDays: boolean },
): string {
  // Sorting by `unixepoch` compares moments and not text. The id decides between sales of the same
  // second, so that no row moves from one page to another between requests.
  const rows = db
    .prepare(
      `SELECT id, receipt_number, created_at, total, payment_method, came_by, ${REFUNDED_SQL} AS refunded,
         (SELECT name FROM people WHERE id = cashier_id) AS cashier
       FROM sales WHERE ${where} ORDER BY unixepoch(created_at) DESC, id DESC ${limit}`,
    )
    .all(...values)
    .map(
      (sale) => `<tr data-sale="${sale.id}">
  <td><button type="button">${escapeHtml(sale.receipt_number)}</button>
    <small>${(withDays ? shopDateTime : shopTime)(String(sale.created_at), settings)}</small></td>
  <td>${escapeHtml(sale.cashier)}${sale.came_by === 'upload' ? '<small>догружен с кассы</small>' : ''}</td>
  <td>${escapeHtml(PAYMENT_NAMES[String(sale.payment_method)])}</td>
  <td class="amount"><b>${moneyMarkup(sale.total)}</b>${sale.refunded ? `<small class="bad">возврат ${moneyMarkup(sale.refunded)}</small>` : ''}</td>
</tr>`,
    );
  return `<div class="rows"><table>
<thead><tr><th>Чек</th><th>Кассир</th><th>Оплата</th><th class="amount">Сумма</th></tr></thead>
<tbody>${rows.join('')}</tbody>
</table></div>`;
}

/** The total in the corner of the page: the sum of these sales, without the refunded money. */
export function salesCountAndTotals(
  db: DatabaseSync,
  { where, values }: SalesFilter,
): { receipts: number; totalsMarkup: string } {
  // SQLite's `total` skips nulls and returns 0 when there is nothing to add, where `sum` would
  // return null. The subtraction below therefore works for an empty selection and for sales
  // without refunds.
  const { receipts, sold, refunded } = db
    .prepare(
      `SELECT count(*) AS receipts, total(total) AS sold, total(${REFUNDED_SQL}) AS refunded FROM sales WHERE ${where}`,
    )
    .get(...values) as { receipts: number; sold: number; refunded: number };
  // A refund is subtracted together with its sale, whatever day the money was returned. Sales of
  // 12 000 with 2 000 refunded give 10 000.
  const revenue = sold - refunded;
  const totalsMarkup = `<p class="figures"><span>ЧЕКОВ <b>${formatNumber(receipts)}</b></span><span>ВОЗВРАТЫ <b>${moneyMarkup(refunded)}</b></span></p>
<b>ВЫРУЧКА</b><p class="sum${revenue >= 1_000_000 ? ' long' : ''}">${moneyMarkup(revenue)}</p>`;
  return { receipts, totalsMarkup };
}

/**
 * The inner element is empty until a sale is opened. The close button in the HTML of
 * `receiptContent` uses the id `receipt-modal`, so the two must stay the same.
 */
export const RECEIPT_WINDOW = `<div class="modal-overlay" id="receipt-modal" onclick="closeModalOnOverlay(event)">
<div class="modal" role="dialog" aria-modal="true" aria-label="Чек" id="receipt"></div></div>`;
