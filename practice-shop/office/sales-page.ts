/*
 * Builds the page with the list of sales and the content of the window for one sale. The address
 * is read once into a filter, which the totals and the table then share, so the corner total
 * covers all matching sales and not just the page on show. The count has to come before the table,
 * because the page number is limited by it.
 */
import { type Call, escapeHtml, htmlAnswer } from '../http.ts';
import { readSaleDetails } from '../sale-details.ts';
import { readSettings, type Settings } from '../settings.ts';
import { parseShopTime, shopDateTime } from '../shop-time.ts';
import {
  emptyNote,
  filterSelect,
  formatNumber,
  moneyMarkup,
  pageLimitAndFooter,
  searchBar,
} from './list-markup.ts';
import { officePage } from './office-page.ts';
import {
  PAYMENT_NAMES,
  RECEIPT_WINDOW,
  type SalesFilter,
  salesCountAndTotals,
  salesTable,
} from './sales-table.ts';
import { unfiscalizedSalesSql } from './states.ts';

function readSalesFilter(query: URLSearchParams, settings: Settings): SalesFilter {
  // The division turns milliseconds into the seconds that `unixepoch` returns. NaN stays NaN and
  // is dropped below.
  const epochSeconds = (name: string) => parseShopTime(query.get(name) ?? '', settings) / 1000;
  // Each condition stands beside its value, so filtering the pairs keeps placeholders and values
  // in step. The search text is put in upper case because `instr` distinguishes case. With `to` at
  // 12:30, a sale at 12:30:45 is still included.
  const possibleConditions: [string, string | number | null | undefined][] = [
    [
      "instr(receipt_number || ' ' || coalesce(local_number, ''), ?)",
      query.get('search')?.trim().toUpperCase(),
    ],
    ['payment_method = ?', query.get('method')],
    ['unixepoch(created_at) >= ?', epochSeconds('from')],
    // The whole minute in `to` is included.
    ['unixepoch(created_at) < ? + 60', epochSeconds('to')],
  ];
  // An empty string, null, undefined and NaN all mean that the filter is not set.
  const usedConditions = possibleConditions.filter(([, value]) => value);
  // This condition has no placeholder and so adds nothing to `values`. Its `true` keeps the WHERE
  // clause valid when no filter is set.
  const state = query.get('state') === 'unfiscalized' ? unfiscalizedSalesSql(settings) : 'true';
  return {
    where: [...usedConditions.map(([sql]) => sql), state].join(' AND '),
    values: usedConditions.map(([, value]) => value!),
  };
}

export function salesPage(call: Call): object {
  const { db, query } = call;
  const settings = readSettings(db);
  const salesFilter = readSalesFilter(query, settings);
  const { receipts, totalsMarkup } = salesCountAndTotals(db, salesFilter);
  // With no receipts the footer is built but not shown, since the note takes the place of the
  // list.
  const { limit, foot } = pageLimitAndFooter(query, receipts);
  const list = receipts
    ? salesTable(db, settings, salesFilter, { limit, withDays: true }) + foot
    : emptyNote('Таких чеков нет');
  // The visible input gets the form with T between date and time, so 2030-01-05 09:30 becomes
  // 2030-01-05T09:30. The hidden input keeps the text just as it is in the address.
  const dateField = (name: string, label: string) => {
    const value = escapeHtml(query.get(name));
    return `<label><span class="label">${label}</span>
<input class="field" type="datetime-local" max="9999-12-31T23:59" data-bound="${name}" value="${value.replace(' ', 'T')}"></label>
<input type="hidden" id="date-${name}" value="${value}">`;
  };
  const main = `<section class="sheet">
  ${searchBar(query, 'Номер чека')}
  <div id="list" class="table-container">${list}</div>
</section>
<aside>
  <div class="tools">
    ${dateField('from', 'С')}${dateField('to', 'По')}
    ${filterSelect(query, 'method', 'Оплата', Object.entries(PAYMENT_NAMES))}
    ${filterSelect(query, 'state', 'Показать', [['unfiscalized', 'Нет в ОФД']])}
  </div>
  <div class="total" id="total">${totalsMarkup}</div>
</aside>${RECEIPT_WINDOW}`;
  // The total lies outside the list, so the partial brings it along in a template that names the
  // id of its target. The browser does not display the content of a template by itself.
  const partial = `${list}<template data-into="total">${totalsMarkup}</template>`;
  return officePage(call, { main, partial, scripts: ['sales', 'receipt'] });
}

/** The content of the window that shows one sale. */
export function receiptContent({ db, params }: Call): object {
  const sale = readSaleDetails(db, params.id);
  const lines = sale.items.map(
    ({ name, quantity, unit, price, total }) => `<tr>
<td>${escapeHtml(name)}<small>${formatNumber(quantity)} ${escapeHtml(unit)} × ${moneyMarkup(price)}</small></td><td class="amount">${moneyMarkup(total)}</td></tr>`,
  );
  // The lines need not add up to the total of the sale. For lines of 500 and 480 and a total of
  // 950, the difference is −30 and gets a row of its own, so that the receipt adds up for the
  // reader. A difference that rounds to 0, such as 0.4, adds no row.
  const linesSum = sale.items.reduce((sum, { total }) => sum + total, 0);
  const difference = Math.round(sale.total - linesSum);
  if (difference)
    lines.push(
      `<tr><td>Скидки, сборы и округление</td><td class="amount">${moneyMarkup(difference)}</td></tr>`,
    );
  const about = [shopDateTime(sale.created_at, readSettings(db)), sale.register_name, sale.cashier_name];
  return htmlAnswer(`<div class="modal-header"><h2 class="modal-title">Чек ${escapeHtml(sale.receipt_number)}</h2>
<button class="modal-close" type="button" aria-label="Закрыть" onclick="closeModal('receipt-modal')"><span class="icon icon-x"></span></button></div>
<div class="modal-body"><p class="label">${about.map(escapeHtml).join(' · ')}</p><table>${lines.join('')}</table></div>
<div class="modal-footer"><b>ИТОГО</b>${escapeHtml(PAYMENT_NAMES[sale.payment_method])}<b class="push-right">${moneyMarkup(sale.total)}</b></div>`);
}
