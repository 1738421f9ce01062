import { type Call, html, safe } from '../http.ts';
import { saleFacts } from '../sale-facts.ts';
import { readSettings, type Settings } from '../settings.ts';
import { shopDateTime, shopMoment } from '../shop-time.ts';
import { frame } from './frame.ts';
import { filter, money, nothing, number, paging, searchBar } from './list.ts';
import { type Choice, PAID_BY, RECEIPT_WINDOW, salesTable, salesTotal } from './sales-table.ts';
import { unfiscalizedSales } from './states.ts';

function chosenSales(query: URLSearchParams, settings: Settings): Choice {
  const seconds = (name: string) => shopMoment(query.get(name) ?? '', settings) / 1000;
  const asked: [string, string | number | null | undefined][] = [
    [
      "instr(receipt_number || ' ' || coalesce(local_number, ''), ?)",
      query.get('search')?.trim().toUpperCase(),
    ],
    ['payment_method = ?', query.get('method')],
    ['unixepoch(created_at) >= ?', seconds('from')],
    // The last minute counts whole.
    ['unixepoch(created_at) < ? + 60', seconds('to')],
  ];
  const given = asked.filter(([, value]) => value);
  const state = query.get('state') === 'unfiscalized' ? unfiscalizedSales(settings) : 'true';
  return {
    where: [...given.map(([sql]) => sql), state].join(' AND '),
    values: given.map(([, value]) => value!),
  };
}

export function salesPage(call: Call): object {
  const { db, query } = call;
  const settings = readSettings(db);
  const choice = chosenSales(query, settings);
  const { receipts, corner } = salesTotal(db, choice);
  const { limit, foot } = paging(query, receipts);
  const list = receipts
    ? salesTable(db, settings, choice, { limit, withDays: true }) + foot
    : nothing('Таких чеков нет');
  const bound = (name: string, label: string) => {
    const value = safe(query.get(name));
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
    ${bound('from', 'С')}${bound('to', 'По')}
    ${filter(query, 'method', 'Оплата', Object.entries(PAID_BY))}
    ${filter(query, 'state', 'Показать', [['unfiscalized', 'Нет в ОФД']])}
  </div>
  <div class="total" id="total">${corner}</div>
</aside>${RECEIPT_WINDOW}`;
  const partial = `${list}<template data-into="total">${corner}</template>`;
  return frame(call, { main, partial, scripts: ['sales', 'receipt'] });
}

/** The inside of the window that shows one sale. */
export function receipt({ db, params }: Call): object {
  const sale = saleFacts(db, params.id);
  const lines = sale.items.map(
    ({ name, quantity, unit, price, total }) => `<tr>
<td>${safe(name)}<small>${number(quantity)} ${safe(unit)} × ${money(price)}</small></td><td class="amount">${money(total)}</td></tr>`,
  );
  const linesSum = sale.items.reduce((sum, { total }) => sum + total, 0);
  const rest = Math.round(sale.total - linesSum);
  if (rest) lines.push(`<tr><td>Скидки, сборы и округление</td><td class="amount">${money(rest)}</td></tr>`);
  const about = [shopDateTime(sale.created_at, readSettings(db)), sale.register_name, sale.cashier_name];
  return html(`<div class="modal-header"><h2 class="modal-title">Чек ${safe(sale.receipt_number)}</h2>
<button class="modal-close" type="button" aria-label="Закрыть" onclick="closeModal('receipt-modal')"><span class="icon icon-x"></span></button></div>
<div class="modal-body"><p class="label">${about.map(safe).join(' · ')}</p><table>${lines.join('')}</table></div>
<div class="modal-footer"><b>ИТОГО</b>${safe(PAID_BY[sale.payment_method])}<b class="push-right">${money(sale.total)}</b></div>`);
}
